// Finds the scene and the artboard that show at a frame.
#include "base/message.h"
#include "stage-engine/document/checked.h"

namespace stage {

// Returns an error for a frame outside the project or a scene whose artboard doesn't exist, but
// nothing for a gap between scenes.
Result<std::optional<ArtboardContext>, EngineError> find_scene_at_frame(const CheckedDocument& document,
                                                                        int64_t frame) {
    const FpsParts fps = document.project().fps;
    if (frame < 0 || frame >= frame_of_bound(fps, document.duration)) {
        return invalid(fill("{}번 프레임은 프로젝트 구간 밖이다", frame));
    }
    // The binary search needs the scenes in order of their ends. The end is exclusive: if scenes
    // end at frames 30 and 60, frame 30 belongs to the second.
    auto at = std::ranges::partition_point(document.scenes, [&](const DocScene* scene) {
        return frame_of_bound(fps, scene->range.end) <= frame;
    });
    // The search looked at ends alone, so the frame may still lie before this scene begins.
    if (at == document.scenes.end() || frame < frame_of_bound(fps, (*at)->range.start)) return std::nullopt;
    const DocScene& scene = **at;
    return ArtboardContext{.timeline = &document,
                           .scene = &scene,
                           .artboard = TRY(find_artboard(document, scene.artboard)),
                           .frame = frame,
                           .offset = scene.range.start - scene.source_in,
                           .time = time_of_frame(fps, frame)};
}

Result<const DocArtboard*, EngineError> find_artboard(const CheckedDocument& document, std::string_view id) {
    // Calls the overload for DocVersion, which returns null for an unknown id, and makes that an
    // error.
    if (const DocArtboard* artboard = find_artboard(*document.version, id)) return artboard;
    return invalid(fill("그림판 {}가 없다", id));
}

namespace {

// If the index's place is out of date, searches the list.
template <class Record>
const Record* find_record(const std::vector<Record>& records, const DocIndex& index, std::string_view id) {
    const IdEntry* entry = index.ids.get(id);
    // An unknown id gets position 0, which does no harm because the id is compared before the
    // record is returned.
    const size_t noted = entry ? entry->position : 0;
    // Artboards and media share one index, so a position may belong to the other list. The
    // comparison catches that as well as an outdated place.
    if (noted < records.size() && records[noted].id == id) return &records[noted];
    auto at = std::ranges::find(records, id, &Record::id);
    return at == records.end() ? nullptr : &*at;
}

}  // namespace

const DocArtboard* find_artboard(const DocVersion& document, std::string_view id) {
    return find_record(document.project.artboards, document.index, id);
}
const DocMedia* find_media(const DocVersion& document, std::string_view id) {
    return find_record(document.project.media, document.index, id);
}

// Cuts the layer's range to those of its ancestors: 2 to 9 under a parent of 4 to 12 gives 4 to 9.
// One hidden ancestor hides the layer.
TimeRange find_visible_range(const CheckedDocument& document, const DocLayer& layer) {
    TimeRange range = layer.range;
    const DocLayer* at = &layer;
    while (at->visible && at->parent) {
        const CheckedLayer* parent = document.find_layer(*at->parent);
        // If a parent isn't found, the range cut so far counts.
        if (!parent) return range;
        at = parent->layer.get();
        // Ranges that don't overlap give a start after the end, so callers must test for that, as
        // add_layer does.
        range = {std::max(range.start, at->range.start), std::min(range.end, at->range.end)};
    }
    return at->visible ? range : TimeRange();
}

}  // namespace stage
