// Help pages, documents and programs outside the editor.
#pragma once

int hasDesignTree();   ///< whether there is a library that shows it
int showDesignTree();  ///< 0 when the library cannot do that
void openDocument(int command);
void showManuals();
void editDesignNotes();
int runKest(int command);  ///< 0 when that library is not installed
