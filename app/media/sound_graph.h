// Describes the sound clips of a timeline, and builds the filters with which ffmpeg mixes them.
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

// All times are in seconds.
struct AudioClip {
    std::string media_id = {};
    double at = 0;                         // start in the film
    double source_in = 0, source_len = 0;  // the part of the file that is heard
    double speed = 1, volume = 1;
    double fade_in = 0, fade_out = 0;
    std::vector<std::array<double, 2>> gain = {};  // time since the clip's start, and factor
    bool reverse = false;
    bool seam = false;  // part of a clip whose speed changes; may be slower or faster than other clips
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
    bool is_mix = false;  // a mix of clips that already have their fades
};

// Returns the item's file if it exists and has sound.
MediaAnswer<std::filesystem::path> require_media_with_audio(const std::string& id);

// Returns "-ss" and "-t" with the part of the file that the graph needs. They go before the clip's input.
std::vector<std::string> clip_range_args(const AudioClip& clip);
// Adds an input for each clip.
std::vector<std::string> clip_input_args(std::span<const ResolvedClip> clips);
// Returns a filter graph that ends in "[mix]". Clip n is input `first_input` + n, and `start` is the film's
// time 0. At hard cuts the clip fades out over 3 ms while the next one starts, so that they don't click. If
// the next clip continues the same sound, the cut can't be heard.
std::string build_audio_mix_filter(std::span<const ResolvedClip> clips, size_t first_input, double start);
// Writes the graph to this file if it is too long for an argument.
MediaAnswer<void> add_filter_graph(stage::ChildCommand& command, const std::string& graph,
                                   const std::filesystem::path& file);

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::AudioClip> stage::json_form<app::AudioClip> =
    record_or_array_form<app::AudioClip>(json_record_of<app::AudioClip>);
