// The output entries of a database.
#pragma once

struct ReportTable {};
