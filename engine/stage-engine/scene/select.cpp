#include "stage-engine/scene/select.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"

namespace stage {

namespace {

struct Chain {
    const CheckedLayer* surface = nullptr;    // the nearest group with a picture of its own
    std::vector<const CheckedLayer*> groups;  // below it, outermost first
};

Result<const CheckedLayer*, EngineError> find_parent(const Moment& moment, const DocLayer& layer) {
    if (!layer.parent) return nullptr;
    if (const CheckedLayer* parent = moment.context.timeline->find_layer(*layer.parent)) return parent;
    return invalid(fill("부모 그룹 {}가 없다", *layer.parent));
}

Result<Chain, EngineError> find_chain(const Moment& moment, const DocLayer& layer) {
    Chain chain;
    const CheckedLayer* parent = TRY(find_parent(moment, layer));
    for (; parent && !parent->needs_surface; parent = TRY(find_parent(moment, *parent->layer)))
        chain.groups.push_back(parent);
    std::ranges::reverse(chain.groups);
    chain.surface = parent;
    return chain;
}

bool exists_at(const Moment& moment, const DocLayer& layer) {
    const ArtboardContext& context = moment.context;
    const double start = context.offset + layer.range.start, end = context.offset + layer.range.end;
    if (!moment.on_frame) return start <= context.time && context.time < end;
    const FpsParts fps = context.timeline->project().fps;
    return frame_of_bound(fps, start) <= context.frame && context.frame < frame_of_bound(fps, end);
}

// A sound has no picture, nor has a group whose layers stand on their own.
bool has_picture(const Moment& moment, const CheckedLayer& layer) {
    if (std::holds_alternative<layer_kind::Group>(layer.layer->kind)) return layer.needs_surface;
    const auto* shown = std::get_if<layer_kind::Media>(&layer.layer->kind);
    if (!shown) return true;
    const DocMedia* media = find_media(*moment.context.timeline->version, shown->media);
    return !media || media->kind != MediaKind::Audio;
}

}  // namespace

Result<Moment, EngineError> collect_layer_entries(const PreparedDocument& document,
                                                  const ArtboardContext& context) {
    const Project& project = document.project();
    const FpsParts fps = project.fps;
    // A time that was computed may lie a rounding error beside its frame.
    const double frames = context.time * fps.num() / fps.den();
    Moment moment = {.context = context,
                     .on_frame = std::abs(frames - double(context.frame)) <= 1e-6,
                     .local = std::max(context.time - context.offset, 0.0),
                     .settings = {.artboard = {context.artboard->width, context.artboard->height},
                                  .fps = fps,
                                  .space = project.working_space,
                                  .fonts = document.caches.fonts}};
    const auto shows = [&](const CheckedLayer& layer) {
        return layer.layer->visible && exists_at(moment, *layer.layer);
    };
    for (const LayerPtr& record : context.artboard->layers) {
        if (!record->visible || !exists_at(moment, *record)) continue;
        const CheckedLayer* layer = context.timeline->find_layer(record->id);
        if (!layer || !has_picture(moment, *layer)) continue;
        Chain chain = TRY(find_chain(moment, *record));
        if (std::ranges::all_of(chain.groups, [&](const CheckedLayer* group) { return shows(*group); }))
            moment.shown[chain.surface].push_back({layer, std::move(chain.groups)});
    }
    return moment;
}

Result<std::optional<LayerEntry>, EngineError> find_layer_entry(const Moment& moment, std::string_view id,
                                                                const CheckedLayer* surface) {
    const CheckedLayer* layer = moment.context.timeline->find_layer(id);
    if (!layer || !has_picture(moment, *layer) || !exists_at(moment, *layer->layer)) return std::nullopt;
    Chain chain = TRY(find_chain(moment, *layer->layer));
    const auto exists = [&](const CheckedLayer* group) { return exists_at(moment, *group->layer); };
    if (chain.surface != surface || !std::ranges::all_of(chain.groups, exists)) return std::nullopt;
    return LayerEntry{layer, std::move(chain.groups)};
}

Result<const CheckedLayer*, EngineError> find_input_layer(const Moment& moment, std::string_view id) {
    const CheckedLayer* layer = moment.context.timeline->find_layer(id);
    for (const CheckedLayer* around = layer; around; around = TRY(find_parent(moment, *around->layer)))
        if (!exists_at(moment, *around->layer)) return nullptr;
    return layer;
}

}  // namespace stage
