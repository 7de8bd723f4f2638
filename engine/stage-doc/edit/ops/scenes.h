// Makes room for scenes on the project's timeline.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// Adds a new scene to the project at the time given by its range.
EditResult place_scene(CommandContext& context, DocScene scene, Placement placement);

// Moves the scenes from that position on that begin at `from` or later. If the project says so, free markers
// move along. Nothing moves below 0.
EditResult shift_scenes(CommandContext& context, size_t position, double from, double distance);

// Makes room for the scene `id` by shortening or removing others, if the placement allows it.
EditResult clear_scene_span(CommandContext& context, std::string_view id, Placement placement,
                            TimeRange span);

void sort_scenes(std::vector<DocScene>& scenes);

}  // namespace stage
