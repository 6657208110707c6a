// Help pages, documents and programs outside the editor.
#pragma once

int hasDesignTree();   ///< whether there is a library that shows it
int showDesignTree();  ///< 0 when the library cannot do that
void openDocument(int command);
void showManuals();
void startTutorial();
void editDesignNotes();
int runKest(int command);  ///< 0 when that library is not installed

/// The generator of pad arrays, which builds a footprint in the active database.
bool hasArrayGenerator();
void* arrayGeneratorWindow();  ///< null while it is closed
int runArrayGenerator(const char* footprint);
