// Extracts the alpha of HEVC videos that store it as a second layer of the same stream.
#pragma once

#include <filesystem>

#include "stage-media/process.h"
#include "stage-media/temp_dir.h"
#include "stage-media/video/nal.h"

namespace stage {

// Finds the layer and the kind of the alpha. Both are empty if the video has none.
MediaResult<AlphaLayerScan> probe_hevc_alpha_layer(const Ffmpeg& ffmpeg, const std::filesystem::path& source);

// Writes the alpha layer to a separate stream, "alpha.hevc", in the folder that it returns.
MediaResult<TempMediaDir> extract_hevc_alpha_layer(const Ffmpeg& ffmpeg, const std::filesystem::path& source,
                                                   uint8_t alpha_layer);

// Converts a unit of the alpha layer so that it belongs to layer 0. Returns an empty list if the unit isn't
// needed.
std::vector<uint8_t> rewrite_alpha_unit(NalUnit unit, uint8_t alpha_layer);

}  // namespace stage
