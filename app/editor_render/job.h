// Runs one export, from the request to the finished file.
#pragma once

#include "editor_render/entry.h"

namespace app {

// Refuses to export over a file that the film uses.
RenderResult check_output_not_source(const RenderSpec& spec);
// Does the same for the given files.
RenderResult check_not_source(const stage::JsonValue& scene, std::span<const AudioClip> audio,
                              std::span<const std::filesystem::path> outputs);

RenderResult run_render_job(RenderEntry& entry);

}  // namespace app
