// How scenes make room for each other on the project's timeline.
#pragma once

#include "stage-doc/edit/context.h"

namespace stage {

// Puts a scene, which isn't in the project yet, where its range says.
EditResult place_scene(CommandContext& context, DocScene scene, Placement placement);

// Moves the scenes from that position on that begin at `from` or later, and with them the free markers where
// the project wants it. None goes below 0.
EditResult shift_scenes(CommandContext& context, size_t position, double from, double distance);

// Makes room for the scene `id` by shortening or removing others, where the placement allows it.
EditResult clear_scene_span(CommandContext& context, std::string_view id, Placement placement,
                            TimeRange span);

void sort_scenes(std::vector<DocScene>& scenes);

}  // namespace stage
