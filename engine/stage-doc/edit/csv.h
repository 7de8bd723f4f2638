// Reads comma-separated tables.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace stage {

struct CsvRecord {
    std::vector<std::string> fields;  // without surrounding spaces
    size_t number = 0;                // counts from 0, without empty lines
    size_t line = 1, byte = 0;        // where it begins in the text
};

// Fields may be in double quotes. Every record must have as many fields as the first. The error is the text
// to show.
Result<std::vector<CsvRecord>, std::string> parse_csv(std::string_view text);

}  // namespace stage
