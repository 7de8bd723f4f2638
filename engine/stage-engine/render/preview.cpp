/*
 * Shows changed transforms without editing the project: the new values are put into the document's
 * `preview_overrides`, the scene is built, and they are removed again. Every value is checked
 * before it is stored, and a single refusal gives up the whole preview. The other two functions
 * work without a prepared document. One finds the time within a medium that a layer shows, and the
 * other builds an effect node from a kind and its properties.
 */
#include "stage-engine/render/preview.h"

#include <algorithm>
#include <atomic>

#include "base/message.h"
#include "stage-core/id.h"
#include "stage-doc/edit/targets.h"
#include "stage-engine/scene/build.h"
#include "stage-kinds/layer_props.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

// Other properties, such as size.width, are refused even if the layer has them.
constexpr std::string_view transform_props[] = {"position.x", "position.y", "scale.x",  "scale.y",
                                                "skew.x",     "skew.y",     "rotation", "anchor.x",
                                                "anchor.y",   "opacity"};

bool can_override(const CheckedDocument& document, const PreviewOverride& value) {
    if (std::ranges::find(transform_props, value.prop) == std::end(transform_props)) return false;
    // The id comes from outside, so its form is checked before it is looked up.
    const CheckedLayer* checked = check_id(value.layer) ? document.find_layer(value.layer) : nullptr;
    if (!checked) return false;
    const DocLayer& layer = *checked->layer;
    // A lock on an ancestor also rules out the preview.
    if (find_locking_ancestor(document.project(), document.version->index, layer.id)) return false;
    // The channel's sampled value would override the preview.
    if (layer.channels.contains(value.prop)) return false;
    // Not every type of layer needs to have every transform property, so the definition may be
    // absent.
    const PropDef* def = find_layer_prop_def(layer_type(layer.kind), value.prop);
    return def && check_prop_value(*def, value.value);
}

// Values are stored as they are accepted. After a refusal the earlier ones are still in the
// document, and the caller has to clear them.
bool add_overrides(PreparedDocument& document, std::span<const PreviewOverride> overrides) {
    for (const PreviewOverride& value : overrides) {
        if (!can_override(*document.checked, value)) return false;
        std::vector<PropOverride>& props = document.preview_overrides[value.layer];
        // A second value for the same property of a layer is refused, since it would be unclear
        // which one counts.
        if (std::ranges::find(props, value.prop, &PropOverride::prop) != props.end()) return false;
        props.push_back({value.prop, prop_value_canonical_copy(value.value)});
    }
    return true;
}

}  // namespace

// `preview_overrides` should be empty on entry, since leftovers would count as duplicates. An
// error while building is not passed on but also gives nothing.
std::optional<Scene> build_overridden_scene(PreparedDocument& document, int64_t frame,
                                            std::span<const PreviewOverride> overrides, double scale) {
    std::optional<Scene> scene;
    if (add_overrides(document, overrides)) {
        if (auto built = build_frame_scene(document, frame, scale)) scene = *std::move(built);
    }
    // Runs after a refusal or a failed build too, otherwise the next scene would still contain the
    // preview.
    document.preview_overrides.clear();
    return scene;
}

Result<std::optional<double>, EngineError> viewer_layer_source_time(const DocLayer& layer, double time) {
    const LayerType type = layer_type(layer.kind);
    // Nothing means that there is no time to show, while an error means that the time properties
    // can't be used or lead to no valid time.
    if (type != LayerType::Media && type != LayerType::Artboard) return std::nullopt;
    const auto mapping = TRY(read_layer_time_props(layer));
    if (!mapping) return std::nullopt;
    return TRY(compute_shown_source_time(*mapping, layer.range.start, time));
}

Result<std::shared_ptr<const EffectNode>, EngineError> build_effect_part_node(
    std::string_view kind, PropMap props, const std::optional<Affine>& grid) {
    // Atomic, so that effects built on several threads at once still get different ids.
    static std::atomic<uint64_t> last_id = 0;
    if (grid && kind != "noise" && kind != "texture")
        return invalid("입자 효과에서만 격자를 사용할 수 있습니다");
    const auto effects = catalogue_effect_defs();
    const auto def = std::ranges::find(effects, kind, &EffectDef::kind);
    if (def == effects.end()) return invalid(fill("고정 효과가 아닙니다. {}", kind));
    // Only the names are compared here. The values are left to build_part_node.
    for (const auto& [name, value] : props)
        if (!find_prop_def_in_list(def->props, name)) return invalid("효과에 없는 속성입니다");

    const auto registry = part_kind_registry();
    if (!registry) return invalid(registry.error());
    const std::string id = fill("local-{}", ++last_id);
    // The kind is looked up without a check, so each effect of the catalogue must also be
    // registered as a kind of part.
    auto part = build_part_node(*find_part_kind(**registry, kind), id, true, std::move(props), {});
    if (!part) return invalid(fmt_part_prop_error(part.error()));
    // The node is given the address of the catalogue's own definition, which therefore has to stay
    // in place as long as the node is used.
    return std::make_shared<const EffectNode>(EffectPass{&*def, *std::move(part), grid});
}

}  // namespace stage
