// Operations on the scenes of the project's timeline.
#include "stage-doc/edit/ops/scenes.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/new_ids.h"
#include "stage-doc/edit/ops/copies.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/edit/targets.h"

namespace stage {
namespace {

// The finite test is there for infinity, which would pass as greater than 0.
EditResult check_duration(std::string_view what, double duration) {
    if (std::isfinite(duration) && duration > 0) return {};
    return fail(edit_error::BadRange{std::string(what), fill("길이는 0보다 커야 한다: {}", duration)});
}

// Finds the artboard for a new scene: the one that the command names, or else a new, empty one.
Result<std::string, EditError> artboard_for(CommandContext& context, const command::AddScene& command,
                                            const std::string& scene) {
    // One names an artboard that exists and the other the id of one to be made, so both together
    // would contradict each other.
    if (command.artboard && command.new_artboard_id) {
        return fail(edit_error::Invalid{scene, "artboard와 new_artboard_id는 함께 쓸 수 없다"});
    }
    if (command.artboard) {
        TRY(find_artboard_index(context, *command.artboard));
        return *command.artboard;
    }
    Project& project = context.project();
    std::string id = TRY(resolve_new_id(context, command.new_artboard_id, "board"));
    // The new artboard takes the scene's name and the project's current size, and has no layers
    // yet.
    project.artboards.push_back({id, command.name, project.width, project.height, {}});
    return id;
}

// Cuts the scene in two and returns the second half.
Result<DocScene, EditError> split_scene(const CommandContext& context, const command::DuplicateScene& command,
                                        DocScene& scene) {
    // Shortens the given scene in place, so the caller must pass the one in the project. split_at
    // must be set.
    auto refuse = [&](const char* reason) { return fail(edit_error::Invalid{command.scene, reason}); };
    // The second half starts where the first one ends, which leaves nothing to choose about its
    // place.
    if (command.at || command.placement != Placement::Strict) {
        return refuse("분할은 at 없이 strict로 지정하세요");
    }
    auto [start, end] = scene.range;
    double split = TRY(check_time(context, "duplicate_scene", *command.split_at));
    TRY(check_span_length("duplicate_scene", start, split));
    TRY(check_span_length("duplicate_scene", split, end));
    // Halves that are long enough in seconds could still fall within one frame, so the cut is
    // checked in frames too.
    if (!splits_frames(context.project().fps, scene.range, split)) {
        return refuse("각 장면에 한 프레임 이상 필요합니다");
    }
    DocScene second = scene;
    second.range.start = scene.range.end = split;
    // The second half continues on the artboard where the first stops. Splitting a scene at 10 to
    // 20 with a source_in of 3 at 14 gives a second half at 14 to 20 with a source_in of 7.
    second.source_in += split - start;
    return second;
}

Result<TimeRange, EditError> range_of_copy(const CommandContext& context,
                                           const command::DuplicateScene& command, TimeRange source) {
    double length = std::max(source.end - source.start, 0.0);
    if (command.at) return check_time_and_duration(context, "duplicate_scene", *command.at, length);
    // Without a given time the copy follows its source directly: 5 to 8 leads to 8 to 11.
    TimeRange range = {source.end, TRY(check_moved_time("duplicate_scene", source.end + length))};
    TRY(check_span_length("duplicate_scene", range.start, range.end));
    return range;
}

// Copies the artboard too, and lets the copied scene show the copy.
EditResult copy_artboard(CommandContext& context, DocScene& copy, bool is_split) {
    Project& project = context.project();
    size_t index = TRY(find_artboard_index(context, copy.artboard));
    // The copy is not in the list yet, so a count of 1 means that the original scene alone shows
    // the artboard.
    bool is_shared = std::ranges::count(project.scenes, copy.artboard, &DocScene::artboard) > 1;
    std::string id = TRY(new_auto_id(context, "board"));
    const DocArtboard& source = project.artboards[index];
    std::vector<LayerPtr> layers(source.layers.begin(), source.layers.end());
    // The split time is passed on just for an artboard that no other scene shows. It is source_in,
    // the artboard's own time at the cut, not the time on the timeline.
    std::vector<LayerCopy> copies = TRY(copy_layers(
        context, layers, {}, is_split && !is_shared ? std::optional(copy.source_in) : std::nullopt));
    // source refers into the vector that grows here. That works because the new entry is complete
    // before push_back can move the old ones.
    project.artboards.push_back({id, source.name + " 사본", source.width, source.height,
                                 std::vector<LayerPtr>(copies.begin(), copies.end())});
    copy.artboard = std::move(id);
    return {};
}

}  // namespace

// The artboard is settled before the scene is placed, since the scene must name one from the
// start.
template <>
EditResult run_command(CommandContext& context, const command::AddScene& command) {
    TRY(check_duration("add_scene", command.duration));
    TimeRange range =
        TRY(check_time_range(context, "add_scene", {command.at, command.at + command.duration}));
    std::string id = TRY(resolve_new_id(context, command.id, "scene"));
    std::string artboard = TRY(artboard_for(context, command, id));
    return place_scene(context, {std::move(id), 0, command.name, range, std::move(artboard)},
                       command.placement);
}

// Copies a scene or, with split_at, cuts it in two and treats the second half as the copy.
template <>
EditResult run_command(CommandContext& context, const command::DuplicateScene& command) {
    // A reference and not a copy, because a split must shorten the scene in the project itself.
    DocScene& scene = context.project().scenes[TRY(find_scene_index(context, command.scene))];
    DocScene copy = scene;
    if (command.split_at) {
        copy = TRY(split_scene(context, command, scene));
    } else {
        copy.range = TRY(range_of_copy(context, command, scene.range));
    }
    copy.id = TRY(resolve_new_id(context, command.id, "scene"));
    // Taken from source_in because annotations, like layers, are split in the artboard's time.
    std::optional<double> split = command.split_at ? std::optional(copy.source_in) : std::nullopt;
    TRY(copy_annotations(context, {{command.scene, copy.id}}, split));
    if (command.copy_artboard) TRY(copy_artboard(context, copy, split.has_value()));
    // After a split the placement is strict and the original already ends at the cut, so the two
    // halves touch without overlapping.
    return place_scene(context, std::move(copy), command.placement);
}

template <>
EditResult run_command(CommandContext& context, const command::MoveScene& command) {
    std::vector<DocScene>& scenes = context.project().scenes;
    size_t index = TRY(find_scene_index(context, command.scene));
    // The scene is taken out before it is placed, so it cannot stand in its own way: one at 0 to 5
    // can move to 3. Its old place stays empty unless the placement fills it.
    DocScene scene = std::move(scenes[index]);
    scenes.erase(scenes.begin() + ptrdiff_t(index));
    double length = scene.range.end - scene.range.start;
    scene.range = TRY(check_time_and_duration(context, "move_scene", command.to, length));
    return place_scene(context, std::move(scene), command.placement);
}

// Keeps the start and moves the end.
template <>
EditResult run_command(CommandContext& context, const command::ResizeScene& command) {
    std::vector<DocScene>& scenes = context.project().scenes;
    size_t index = TRY(find_scene_index(context, command.scene));
    TRY(check_duration("resize_scene", command.duration));
    auto [start, old_end] = scenes[index].range;
    double end = TRY(check_time(context, "resize_scene", start + command.duration));
    TRY(check_span_length("resize_scene", start, end));
    if (command.placement == Placement::Push) {
        // Later scenes follow the end in either direction. When 0 to 5 grows to 0 to 8, a scene at
        // 5 to 9 goes to 8 to 12, and when it shrinks to 0 to 3, to 3 to 7. Starting at index + 1
        // relies on the list being sorted.
        TRY(shift_scenes(context, index + 1, old_end, end - old_end));
    } else if (end - old_end > min_span) {
        // Just the added piece has to be cleared. Shrinking, or growing by no more than min_span,
        // disturbs no neighbor.
        TRY(clear_scene_span(context, command.scene, command.placement, {old_end, end}));
    }
    // Looked up again by id, because clear_scene_span may have dropped scenes and so changed the
    // positions.
    std::ranges::find(scenes, command.scene, &DocScene::id)->range.end = end;
    sort_scenes(scenes);
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::RemoveScene& command) {
    std::vector<DocScene>& scenes = context.project().scenes;
    size_t index = TRY(find_scene_index(context, command.scene));
    auto [start, end] = scenes[index].range;
    scenes.erase(scenes.begin() + ptrdiff_t(index));
    if (!command.close_gap) return {};
    // After the erase, index is the position of the next scene, and the negative distance moves it
    // left. Removing 5 to 8 shifts a scene at 8 to 10 by -3 to 5 to 7.
    return shift_scenes(context, index, end, start - end);
}

template <>
EditResult run_command(CommandContext& context, const command::RenameScene& command) {
    context.project().scenes[TRY(find_scene_index(context, command.scene))].name = command.name;
    return {};
}

template <>
EditResult run_command(CommandContext& context, const command::SetSceneArtboard& command) {
    DocScene& scene = context.project().scenes[TRY(find_scene_index(context, command.scene))];
    // The new artboard must exist before the scene points to it. The scene's range and source_in
    // stay, and the former artboard remains in the project.
    TRY(find_artboard_index(context, command.artboard));
    scene.artboard = command.artboard;
    return {};
}

}  // namespace stage
