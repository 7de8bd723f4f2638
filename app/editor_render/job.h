// One export from its request to the finished file.
#pragma once

#include "editor_render/entry.h"

namespace app {

// Nobody may export over a file that the film is made of.
RenderResult check_output_not_source(const RenderSpec& spec);
// The same for a single file.
RenderResult check_not_source(const stage::JsonValue& scene, std::span<const AudioClip> audio,
                              std::span<const std::filesystem::path> outputs);

RenderResult run_render_job(RenderEntry& entry);

}  // namespace app
