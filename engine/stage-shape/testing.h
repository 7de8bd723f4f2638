// Makes parts from texts for tests and sheets: part("shape_rect width=50 corners.tl=8"). Everything that
// isn't given has its default.
#pragma once

#include <stdexcept>

#include "base/text/number_text.h"
#include "stage-kinds/shapes.h"
#include "stage-shape/geometry.h"

namespace stage::testing {

// Empty pieces are dropped, so "a;;b" gives two pieces and an empty text gives none. The pieces
// are views into the text, which must outlive them.
inline std::vector<std::string_view> split(std::string_view text, char by) {
    std::vector<std::string_view> out;
    while (!text.empty()) {
        const size_t end = std::min(text.find(by), text.size());
        if (end > 0) out.push_back(text.substr(0, end));
        // The last piece has no separator after it, so the step is capped at the size;
        // remove_prefix must not go past the end.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return out;
}

inline Point point(std::string_view text) {  // x,y
    // Two numbers are needed: at() throws if one is absent, and value() if one can't be parsed.
    const auto numbers = split(text, ',');
    return {parse_number(numbers.at(0)).value(), parse_number(numbers.at(1)).value()};
}

// 0,0;10,0;10,10/-3,0/3,0;z has two simple points and one with both handles, and is closed.
inline PathValue path_value(std::string_view text) {
    PathValue path;
    for (const std::string_view vertex : split(text, ';')) {
        if (vertex == "z") {
            path.closed = true;
            continue;
        }
        const auto points = split(vertex, '/');
        path.points.push_back({point(points[0]), {}, {}});
        // Handles are read only when both are given, the incoming one first.
        if (points.size() == 3) {
            path.points.back().handle_in = point(points[1]);
            path.points.back().handle_out = point(points[2]);
        }
    }
    return path;
}

inline GradientValue gradient_value(std::string_view text) {  // 0:#ff0000;1:#0000ff
    GradientValue gradient;
    for (const std::string_view stop : split(text, ';')) {
        const auto fields = split(stop, ':');
        gradient.stops.push_back({parse_number(fields.at(0)).value(), parse_color_hex(fields.at(1)).value()});
    }
    return gradient;
}

inline PropValue value(ValueKind kind, std::string_view text) {
    switch (kind) {
        case ValueKind::Bool:
            // Text other than "true" counts as false, without an error.
            return text == "true";
        case ValueKind::Number:
            return parse_number(text).value();
        case ValueKind::Color:
            return parse_color_hex(text).value();
        case ValueKind::Path:
            return path_value(text);
        case ValueKind::Gradient:
            return gradient_value(text);
        default:
            // Kinds without a case above keep their text as it is.
            return std::string(text);
    }
}

inline PartNode part(std::string_view text, std::vector<PartNode> children = {}) {
    const auto words = split(text, ' ');
    const auto& kinds = build_shape_part_kinds();
    const auto kind = std::ranges::find(kinds, words.at(0), &PartKindDef::name);
    if (kind == kinds.end()) throw std::invalid_argument(std::string(text));
    // The kind's name serves as the id unless the text gives another, so parts of one kind share
    // an id by default.
    std::string id(words[0]);
    PropMap props;
    for (const std::string_view word : std::span(words).subspan(1)) {
        // Only the first equals sign separates: "a=b=c" gives the name a and the value b=c. Values
        // can't hold spaces, which already separate the words.
        const size_t equals = word.find('=');
        const std::string_view name = word.substr(0, equals), given = word.substr(equals + 1);
        const PropDef* def = find_prop_def_in_list(kind->props, name);
        if (name == "id")
            id = given;
        else if (def)
            props.insert_or_assign(name, value(def->kind, given));
        else
            throw std::invalid_argument(std::string(word));
    }
    return build_part_node(*kind, std::move(id), true, std::move(props), std::move(children)).value();
}

}  // namespace stage::testing
