// For the fatal path: a program that ends in the middle of a save may save once more.
#pragma once

void forgetUnfinishedSave();
