// The page, out of the tables and what their records say of themselves at first.
#pragma once

#include "docs/reference/records.h"

std::string PageWrite(const Tables &tables, const FirstValues &first);
