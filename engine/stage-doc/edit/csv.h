// Tables as text with commas.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace stage {

struct CsvRecord {
    std::vector<std::string> fields;  // without the blanks around them
    size_t number = 0;                // from 0; empty lines don't count
    size_t line = 1, byte = 0;        // where it begins in the text
};

// Fields may stand in double quotes. Every record has as many as the first. The error is the text to show.
Result<std::vector<CsvRecord>, std::string> parse_csv(std::string_view text);

}  // namespace stage
