// Scenes of shapes and text, as agents describe them for "stage_compose".
#pragma once

#include <array>

#include "files/tool_error.h"

namespace app {

namespace compose {

// A value for the whole scene, or keys of time and value.
using Keys = std::vector<std::array<double, 2>>;
using Channel = std::variant<double, Keys>;

struct Layer {
    std::string id;
    std::optional<std::string> name;
    std::string kind;
    Channel x, y;
    std::optional<double> w, h, radius;
    std::optional<std::string> text;
    std::optional<double> size, weight;
    std::string color;
    std::optional<Channel> rotation, opacity, scale;
    bool operator==(const Layer&) const = default;
};

struct Scene {
    std::string name;
    double duration = 0;
    std::optional<std::string> bg;
    std::vector<Layer> layers;
    bool operator==(const Scene&) const = default;
};

struct Composition {
    uint64_t base_revision = 0;
    std::vector<Scene> scenes;
};

}  // namespace compose

ToolResult<compose::Composition> read_composition(const stage::JsonValue::Object& args);

// #rrggbb and #rrggbbaa as the latter.
ToolResult<std::string> check_compose_color(const std::string& color);

}  // namespace app
