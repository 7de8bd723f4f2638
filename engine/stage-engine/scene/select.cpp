/*
 * Picks the layers of an artboard that show at one moment and files each under the group whose
 * picture it is drawn into. collect_layer_entries creates the Moment, and the two lookup functions
 * take that same Moment afterwards for layers that others refer to. All three describe groups
 * through find_group, which fills moment.groups on demand, so a group is worked out once per
 * moment. Entries and groups hold pointers into that map: moving a Moment keeps them valid, but a
 * copy would still point into the original.
 */
#include "stage-engine/scene/select.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"

namespace stage {

namespace {

// The range is half-open: with offset 2 and range 1 to 3, a layer exists from 3 up to but not at
// 5. On a frame, whole frame numbers are compared instead of seconds, so a tiny rounding error in
// the time can't drop a layer from its first frame.
bool exists_at(const Moment& moment, const DocLayer& layer) {
    const ArtboardContext& context = moment.context;
    const double start = context.offset + layer.range.start, end = context.offset + layer.range.end;
    if (!moment.on_frame) return start <= context.time && context.time < end;
    const FpsParts fps = context.timeline->project().fps;
    return frame_of_bound(fps, start) <= context.frame && context.frame < frame_of_bound(fps, end);
}

// A layer without a parent gives null, while a parent id that the timeline doesn't know is an
// error.
Result<const CheckedLayer*, EngineError> find_parent(const Moment& moment, const DocLayer& layer) {
    if (!layer.parent) return nullptr;
    if (const CheckedLayer* parent = moment.context.timeline->find_layer(*layer.parent)) return parent;
    return invalid(fill("부모 그룹 {}가 없다", *layer.parent));
}

// `around` must already describe the group directly around this one, or be null at the top level.
GroupMoment describe_group(PreparedDocument& document, const Moment& moment, const CheckedLayer& group,
                           GroupMoment* around) {
    const DocLayer& layer = *group.layer;
    const bool exists = exists_at(moment, layer),
               exists_at_all = exists && (!around || around->exists_at_all);
    // The defaults leave `exists` and `shows` true and the chain null, because layers inside are
    // judged only within this picture. Whether the picture itself shows is decided by the group's
    // own entry. Only exists_at_all carries on from outside.
    if (group.needs_surface) return {.group = &group, .surface = &group, .exists_at_all = exists_at_all};

    GroupMoment made{.group = &group, .surface = around ? around->surface : nullptr};
    // A null chain marks a group with its own picture, so the links outward stop there.
    if (around && around->chain) made.outer = around;
    const GroupMoment* outer = made.outer;
    made.exists = exists && (!outer || outer->exists);
    made.shows = exists && layer.visible && (!outer || outer->shows);
    made.exists_at_all = exists_at_all;
    made.moves = group.has_channels() || (outer && outer->moves);
    made.previewed = document.preview_overrides.contains(layer.id) || (outer && outer->previewed);
    // The cached chain is kept while both the group and the outer chain are the same objects.
    // Replacing an outer chain therefore also renews the chains inside it.
    GroupChainPtr& chain = document.caches.layers[layer.id].chain;
    const GroupChainPtr outer_chain = outer ? outer->chain : nullptr;
    if (!chain || chain->group != group.layer || chain->outer != outer_chain)
        chain = std::make_shared<const GroupChain>(group.layer, outer_chain);
    made.chain = chain;
    return made;
}

// Returns the group around a layer, or null if there is none.
Result<GroupMoment*, EngineError> find_group(PreparedDocument& document, Moment& moment,
                                             const DocLayer& layer) {
    // Walks outward until it meets a group that is already described. For a layer in C in B in A
    // with A known, this collects C, then B.
    std::vector<const CheckedLayer*> unknown;
    const CheckedLayer* parent = TRY(find_parent(moment, layer));
    while (parent && !moment.groups.contains(parent)) {
        unknown.push_back(parent);
        parent = TRY(find_parent(moment, *parent->layer));
    }
    GroupMoment* around = parent ? &moment.groups.at(parent) : nullptr;
    // Goes from the outermost unknown group inward, since describe_group needs the surrounding
    // group first.
    for (size_t i = unknown.size(); i-- > 0;) {
        GroupMoment made = describe_group(document, moment, *unknown[i], around);
        // Elements of an unordered_map stay in place when it grows, so pointers taken here survive
        // later insertions.
        around = &moment.groups.emplace(unknown[i], std::move(made)).first->second;
    }
    return around;
}

// A group with its own picture has no chain and thus gives null: it neither moves nor fades its
// layers one by one.
LayerEntry entry_in(const CheckedLayer* layer, GroupMoment* group) {
    return {layer, group && group->chain ? group : nullptr};
}

// Sounds have no picture, nor do groups whose layers are drawn separately.
bool has_picture(const Moment& moment, const CheckedLayer& layer) {
    if (std::holds_alternative<layer_kind::Group>(layer.layer->kind)) return layer.needs_surface;
    const auto* shown = std::get_if<layer_kind::Media>(&layer.layer->kind);
    if (!shown) return true;
    const DocMedia* media = find_media(*moment.context.timeline->version, shown->media);
    // Media that can't be found still counts as a picture; only known audio is left out.
    return !media || media->kind != MediaKind::Audio;
}

}  // namespace

Result<Moment, EngineError> collect_layer_entries(PreparedDocument& document,
                                                  const ArtboardContext& context) {
    const Project& project = document.project();
    const FpsParts fps = project.fps;
    // Rounding errors can put a computed time slightly before its frame.
    const double frames = context.time * fps.num() / fps.den();
    // A time counts as on the frame within a millionth of a frame. At 30 fps, 0.5 s is frame 15,
    // but 0.51 s is 15.3 and lies between frames.
    Moment moment = {.context = context,
                     .on_frame = std::abs(frames - double(context.frame)) <= 1e-6,
                     .local = std::max(context.time - context.offset, 0.0),
                     .settings = {.artboard = {context.artboard->width, context.artboard->height},
                                  .fps = fps,
                                  .space = project.working_space,
                                  .fonts = document.caches.fonts}};
    for (const LayerPtr& record : context.artboard->layers) {
        if (!record->visible || !exists_at(moment, *record)) continue;
        const CheckedLayer* layer = context.timeline->find_layer(record->id);
        if (!layer || !has_picture(moment, *layer)) continue;
        GroupMoment* group = TRY(find_group(document, moment, *record));
        // Hidden groups within the same picture drop the layer here. Layers of a hidden group with
        // its own picture are still listed under it, but the group itself gets no entry.
        if (!group || group->shows)
            moment.shown[group ? group->surface : nullptr].push_back(entry_in(layer, group));
    }
    return moment;
}

Result<std::optional<LayerEntry>, EngineError> find_layer_entry(PreparedDocument& document, Moment& moment,
                                                                std::string_view id,
                                                                const CheckedLayer* surface) {
    const CheckedLayer* layer = moment.context.timeline->find_layer(id);
    if (!layer || !has_picture(moment, *layer) || !exists_at(moment, *layer->layer)) return std::nullopt;
    GroupMoment* group = TRY(find_group(document, moment, *layer->layer));
    // Tests `exists` instead of `shows`, so hiding a group doesn't stop its layers from being
    // referred to.
    if ((group ? group->surface : nullptr) != surface || (group && !group->exists)) return std::nullopt;
    return entry_in(layer, group);
}

Result<const CheckedLayer*, EngineError> find_input_layer(PreparedDocument& document, Moment& moment,
                                                          std::string_view id) {
    const CheckedLayer* layer = moment.context.timeline->find_layer(id);
    if (!layer || !exists_at(moment, *layer->layer)) return nullptr;
    const GroupMoment* group = TRY(find_group(document, moment, *layer->layer));
    // exists_at_all also looks past groups with their own pictures, which `exists` doesn't.
    return group && !group->exists_at_all ? nullptr : layer;
}

}  // namespace stage
