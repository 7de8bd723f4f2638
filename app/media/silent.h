// Films without their sound, at no cost: a web view that plays one opens a stream at the sound server first,
// also when nothing is to be heard, which may take seconds.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>

namespace app {

// Single bytes of the file, by their places, that stand in for its own: players then pass over the tracks
// with sound. Nothing else moves. Empty for what is neither an MP4 nor a Matroska file.
using ChangedBytes = std::map<uint64_t, char>;
ChangedBytes silence(const std::filesystem::path& film);

}  // namespace app
