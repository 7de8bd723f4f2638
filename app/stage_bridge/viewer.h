// The viewer's settings and events, as pages see them.
#pragma once

#include "command/command.h"

namespace app {

enum class ViewerSource : uint8_t { Document, Pattern };
inline constexpr std::string_view viewer_source_names[] = {"document", "pattern"};

// How frames reach the page: it fetches them ("invoke", "protocol", "jpeg"), or they are sent to it
// ("channel").
enum class ViewerTransport : uint8_t { Invoke, Channel, Protocol, Jpeg };
inline constexpr std::string_view viewer_transport_names[] = {"invoke", "channel", "protocol", "jpeg"};

struct ViewerConfig {
    ViewerSource source = ViewerSource::Document;
    ViewerTransport transport = ViewerTransport::Invoke;
    uint32_t project_width = 1920, project_height = 1080;  // for the test pattern
    float draft_scale = 0.5f;                              // for the test pattern
    bool play_final = false;                               // uses final quality during playback too
    bool free_run = false;  // sends frames as fast as they are accepted, regardless of time
    uint32_t max_inflight = 2;
    uint8_t jpeg_quality = 80;
    bool operator==(const ViewerConfig&) const = default;

    uint32_t inflight_limit() const { return std::max(max_inflight, 1u); }
};

struct ViewerInfo {
    uint32_t project_width = 0, project_height = 0, fps_num = 0, fps_den = 0;
    uint64_t frame_count = 0;
    std::optional<uint64_t> revision;
    std::optional<std::array<uint32_t, 2>> grid;  // for the test pattern
    std::string gpu, backend;
    ViewerConfig config;
};

struct PickResult {
    int64_t frame = 0;
    double x = 0, y = 0;
    std::optional<std::string> layer = {};
    std::vector<std::string> parents = {};
    std::string method = "bounds";
    bool approximate = false;
};

}  // namespace app

namespace stage {

template <>
inline constexpr JsonForm<app::ViewerSource> json_form<app::ViewerSource> =
    choice_form<app::ViewerSource>(app::viewer_source_names);
template <>
inline constexpr JsonForm<app::ViewerTransport> json_form<app::ViewerTransport> =
    choice_form<app::ViewerTransport>(app::viewer_transport_names);

}  // namespace stage

namespace app {

inline constexpr stage::JsonMember viewer_config_members[] = {
    stage::json_member<&ViewerConfig::source>("source", stage::Always),
    stage::json_member<&ViewerConfig::transport>("transport", stage::Always),
    stage::json_member<&ViewerConfig::project_width>("projectWidth", stage::Always),
    stage::json_member<&ViewerConfig::project_height>("projectHeight", stage::Always),
    stage::json_member<&ViewerConfig::draft_scale>("draftScale", stage::Always),
    stage::json_member<&ViewerConfig::play_final>("playFinal", stage::Always),
    stage::json_member<&ViewerConfig::free_run>("freeRun", stage::Always),
    stage::json_member<&ViewerConfig::max_inflight>("maxInflight", stage::Always),
    stage::json_member<&ViewerConfig::jpeg_quality>("jpegQuality", stage::Always),
};
inline constexpr stage::JsonRecord viewer_config_record = {"ViewerConfig", viewer_config_members,
                                                           stage::JsonRecord::PassOver};

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::ViewerConfig> stage::json_form<app::ViewerConfig> =
    record_or_array_form<app::ViewerConfig>(app::viewer_config_record);

namespace app {

constexpr auto json_record(ViewerInfo*) {
    return stage::json_members(
        "ViewerInfo", stage::json_member<&ViewerInfo::project_width>("projectWidth", stage::Always),
        stage::json_member<&ViewerInfo::project_height>("projectHeight", stage::Always),
        stage::json_member<&ViewerInfo::fps_num>("fpsNum", stage::Always),
        stage::json_member<&ViewerInfo::fps_den>("fpsDen", stage::Always),
        stage::json_member<&ViewerInfo::frame_count>("frameCount", stage::Always),
        stage::json_member<&ViewerInfo::revision>("revision", stage::Always),
        stage::json_member<&ViewerInfo::grid>("grid", stage::Always),
        stage::json_member<&ViewerInfo::gpu>("gpu", stage::Always),
        stage::json_member<&ViewerInfo::backend>("backend", stage::Always),
        stage::json_member<&ViewerInfo::config>("config", stage::Always));
}

constexpr auto json_record(PickResult*) {
    return stage::json_members("PickResult", stage::json_member<&PickResult::frame>("frame", stage::Always),
                               stage::json_member<&PickResult::x>("x", stage::Always),
                               stage::json_member<&PickResult::y>("y", stage::Always),
                               stage::json_member<&PickResult::layer>("layer", stage::Always),
                               stage::json_member<&PickResult::parents>("parents", stage::Always),
                               stage::json_member<&PickResult::method>("method", stage::Always),
                               stage::json_member<&PickResult::approximate>("approximate", stage::Always));
}

}  // namespace app
