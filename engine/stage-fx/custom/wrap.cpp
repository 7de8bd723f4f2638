/*
 * Builds the shader text around an effect's code, and the bytes of its parameters. The two must
 * match field by field: build_custom_wrapper declares colours first, then the other properties in
 * their given order, then fx_seed, and pack_custom_params writes values in this same order. If one
 * changes, the other must too, or the shader reads values from the wrong places.
 */
#include "stage-fx/custom/wrap.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"

namespace stage {
namespace {

// Begins inside struct Params: it adds the last field and closes the struct, so it must follow the
// properties directly.
constexpr std::string_view functions = R"(    fx_seed: u32,
}
fn src(p: vec2f) -> vec4f { return fx_at0(p, EDGE_TRANSPARENT); }
fn src_clamp(p: vec2f) -> vec4f { return fx_at0(p, EDGE_CLAMP); }
fn src_texel(i: vec2i) -> vec4f { return fx_load0(i, EDGE_TRANSPARENT); }
)";

constexpr std::string_view backdrop = R"(fn backdrop(p: vec2f) -> vec4f { return fx_at1(p, EDGE_CLAMP); }
)";

constexpr std::string_view entry = R"(fn ctx_size() -> vec2f { return vec2f(H.src[0].zw); }
fn ctx_origin() -> vec2f { return vec2f(H.src[0].xy); }
fn ctx_frame() -> u32 { return H.frame.x; }
fn ctx_time() -> f32 { return H.time; }
fn ctx_seed() -> u32 { return P.fx_seed; }
fn ctx_scale() -> f32 { return H.scale; }
@fragment fn fx_custom(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    return work(effect(fx_center(pos)));
}
)";

template <class T>
void push(std::vector<std::byte>& block, const T& value) {
    const std::span<const std::byte> bytes = std::as_bytes(std::span(&value, 1));
    block.insert(block.end(), bytes.begin(), bytes.end());
}

// A choice becomes its index: the second of three gives 1. A text that isn't among the choices
// gives 0, the same as the first.
float field_value(const PropDef& def, const PropValue& value) {
    if (const double* number = std::get_if<double>(&value)) return float(*number);
    if (const bool* flag = std::get_if<bool>(&value)) return *flag;
    const std::string* text = std::get_if<std::string>(&value);
    const auto at = text ? std::ranges::find(def.choices, *text) : def.choices.end();
    return at == def.choices.end() ? 0 : float(at - def.choices.begin());
}

}  // namespace

std::string shader_field(std::string_view property) {
    std::string field(property);
    std::ranges::replace(field, '.', '_');
    return field;
}

std::string build_custom_wrapper(std::span<const ManifestProp> props, bool reads_backdrop) {
    std::string text = "struct Params {\n";
    // Colours come first, since they are aligned to their size.
    for (const ManifestProp& prop : props)
        if (prop.kind == ValueKind::Color) text += fill("    {}: vec4f,\n", shader_field(prop.name));
    for (const ManifestProp& prop : props)
        if (prop.kind != ValueKind::Color) text += fill("    {}: f32,\n", shader_field(prop.name));
    text += functions;
    if (reads_backdrop) text += backdrop;
    text += entry;
    return text;
}

std::vector<std::byte> pack_custom_params(const EffectParams& params) {
    std::vector<std::byte> block;
    const std::vector<PropDef>& props = params.def->props;
    for (const PropDef& prop : props) {
        if (prop.kind != ValueKind::Color) continue;
        const Vec4 color = color_param_linear(params, prop.name);
        // The shader gets colours multiplied by their alpha: red 1 at alpha 0.5 becomes 0.5.
        push(block, Vec4{color.x * color.w, color.y * color.w, color.z * color.w, color.w});
    }
    // The name is checked first, since gamma_space comes from params.gamma and not from the
    // values, which share their index with props.
    for (size_t i = 0; i < props.size(); ++i)
        if (props[i].name == gamma_space)
            push(block, float(params.gamma));
        else if (props[i].kind != ValueKind::Color)
            push(block, field_value(props[i], params.values[i]));
    // Rounds to the nearest whole number, 2.5 to 3, and clamps before the conversion, which is
    // undefined for a double out of range.
    push(block, uint32_t(std::clamp(std::floor(params.number("seed") + 0.5), 0.0, double(UINT32_MAX))));
    return block;
}

}  // namespace stage
