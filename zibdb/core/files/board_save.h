// Saves that no person has asked for.
#pragma once

/// The whole board, for Undo or a backup. What has changed since the last save is still to be
/// saved.
bool saveAside(const char* path);

/// For the fatal path: a program that ends in the middle of a save may save once more.
void forgetUnfinishedSave();
