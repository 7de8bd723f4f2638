// The alpha of an HEVC video that carries it as a second layer of the same stream.
#pragma once

#include <filesystem>

#include "stage-media/process.h"
#include "stage-media/temp_dir.h"
#include "stage-media/video/nal.h"

namespace stage {

// Finds the layer and the kind of the alpha; both are empty for a video without.
MediaResult<AlphaLayerScan> probe_hevc_alpha_layer(const Ffmpeg& ffmpeg, const std::filesystem::path& source);

// Writes the alpha layer as a stream of its own, "alpha.hevc" in the folder that it gives.
MediaResult<TempMediaDir> extract_hevc_alpha_layer(const Ffmpeg& ffmpeg, const std::filesystem::path& source,
                                                   uint8_t alpha_layer);

// What a unit becomes there: part of layer 0. Empty for a unit that isn't needed.
std::vector<uint8_t> rewrite_alpha_unit(NalUnit unit, uint8_t alpha_layer);

}  // namespace stage
