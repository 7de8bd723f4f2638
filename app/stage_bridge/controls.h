// The data that pages need to draw a layer's handles over the picture.
#pragma once

#include "command/command.h"

namespace app {

using Matrix6 = std::array<double, 6>;  // a, b, c, d, e, f

// Places a layer in space: its pixels go through all three matrices.
struct ControlPlane {
    Matrix6 local = {};
    std::array<std::array<double, 3>, 3> projection = {};
    Matrix6 world = {};
    bool operator==(const ControlPlane&) const = default;
};

struct ControlEntry {
    std::string id;
    stage::JsonValue sample = {};  // the values of the layer's properties at this time
    Matrix6 matrix = {};           // from the layer's pixels to the picture
    std::optional<ControlPlane> plane = {};
    std::vector<std::array<double, 2>> points = {};  // the outline of the layer's whole picture
    bool pickable = true;
    // The visible area as polygons for the non-zero rule; empty if nothing is visible.
    std::vector<std::vector<std::array<double, 2>>> area = {};
};

// An artboard whose layers are wanted instead of the scene's: the layer that shows it, and the time on it.
struct OpenedArtboard {
    std::string layer;
    double seconds = 0;
};

constexpr auto json_record(ControlPlane*) {
    return stage::json_members("ControlPlane",
                               stage::json_member<&ControlPlane::local>("local", stage::Always),
                               stage::json_member<&ControlPlane::projection>("projection", stage::Always),
                               stage::json_member<&ControlPlane::world>("world", stage::Always));
}

constexpr auto json_record(ControlEntry*) {
    return stage::json_members("ControlEntry", stage::json_member<&ControlEntry::id>("id", stage::Always),
                               stage::json_member<&ControlEntry::sample>("sample", stage::Always),
                               stage::json_member<&ControlEntry::matrix>("matrix", stage::Always),
                               stage::json_member<&ControlEntry::plane>("plane", stage::Sparse),
                               stage::json_member<&ControlEntry::points>("points", stage::Always),
                               stage::json_member<&ControlEntry::pickable>("pickable", stage::Always),
                               stage::json_member<&ControlEntry::area>("area", stage::Always));
}

}  // namespace app
