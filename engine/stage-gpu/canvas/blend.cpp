/*
 * Builds the blend shader's code from the table in blend_modes.inc. Each row gives a name, a group
 * and a formula, and the formulas become switch cases at their group's marker in the shader text.
 */
#include "stage-gpu/canvas/blend.h"

#include <string>

#include "base/message.h"
#include "stage-gpu/shaders/blend_modes.wgsl.h"
#include "stage-gpu/shaders/blend_plain.wgsl.h"

namespace stage {
namespace {

struct ModeRow {
    std::string_view name, group, formula;
};
constexpr ModeRow modes[] = {
#define MODE(name, group, ...) {#name, #group, #__VA_ARGS__},
#include "stage-gpu/canvas/blend_modes.inc"
#undef MODE
};
// Compares only the counts. The order of the rows must match `BlendMode` as well, because a row's
// index serves as the mode's number here and in the shader.
static_assert(std::size(modes) == blend_mode_names.size());

std::string group_cases(std::string_view group) {
    std::string cases;
    for (size_t i = 0; i < std::size(modes); ++i)
        if (modes[i].group == group) cases += fill("case {}u: { return {}; }\n", i, modes[i].formula);
    return cases;
}

std::string mode_shader() {
    std::string text(shaders::blend_modes);
    for (std::string_view group : {"mixed", "stencil", "premultiplied", "partial"}) {
        std::string marker = "// modes: " + std::string(group);
        // If a marker is missing from the shader, `find` returns `npos` and `replace` throws.
        text.replace(text.find(marker), marker.size(), group_cases(group));
    }
    return text;
}

}  // namespace

std::string_view fmt_blend_mode_debug(BlendMode mode) {
    return modes[size_t(mode)].name;
}

std::string_view blend_shader(bool all_modes) {
    // Built once, on the first call, and kept until the program ends, so the returned view stays
    // valid.
    static const std::string modes = mode_shader();
    return all_modes ? std::string_view(modes) : shaders::blend_plain;
}

}  // namespace stage
