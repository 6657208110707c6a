// The aperture codes of a database.
#pragma once

struct DcodeTable {};
