// Functions for writing the tables of this library: each call makes a row.
#pragma once

#include <algorithm>
#include <array>

#include "stage-core/part/node.h"

namespace stage::rows {

using enum PropUnit;
using Rows = std::vector<PropDef>;

// Any number that a property can have.
inline constexpr PropRange anywhere{-max_magnitude, max_magnitude};

template <size_t size>
struct Literal {
    consteval Literal(const char (&literal)[size]) { std::copy_n(literal, size, text); }
    char text[size];
};
// The choices for a text, with a lifetime as long as the tables.
template <Literal... choices>
inline constexpr std::array one_of = {std::string_view(choices.text, sizeof(choices.text) - 1)...};

// The blend modes shared by effects and paints. Each has others before and after them.
inline constexpr auto& common_blends =
    one_of<"overlay", "darken", "lighten", "color_dodge", "color_burn", "hard_light", "soft_light",
           "difference", "exclusion", "hue", "saturation", "color", "luminosity">;
template <auto& before, auto& after>
inline constexpr auto blends = [] {
    std::array<std::string_view, before.size() + common_blends.size() + after.size()> all;
    auto end = std::ranges::copy(before, all.begin()).out;
    std::ranges::copy(after, std::ranges::copy(common_blends, end).out);
    return all;
}();

PropDef number(std::string_view name, std::string_view label, double value, PropUnit unit);
PropDef number(std::string_view name, std::string_view label, double value, PropUnit unit, PropRange range);
PropDef number(std::string_view name, std::string_view label, double value, PropUnit unit, double min,
               double max);
PropDef flag(std::string_view name, std::string_view label, bool value = false);
PropDef color(std::string_view name, std::string_view label, std::string_view hex);
PropDef text(std::string_view name, std::string_view label, std::string_view value = "");
// The first choice is the default.
PropDef choice(std::string_view name, std::string_view label, std::span<const std::string_view> choices);
PropDef of_kind(std::string_view name, std::string_view label, PropValue value);

// Makes a property that can't have keys.
PropDef fixed(PropDef row);
PropDef with_default(PropDef row, PropValue value);

inline void append(Rows& rows, const PropDef& row) {
    rows.push_back(row);
}
inline void append(Rows& rows, const Rows& shared) {
    rows.insert(rows.end(), shared.begin(), shared.end());
}

// Joins single rows and lists of rows that several tables share.
template <class... Pieces>
Rows join(const Pieces&... pieces) {
    Rows rows;
    (append(rows, pieces), ...);
    return rows;
}

// A kind of part without children, and one with children. `placed` says where they may stand.
template <class... Pieces>
PartKindDef leaf(std::string_view name, std::string_view label, const Pieces&... pieces) {
    return {name, label, join(pieces...), {}, {}, false};
}
template <class... Pieces>
PartKindDef parent(std::string_view name, std::string_view label, const Pieces&... pieces) {
    return {name, label, join(pieces...), {}, {}, true};
}
PartKindDef not_offered(PartKindDef kind);
std::vector<PartKindDef> placed(std::vector<PartKindDef> kinds, std::string_view list,
                                std::vector<std::string_view> layers = {});

}  // namespace stage::rows
