// The notes of a database.
#pragma once

struct NoteTable {};
