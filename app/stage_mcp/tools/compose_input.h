// Scenes with shapes and text, in the form in which agents describe them for "stage_compose".
#pragma once

#include <array>

#include "files/tool_error.h"

namespace app {

namespace compose {

// Either one value for the whole scene, or keys with a time and a value.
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

// Returns #rrggbb and #rrggbbaa in the second form.
ToolResult<std::string> check_compose_color(const std::string& color);

}  // namespace app
