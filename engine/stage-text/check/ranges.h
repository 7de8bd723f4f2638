// Checks numbers against fixed ranges, with messages that name the property.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "stage-text/source.h"

namespace stage {

using Checked = Result<void, TextError>;

// For most lengths, angles and offsets.
constexpr double max_number = 1'000'000;

std::unexpected<TextError> invalid_text(std::string text);

// Returns "{owner}의 {property}", or only the property if there is no owner.
std::string property_label(const std::string& owner, std::string_view property);

Checked check_range(const std::string& owner, std::string_view property, double value, double min,
                    double max);
Checked check_color(const std::string& owner, std::string_view property, const Rgba& color);

// A number in a record, and its allowed range. Optional numbers are only checked if set.
template <class Record, class Number>
struct RangeRow {
    Number Record::*member;
    std::string_view label;
    double min, max;
};

template <class Record, class Number, size_t n>
Checked check_ranges(const std::string& owner, const Record& record,
                     const RangeRow<Record, Number> (&rows)[n]) {
    for (const auto& row : rows) {
        const std::optional<double> value = record.*row.member;
        if (value) TRY(check_range(owner, row.label, *value, row.min, row.max));
    }
    return {};
}

}  // namespace stage
