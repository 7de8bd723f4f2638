// Messages between pages and the sound engine. Times are in seconds unless noted otherwise.
#pragma once

#include "editor_audio/cache/make_pcm.h"

namespace app {

// One stretch of sound in the film. Fields with a default in `json_record` below are marked
// `Always`, while the id, both times and the volume are `Required`.
struct VoiceSpec {
    std::string media_id;
    std::string stamp = {};  // changes whenever the media file does
    double at = 0, end = 0;  // in the film
    double volume = 1;
    double fade_in = 0, fade_out = 0;
    // With `at` = 10, the pair {0.5, 0.25} means a factor of 0.25 at 10.5 s in the film.
    std::vector<std::array<double, 2>> gain = {};  // time since `at`, factor
    double source_in = 0;                          // if reversed, the end of the part that is heard
    bool reverse = false;
    std::optional<std::string> warp = {};  // a name in `PlanSpec::warps`, played instead of the media itself
    double offset = 0;                     // where to start in the warp's sound
    bool operator==(const VoiceSpec&) const = default;
};
// The parameter has no name because its type alone selects the overload. Names in messages are
// spelled out beside the members, so renaming a C++ member doesn't change the message, and a new
// member must be added here by hand.
constexpr auto json_record(VoiceSpec*) {
    using stage::Always, stage::Required, stage::json_member;
    return stage::json_members(
               "VoiceSpec", json_member<&VoiceSpec::media_id>("media_id", Required),
               json_member<&VoiceSpec::stamp>("stamp", Always), json_member<&VoiceSpec::at>("at", Required),
               json_member<&VoiceSpec::end>("end", Required),
               json_member<&VoiceSpec::volume>("volume", Required),
               json_member<&VoiceSpec::fade_in>("fade_in", Always),
               json_member<&VoiceSpec::fade_out>("fade_out", Always),
               json_member<&VoiceSpec::gain>("gain", Always),
               json_member<&VoiceSpec::source_in>("source_in", Always),
               json_member<&VoiceSpec::reverse>("reverse", Always),
               json_member<&VoiceSpec::warp>("warp", Always, stage::or_null<stage::json_form<std::string>>),
               json_member<&VoiceSpec::offset>("offset", Always))
        .pass_over();
}

}  // namespace app

// A specialization can't be declared inside `app`, as the template belongs to `stage`, so the
// namespace is closed and opened again around it. It must also come before the first use that
// would instantiate the general template, which is why it precedes the record of `PlanSpec` with
// its list of voices.
template <>
inline constexpr stage::JsonForm<app::VoiceSpec> stage::json_form<app::VoiceSpec> =
    record_or_array_form<app::VoiceSpec>(json_record_of<app::VoiceSpec>);

namespace app {

// Settles what happens if a map names the same warp twice, and is handed to the `warps` member of
// `PlanSpec` explicitly.
inline constexpr auto warps_form =
    stage::map_of<stage::json_form<AudioClips>, stage::JsonRepeat::KeepLast>("a map");

// The voices to play, with the sounds that their `warp` names refer to. A voice may name a warp
// that came with an earlier plan, so a name that is absent from this map isn't an error by itself.
struct PlanSpec {
    uint64_t serial = 0;  // plans older than the current one are ignored
    std::vector<VoiceSpec> voices = {};
    stage::NameMap<AudioClips> warps = {};  // later plans can use them, too
};
constexpr auto json_record(PlanSpec*) {
    return stage::json_members("PlanSpec", stage::json_member<&PlanSpec::serial>("serial", stage::Required),
                               stage::json_member<&PlanSpec::voices>("voices", stage::Required),
                               stage::json_member<&PlanSpec::warps>("warps", stage::Always, warps_form))
        .pass_over();
}

}  // namespace app

// Stands outside `app` and after the record that it uses, for the same reasons as the form of
// `VoiceSpec`.
template <>
inline constexpr stage::JsonForm<app::PlanSpec> stage::json_form<app::PlanSpec> =
    record_or_array_form<app::PlanSpec>(json_record_of<app::PlanSpec>);

