// What the free vias of a database need to remember.
#pragma once

struct FreeViaState {};
