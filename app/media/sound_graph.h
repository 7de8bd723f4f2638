// The sound clips of a timeline, and what ffmpeg needs to mix them.
#pragma once

#include <array>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "base/json/record.h"
#include "base/process/process.h"
#include "media/library.h"

namespace app {

// All times in seconds.
struct AudioClip {
    std::string media_id = {};
    double at = 0;                         // in the film
    double source_in = 0, source_len = 0;  // the part of the file that is heard
    double speed = 1, volume = 1;
    double fade_in = 0, fade_out = 0;
    std::vector<std::array<double, 2>> gain = {};  // time since the clip's start, factor
    bool reverse = false;
    bool seam = false;  // a piece of a clip whose speed changes: it may be slower and faster than others
    bool operator==(const AudioClip&) const = default;
};
constexpr auto json_record(AudioClip*) {
    return stage::json_members("AudioClip",
                               stage::json_member<&AudioClip::media_id>("media_id", stage::Required),
                               stage::json_member<&AudioClip::at>("at", stage::Required),
                               stage::json_member<&AudioClip::source_in>("source_in", stage::Required),
                               stage::json_member<&AudioClip::source_len>("source_len", stage::Required),
                               stage::json_member<&AudioClip::speed>("speed", stage::Required),
                               stage::json_member<&AudioClip::volume>("volume", stage::Required),
                               stage::json_member<&AudioClip::fade_in>("fade_in", stage::Required),
                               stage::json_member<&AudioClip::fade_out>("fade_out", stage::Required),
                               stage::json_member<&AudioClip::gain>("gain", stage::Always),
                               stage::json_member<&AudioClip::reverse>("reverse", stage::Always),
                               stage::json_member<&AudioClip::seam>("seam", stage::Always))
        .pass_over();
}

struct ResolvedClip {
    AudioClip clip;
    std::filesystem::path path;
    bool mono = false;
    bool is_mix = false;  // of clips that were faded already
};

// Its file, where it is there and can be heard.
MediaAnswer<std::filesystem::path> require_media_with_audio(const std::string& id);

// "-ss" and "-t": the part of its file that the graph needs. They stand before the clip's input.
std::vector<std::string> clip_range_args(const AudioClip& clip);
// An input for each clip.
std::vector<std::string> clip_input_args(std::span<const ResolvedClip> clips);
// A filter graph that ends in "[mix]": clip n is input `first_input` + n, and `start` is the film's time 0.
// Hard cuts fade over 3 ms into what follows, so that they don't click. A clip that goes on from the one
// before sounds as if there were no cut.
std::string build_audio_mix_filter(std::span<const ResolvedClip> clips, size_t first_input, double start);
// A graph that is too long for an argument goes by this file.
MediaAnswer<void> add_filter_graph(stage::ChildCommand& command, const std::string& graph,
                                   const std::filesystem::path& file);

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::AudioClip> stage::json_form<app::AudioClip> =
    record_or_array_form<app::AudioClip>(json_record_of<app::AudioClip>);
