// Values that only occur in edit commands.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

// The characters of a text layer from `start` up to, but not including, `end`.
struct CharRange {
    uint32_t start = 0, end = 0;
    bool operator==(const CharRange&) const = default;
};
using SubTarget = std::variant<CharRange>;

// The address of a property.
struct PropPath {
    std::string target;  // ID of a layer or a part
    std::string prop;
    std::optional<SubTarget> sub;
    bool operator==(const PropPath&) const = default;
};

namespace vertex_edit {
struct Insert {
    uint64_t index = 0;
    double t = 0;
    bool operator==(const Insert&) const = default;
};
struct Remove {
    uint64_t index = 0;
    bool operator==(const Remove&) const = default;
};
struct Move {
    uint64_t index = 0;
    Point pos;
    bool operator==(const Move&) const = default;
};
struct Bend {
    uint64_t index = 0;
    double t = 0;
    Point pos;
    bool operator==(const Bend&) const = default;
};
}  // namespace vertex_edit
using VertexEdit =
    std::variant<vertex_edit::Insert, vertex_edit::Remove, vertex_edit::Move, vertex_edit::Bend>;

enum class Alignment : uint8_t { Min, Center, Max, Distribute };
inline constexpr std::array<std::string_view, 4> alignment_names = {"min", "center", "max", "distribute"};

enum class Axis : uint8_t { X, Y };
inline constexpr std::array<std::string_view, 2> axis_names = {"x", "y"};

enum class DataFormat : uint8_t { Json, Csv };
inline constexpr std::array<std::string_view, 2> data_format_names = {"json", "csv"};

enum class Placement : uint8_t { Push, Overwrite, Strict };
inline constexpr std::array<std::string_view, 3> placement_names = {"push", "overwrite", "strict"};

}  // namespace stage
