/*
 * Finds room on the timeline for a scene and keeps the scenes sorted by start. place_scene either
 * pushes later scenes back through shift_scenes or has clear_scene_span refuse or cover what is in
 * the way, and then adds the scene and sorts. Resizing and removing scenes use the same two steps
 * directly. Ranges are stored in seconds, but collisions are decided in frames, so tiny rounding
 * differences do not count as overlaps.
 */
#include <algorithm>
#include <compare>

#include "base/message.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/ops/scenes.h"

namespace stage {
namespace {

// A range in frames: two scenes overlap if there is a frame that shows both.
struct FrameSpan {
    // The end is exclusive, so scenes at 0 to 10 and 10 to 20 touch without overlapping.
    int64_t start, end;
};
FrameSpan frames_of(const Project& project, TimeRange range) {
    return {frame_of_bound(project.fps, range.start), frame_of_bound(project.fps, range.end)};
}
// The last two tests rule out empty spans: 5 to 5 lies within 0 to 10 but shows no frame.
bool overlaps(FrameSpan a, FrameSpan b) {
    return a.start < b.end && b.start < a.end && a.start < a.end && b.start < b.end;
}

std::unexpected<edit_error::Overlap> refuse_overlap(std::string_view scene, const DocScene& other,
                                                    std::string reason) {
    return fail(edit_error::Overlap{std::string(scene), other.id, std::move(reason)});
}

Result<TimeRange, EditError> shift_range(const DocScene& scene, double distance) {
    std::string what = "장면 " + scene.id;
    // A scene moved left stops at zero and keeps its length. At 2 to 5 with a distance of -3, the
    // step is -2 and the result 0 to 3.
    double step = std::max(distance, -scene.range.start);
    TimeRange range;
    range.start = TRY(check_moved_time(what, scene.range.start + step));
    range.end = TRY(check_moved_time(what, scene.range.end + step));
    TRY(check_span_length(what, range.start, range.end));
    return range;
}

void ripple_markers(Annotations& annotations, double from, double distance) {
    constexpr double tolerance = 1e-7;
    auto moved = [&](double time) {
        // Times before the starting point stay, and the tolerance lets one that is a rounding
        // error short of it still move.
        if (from > time + tolerance) return time;
        return std::clamp(time + distance, 0.0, max_document_time);
    };
    for (Marker& marker : annotations.markers) {
        if (marker.owner) continue;
        // Start and end move separately, and the end is taken before the start is overwritten.
        // From 10 by 5, a marker from 8 to 12 keeps its start and ends at 17. When a gap closes,
        // the end can fall before the start, so the duration stops at 0.
        double end = moved(marker.time + marker.duration);
        marker.time = moved(marker.time);
        marker.duration = std::max(end - marker.time, 0.0);
    }
}

}  // namespace

void sort_scenes(std::vector<DocScene>& scenes) {
    // strong_order gives doubles a total order, and the stable sort keeps scenes with equal starts
    // in their list order.
    std::ranges::stable_sort(scenes, [](const DocScene& a, const DocScene& b) {
        return std::strong_order(a.range.start, b.range.start) < 0;
    });
}

// Moves the scenes from position on that start at or after the given time. The new ranges are
// worked out first and written together, so one that fails its check leaves the scenes and markers
// as they were.
EditResult shift_scenes(CommandContext& context, size_t position, double from, double distance) {
    Project& project = context.project();
    if (distance == 0) return {};
    int64_t first_frame = frame_of_bound(project.fps, from);
    std::vector<std::pair<DocScene*, TimeRange>> moved;
    for (DocScene& scene : std::span(project.scenes).subspan(position)) {
        if (frame_of_bound(project.fps, scene.range.start) < first_frame) continue;
        moved.emplace_back(&scene, TRY(shift_range(scene, distance)));
    }
    if (project.annotations.ripple) ripple_markers(project.annotations, from, distance);
    for (auto& [scene, range] : moved) scene->range = range;
    return {};
}

// Clears the span for the scene with this id, which does not count as an obstacle itself. Strict
// refuses on the first overlap.
EditResult clear_scene_span(CommandContext& context, std::string_view id, Placement placement,
                            TimeRange span) {
    Project& project = context.project();
    FrameSpan room = frames_of(project, span);
    std::vector<DocScene> left;
    for (DocScene& scene : project.scenes) {
        FrameSpan frames = frames_of(project, scene.range);
        if (scene.id != id && overlaps(frames, room)) {
            if (placement == Placement::Strict) {
                return refuse_overlap(id, scene,
                                      "겹친다. placement를 push나 overwrite로 정하거나 빈 구간에 넣는다");
            }
            // If the span covers frames 10 to 20, a scene at 15 to 25 is refused, one at 12 to 18
            // is dropped, and one at 5 to 15 is cut to end where the span starts.
            if (frames.end > room.end) {
                return refuse_overlap(id, scene,
                                      "겹친다. 앞부분이나 가운데를 덮으면 그 장면의 그림판 시각이 바뀌므로 "
                                      "덮지 않는다. 그 장면을 먼저 옮기거나 줄인다");
            }
            if (frames.start >= room.start) continue;  // covered completely
            scene.range.end = span.start;
        }
        left.push_back(std::move(scene));
    }
    project.scenes = std::move(left);
    return {};
}

EditResult place_scene(CommandContext& context, DocScene scene, Placement placement) {
    Project& project = context.project();
    if (placement == Placement::Push) {
        int64_t start = frame_of_bound(project.fps, scene.range.start);
        for (const DocScene& other : project.scenes) {
            FrameSpan frames = frames_of(project, other.range);
            // Pushing works at a scene's edges but not inside it. With another scene at frames 10
            // to 20, a start of 10 pushes it back, 20 leaves it alone and 15 is refused.
            if (other.id == scene.id || start <= frames.start || start >= frames.end) continue;
            return refuse_overlap(
                scene.id, other,
                fill("가운데({}초)에는 밀어 넣을 수 없다. 장면 경계에 넣는다", scene.range.start));
        }
        TRY(shift_scenes(context, 0, scene.range.start, scene.range.end - scene.range.start));
    } else {
        TRY(clear_scene_span(context, scene.id, placement, scene.range));
    }
    project.scenes.push_back(std::move(scene));
    sort_scenes(project.scenes);
    return {};
}

}  // namespace stage
