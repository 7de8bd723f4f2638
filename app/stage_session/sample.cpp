/*
 * Evaluates the animated channels of one layer or part at a given time and collects the results in
 * a JSON object. The id and revision are checked first, then the target is looked up among the
 * layers and after that among the parts. Both ways end in the same loop over channels, which needs
 * the property definitions for the target's kind.
 */
#include "stage_session/sample.h"

#include "stage-anim/sample/checked.h"
#include "stage-core/camera.h"
#include "stage-core/id.h"
#include "stage-doc/records/digest.h"
#include "stage-kinds/layer_props.h"
#include "stage-kinds/registry.h"

namespace app {

using namespace stage;

namespace {

using Values = Result<JsonValue::Object, std::string>;

Values sample_target_properties(const ChannelMap& channels, std::span<const PropDef> defs, double seconds) {
    JsonValue::Object values;
    for (const auto& [name, channel] : channels) {
        const PropDef* def = find_prop_def_in_list(defs, name);
        if (!def) continue;
        // There are two levels here: a failed evaluation ends the whole call, while a success
        // without a value only leaves this property out.
        auto value = eval_channel_at(channel.keys, *def, seconds);
        if (!value) return fail(fmt_anim_error(value.error()));
        if (*value) values[name] = TRY(stage_value_json(**value));
    }
    return values;
}

// Includes the position in space, whose properties have the same names as in edits.
Values sample_layer(const DocLayer& layer, double seconds) {
    auto values =
        TRY(sample_target_properties(layer.channels, layer_prop_defs(layer_type(layer.kind)), seconds));
    if (!layer.transform_3d) return values;
    const auto place =
        TRY(sample_target_properties(layer.transform_3d->channels, build_camera_prop_defs(), seconds));
    // The prefix keeps these names apart from the layer's own, so a channel "x" would become
    // "transform_3d.x".
    for (const auto& [name, value] : place) values["transform_3d." + name] = value;
    return values;
}

}  // namespace

Result<JsonValue, std::string> sample_target(const DocumentSnapshot& snapshot, uint64_t revision,
                                             const std::string& target, double seconds) {
    if (auto id = check_id(target); !id) return fail(fmt_id_error(id.error()));
    // Only the exact revision of the snapshot is accepted, so values never come from another state
    // than the caller expects.
    if (revision != snapshot.revision) return fail(std::string("문서가 변경되었습니다"));
    const DocVersion& version = *snapshot.version;
    if (auto at = find_layer_place(version.project, version.index, target)) {
        return sample_layer(*version.project.artboards[at->artboard].layers[at->layer], seconds);
    }
    if (auto at = find_part_place(version.project, version.index, target)) {
        const Part& part = part_at(version.project, *at);
        const PartKindDef* kind = find_part_kind(*TRY(part_kind_registry()), part.kind);
        // A part whose kind isn't registered falls through to the empty object, like an unknown
        // id.
        if (kind) return sample_target_properties(part.channels, kind->props, seconds);
    }
    return JsonValue::Object();
}

}  // namespace app
