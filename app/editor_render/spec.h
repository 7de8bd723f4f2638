// The settings of an export as pages send them, and its progress as pages receive it.
#pragma once

#include "editor_optics/optics.h"
#include "media/sound_graph.h"
#include "stage-core/pixels.h"

namespace app {

struct RenderSpec {
    std::string title, output_path;
    uint32_t width = 0, height = 0;  // of the scene
    double fps = 0;
    uint32_t from = 0, to = 0;  // frames of the scene; `to` is excluded
    std::string codec;          // "hevc", otherwise H.264
    uint32_t quality = 0;       // 1 to 100
    std::vector<AudioClip> audio;
    stage::JsonValue scene;  // for the pages that draw it
    bool reveal = false;
    std::string format;  // "mp4", "gif" or "audio"; empty also means "mp4"
    std::optional<uint32_t> out_width, out_height;
    std::optional<double> out_fps;
    std::optional<uint32_t> cover_frame;
    bool cover_file = false, cover_overwrite = false;
    OpticsSpec optics;
    bool software_encoder = false;  // has no effect, since all encoders run in software
    bool operator==(const RenderSpec&) const = default;

    bool has_pictures() const { return format != "audio"; }
    bool has_cover() const { return cover_frame && format != "gif" && has_pictures(); }
    std::filesystem::path cover_path() const {
        return std::filesystem::path(output_path).replace_extension("jpg");
    }
};
constexpr auto json_record(RenderSpec*) {
    using stage::Always, stage::Required, stage::json_member, stage::or_null, stage::json_form;
    return stage::json_members(
               "RenderSpec", json_member<&RenderSpec::title>("title", Required),
               json_member<&RenderSpec::output_path>("output_path", Required),
               json_member<&RenderSpec::width>("width", Required),
               json_member<&RenderSpec::height>("height", Required),
               json_member<&RenderSpec::fps>("fps", Required),
               json_member<&RenderSpec::from>("from", Required), json_member<&RenderSpec::to>("to", Required),
               json_member<&RenderSpec::codec>("codec", Required),
               json_member<&RenderSpec::quality>("quality", Required),
               json_member<&RenderSpec::audio>("audio", Required),
               json_member<&RenderSpec::scene>("scene", Required),
               json_member<&RenderSpec::reveal>("reveal", Always),
               json_member<&RenderSpec::format>("format", Always),
               json_member<&RenderSpec::out_width>("out_width", Always, or_null<json_form<uint32_t>>),
               json_member<&RenderSpec::out_height>("out_height", Always, or_null<json_form<uint32_t>>),
               json_member<&RenderSpec::out_fps>("out_fps", Always, or_null<json_form<double>>),
               json_member<&RenderSpec::cover_frame>("cover_frame", Always, or_null<json_form<uint32_t>>),
               json_member<&RenderSpec::cover_file>("cover_file", Always),
               json_member<&RenderSpec::cover_overwrite>("cover_overwrite", Always),
               json_member<&RenderSpec::optics>("optics", Always),
               json_member<&RenderSpec::software_encoder>("software_encoder", Always))
        .pass_over();
}

// Reports the first rule that is broken.
stage::Result<void, std::string> check_render_spec(const RenderSpec& spec);

// Returns the size of the film, rounded down to even sides, or nothing if the scene needn't be scaled.
std::optional<stage::FrameSize> scaled_size(const RenderSpec& spec);
double output_rate(const RenderSpec& spec);

// Tells which frames of the scene the film shows.
struct FrameSelection {
    uint32_t from = 0, available = 0, count = 0;
    double fps = 1, rate = 1;  // of the scene and of the film

    uint32_t operator[](uint32_t place) const;
};
FrameSelection select_output_frames(const RenderSpec& spec);

// The state of an export, as pages receive it with the event "editor-render://job".
struct RenderJob {
    std::string id, title, path;
    std::string state = "queued";  // then "running", then "done", "error" or "canceled"
    uint32_t done = 0, total = 0;  // frames
    double speed = 0;              // frames a second
    double eta_sec = 0, elapsed_sec = 0;
    std::string error = {};
    std::string encoder = {};
    std::string note = {};  // a problem that didn't harm the film
    bool operator==(const RenderJob&) const = default;

    bool is_finished() const { return state != "queued" && state != "running"; }
};
constexpr auto json_record(RenderJob*) {
    using stage::Always, stage::json_member;
    return stage::json_members(
        "RenderJob", json_member<&RenderJob::id>("id", Always),
        json_member<&RenderJob::title>("title", Always), json_member<&RenderJob::path>("path", Always),
        json_member<&RenderJob::state>("state", Always), json_member<&RenderJob::done>("done", Always),
        json_member<&RenderJob::total>("total", Always), json_member<&RenderJob::speed>("speed", Always),
        json_member<&RenderJob::eta_sec>("eta_sec", Always),
        json_member<&RenderJob::elapsed_sec>("elapsed_sec", Always),
        json_member<&RenderJob::error>("error", Always), json_member<&RenderJob::encoder>("encoder", Always),
        json_member<&RenderJob::note>("note", Always));
}

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::RenderSpec> stage::json_form<app::RenderSpec> =
    record_or_array_form<app::RenderSpec>(json_record_of<app::RenderSpec>);