namespace app {

// The sender can repeat its plan until `pending` is 0. Two voices with the same unknown warp put
// its name into `missing` twice.
struct PlanReply {
    uint64_t pending = 0;              // voices whose sound is still being made
    std::vector<std::string> missing;  // unknown warps, one entry per voice
};
constexpr auto json_record(PlanReply*) {
    return stage::json_members("PlanReply",
                               stage::json_member<&PlanReply::pending>("pending", stage::Required),
                               stage::json_member<&PlanReply::missing>("missing", stage::Required));
}

// What a page asks of the playhead. `play_transport` converts the times to frames and replaces a
// rate that isn't finite with 1. A negative rate plays backwards.
struct TransportSpec {
    uint64_t epoch = 0;  // transports older than the current one are ignored
    bool playing = false;
    double at = 0, rate = 1;
    // The bounds of playback. A loop needs `to` above `from`, otherwise the position is held
    // between the two instead of wrapping.
    double from = 0, to = 0;
    bool looped = false;
};
constexpr auto json_record(TransportSpec*) {
    using stage::Required, stage::json_member;
    // Messages must name all seven members. The defaults in the struct serve C++ callers, who may
    // leave out `rate` and get normal speed.
    return stage::json_members("TransportSpec", json_member<&TransportSpec::epoch>("epoch", Required),
                               json_member<&TransportSpec::playing>("playing", Required),
                               json_member<&TransportSpec::at>("at", Required),
                               json_member<&TransportSpec::rate>("rate", Required),
                               json_member<&TransportSpec::from>("from", Required),
                               json_member<&TransportSpec::to>("to", Required),
                               json_member<&TransportSpec::looped>("looped", Required))
        .pass_over();
}

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::TransportSpec> stage::json_form<app::TransportSpec> =
    record_or_array_form<app::TransportSpec>(json_record_of<app::TransportSpec>);

namespace app {

// Tells whether a device was opened. What isn't known stays an empty optional, so it can't be
// confused with an empty text or a rate of 0.
struct AudioOpening {
    bool native = false;
    std::optional<std::string> reason = {}, device = {};
    std::optional<uint32_t> sample_rate = {};
};
constexpr auto json_record(AudioOpening*) {
    using stage::Required, stage::json_member;
    return stage::json_members("AudioOpening", json_member<&AudioOpening::native>("native", Required),
                               json_member<&AudioOpening::reason>("reason", Required),
                               json_member<&AudioOpening::device>("device", Required),
                               json_member<&AudioOpening::sample_rate>("sample_rate", Required));
}

// A snapshot of the playhead for a page. `TickPace::take` compares whole ticks to leave out
// repeats, and disregards `now` by copying the new value into the old tick first. Another member
// that changes by itself would make each tick look new, unless it is treated the same way.
struct AudioTick {
    uint64_t epoch = 0;
    double played = 0;  // seconds
    double rate = 0;
    double at = 0, now = 0;  // ms of the engine's clock
    bool ended = false;
    std::array<double, 2> peak = {};
    uint64_t pending = 0;
    bool native = true;
    double lead = 0;  // ms
    bool operator==(const AudioTick&) const = default;
};
constexpr auto json_record(AudioTick*) {
    using stage::Required, stage::json_member;
    return stage::json_members(
        "AudioTick", json_member<&AudioTick::epoch>("epoch", Required),
        json_member<&AudioTick::played>("played", Required), json_member<&AudioTick::rate>("rate", Required),
        json_member<&AudioTick::at>("at", Required), json_member<&AudioTick::now>("now", Required),
        json_member<&AudioTick::ended>("ended", Required), json_member<&AudioTick::peak>("peak", Required),
        json_member<&AudioTick::pending>("pending", Required),
        json_member<&AudioTick::native>("native", Required), json_member<&AudioTick::lead>("lead", Required));
}

}  // namespace app
