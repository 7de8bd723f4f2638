// The sound clips of a timeline, and what ffmpeg needs to mix them.
#pragma once

#include <array>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "base/json/record.h"
#include "media/library.h"

namespace app {

// All times in seconds.
struct AudioClip {
    std::string media_id;
    double at = 0;                         // in the film
    double source_in = 0, source_len = 0;  // the part of the file that is heard
    double speed = 1, volume = 1;
    double fade_in = 0, fade_out = 0;
    std::vector<std::array<double, 2>> gain = {};  // time since the clip's start, factor
    bool reverse = false;
    bool seam = false;  // goes on from its neighbour without a gap
    bool operator==(const AudioClip&) const = default;
};

struct ResolvedClip {
    AudioClip clip;
    std::filesystem::path path;
    bool mono = false;
};

// Its file, where it is there and can be heard.
MediaAnswer<std::filesystem::path> require_media_with_audio(const std::string& id);

// What stands before the graph: an input for each clip.
MediaAnswer<std::vector<std::string>> clip_input_args(std::span<const ResolvedClip> clips);
// A filter graph that ends in "[mix]": clip n is input `first_input` + n, and `start` is the film's time 0.
std::string build_audio_mix_filter(std::span<const ResolvedClip> clips, size_t first_input, double start);

}  // namespace app
