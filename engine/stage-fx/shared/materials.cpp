/*
 * Turns an effect definition into a manifest for a custom effect and registers it. The shader code
 * comes from the part's own text if it has one, else from a table of built-in shaders, else from
 * the default of the text property. The remaining properties are handed on as parameters of the
 * shader.
 */
#include "stage-fx/shared/materials.h"

#include <algorithm>

#include "base/message.h"
#include "stage-fx/custom/wrap.h"
#include "stage-fx/shaders/liquid_glass.wgsl.h"
#include "stage-fx/shaders/liquid_gradient.wgsl.h"
#include "stage-fx/shaders/material_mix.wgsl.h"
#include "stage-fx/siphash.h"

namespace stage {
namespace {

// The property that holds shader code; it is kept out of the manifest's parameters.
constexpr std::string_view body_prop = "wgsl";

// `loop` stays null for kinds that name no PassLoops member.
struct MaterialBody {
    std::string_view kind, code;
    PassLoop PassLoops::*loop = nullptr;
};
constexpr MaterialBody bodies[] = {
    {"liquid_gradient", shaders::liquid_gradient, &PassLoops::liquid_gradient},
    {"liquid_glass", shaders::liquid_glass},
    {"material_mix", shaders::material_mix},
};

// Adds the kind's own function: a shader of this library, or the default of the property that holds the code.
void add_own_body(const EffectDef& material, CustomEffectManifest& to) {
    const auto body = std::ranges::find(bodies, material.kind, &MaterialBody::kind);
    if (body != std::end(bodies)) {
        to.code = body->code;
        to.loop = body->loop;
    } else {
        // A kind that isn't in the table must define this property with a string as its default:
        // the lookup is used unchecked, and std::get throws for another type.
        to.code = std::get<std::string>(find_prop_def_in_list(material.props, body_prop)->default_value);
    }
}

ManifestProp manifest_prop(const PropDef& def) {
    return {.name = std::string(def.name),
            .kind = def.kind,
            .unit = def.unit,
            .default_value = def.default_value,
            .range = def.range,
            .choices = {def.choices.begin(), def.choices.end()}};
}

}  // namespace

Result<std::shared_ptr<const CustomEffect>, EffectError> register_material(EffectRuntime& runtime,
                                                                           const EffectDef& material,
                                                                           const PropMap& props) {
    CustomEffectManifest manifest{.id = std::string(material.kind),
                                  .reads_backdrop = material.reads_backdrop,
                                  .varies_with_time = material.varies_with_time};
    for (const PropDef& prop : material.props)
        if (prop.name != body_prop) manifest.props.push_back(manifest_prop(prop));
    // This switch isn't among the definition's own properties, so it is added for this kind alone,
    // turned off by default.
    if (material.kind == "liquid_gradient")
        manifest.props.push_back(
            {.name = std::string(gamma_space), .kind = ValueKind::Bool, .default_value = false});
    const PropValue* given = props.get(body_prop);
    // A value that isn't a string counts as not given, and the kind's own code is used.
    if (const std::string* code = given ? std::get_if<std::string>(given) : nullptr) {
        manifest.id = fill("user-{}", text_hash(*code));  // so that each text is compiled once
        manifest.code = *code;
    } else {
        add_own_body(material, manifest);
    }
    return register_custom_effect(runtime, manifest);
}

}  // namespace stage
