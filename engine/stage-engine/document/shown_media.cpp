/*
 * Walks the scenes and the overlay down through nested artboards and lists the media layers that
 * show within a range. A ShownPart carries the visible range, the artboard's offset and the
 * project time through the recursion, and add_layer narrows them for what lies below. Layers that
 * can't be resolved are left out without an error.
 */
#include "stage-engine/document/shown_media.h"

#include <algorithm>
#include <set>

#include "stage-core/limits.h"

namespace stage {
namespace {

// The part of an artboard that shows.
struct ShownPart {
    const DocArtboard* artboard;
    // A scene that begins at 10 with source_in 2 has offset 8, so timeline time 12 is 4 in the
    // artboard.
    double offset;    // time on the timeline minus time in the artboard
    TimeRange range;  // on the timeline
    double start;     // the project's time when the range begins
    auto operator<=>(const ShownPart& o) const {
        return std::tie(artboard, offset, range.start) <=> std::tie(o.artboard, o.offset, o.range.start);
    }
};

// A time mapping takes precedence over the media properties. Otherwise, with layer start 3,
// source_in 5 and speed 2, time 4 gives 5 + 1 * 2 = 7. Times before the start count as the start.
Result<double, EngineError> shown_source_time(const CheckedLayer& checked, double time) {
    const DocLayer& layer = *checked.layer;
    if (checked.time) return compute_shown_source_time(*checked.time, layer.range.start, time);
    const LinearTime linear = TRY(read_linear_time(layer, "media.source_in", "media.speed"));
    return linear.source_in + std::max(time - layer.range.start, 0.0) * linear.speed;
}

struct MediaWalk {
    const CheckedDocument& document;
    std::vector<ShownMedia> found = {};
    std::set<ShownPart> seen = {};  // several layers can show the same part

    void add_artboard(const ShownPart& part, uint32_t depth) {
        // The depth limit also ends the walk if artboards contain each other.
        if (!part.artboard || depth > max_nesting || !seen.insert(part).second) return;
        for (const LayerPtr& layer : part.artboard->layers) add_layer(*layer, part, depth);
    }

    void add_layer(const DocLayer& layer, const ShownPart& part, uint32_t depth) {
        const auto* shown = std::get_if<layer_kind::Media>(&layer.kind);
        const auto* inner = std::get_if<layer_kind::Artboard>(&layer.kind);
        if ((!shown && !inner) || !layer.visible) return;
        const TimeRange visible = find_visible_range(document, layer);
        // The visible range is in the artboard's time, so the offset moves it to the timeline
        // before it is cut to the part.
        const TimeRange range = {std::max(part.range.start, part.offset + visible.start),
                                 std::min(part.range.end, part.offset + visible.end)};
        const CheckedLayer* checked = document.find_layer(layer.id);
        if (range.start >= range.end || !checked) return;
        // Measured from the part's beginning, because a mapped artboard has its range in source
        // time. If the part is 2 to 8 and starts at project time 12, a layer that appears at 5
        // starts at 15.
        const double start = part.start + range.start - part.range.start;
        if (inner) return add_inner(*checked, inner->artboard, {nullptr, part.offset, range, start}, depth);
        const DocMedia* media = find_media(*document.version, shown->media);
        if (!media || media->kind == MediaKind::Audio) return;
        const double time = range.start - part.offset;
        if (const auto source = shown_source_time(*checked, time))
            found.push_back({media, checked, time, *source, start});
    }

    // If the layer maps its time, the artboard is assumed to begin there and to run at normal speed.
    void add_inner(const CheckedLayer& layer, std::string_view id, ShownPart part, uint32_t depth) {
        part.artboard = find_artboard(*document.version, id);
        const double begin = layer.layer->range.start;
        if (layer.time) {
            // The offset is taken off because the mapping expects the time of the artboard that
            // contains the layer.
            const auto source = compute_shown_source_time(*layer.time, begin, part.range.start - part.offset);
            if (!source) return;
            // From here the range is in the inner artboard's own time, hence offset 0. Its length
            // is kept, and part.start still holds the project time.
            part.range = {*source, *source + part.range.end - part.range.start};
            part.offset = 0;
        } else {
            part.offset += begin;
        }
        add_artboard(part, depth + 1);
    }
};

}  // namespace

std::vector<ShownMedia> find_shown_media(const CheckedDocument& document, const TimeRange& range) {
    if (document.project().media.empty()) return {};
    MediaWalk walk = {document};
    const auto add_scene = [&](const DocScene& scene) {
        const TimeRange shown = {std::max(range.start, scene.range.start),
                                 std::min(range.end, scene.range.end)};
        if (shown.start >= shown.end) return;
        walk.add_artboard({find_artboard(*document.version, scene.artboard),
                           scene.range.start - scene.source_in, shown, shown.start},
                          0);
    };
    for (const DocScene* scene : document.scenes) add_scene(*scene);
    if (document.overlay_scene) add_scene(*document.overlay_scene);
    // Being stable, the sort leaves scenes before the overlay when both start at once.
    std::ranges::stable_sort(walk.found, {}, &ShownMedia::start);
    // A member isn't moved on return by itself, so without this the list would be copied.
    return std::move(walk.found);
}

}  // namespace stage
