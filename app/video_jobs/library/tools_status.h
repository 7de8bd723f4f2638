// Checks which programs and models for the library are installed.
#pragma once

#include "base/json/record.h"
#include "video_store/query.h"

namespace app {

// What video_tools_state found. An optional text holds the program's path and is empty if the
// program wasn't found.
struct ToolsStatus {
    std::optional<std::string> ffmpeg;
    bool ffmpeg_sidecar = false;  // it came with the program
    std::optional<std::string> yt_dlp, whisper, claude_cli, gemini_cli, codex_cli;
    bool model = false;
    // Filled in even if "model" is false, and then tells where the file was looked for.
    std::string model_path;
    // "api_key" only says that the marker of a saved key exists; the key itself isn't read. The
    // other two tell whether the Python tools for image and text vectors are ready.
    bool api_key = false, embed = false, textvec = false;
};
// The pointer is never used; its type alone selects this overload. The quoted names are the ones
// that appear in the JSON.
constexpr auto json_record(ToolsStatus*) {
    using S = ToolsStatus;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "VideoToolsStatus", json_member<&S::ffmpeg>("ffmpeg", Required),
        json_member<&S::ffmpeg_sidecar>("ffmpeg_sidecar", Required),
        json_member<&S::yt_dlp>("yt_dlp", Required), json_member<&S::whisper>("whisper", Required),
        json_member<&S::claude_cli>("claude_cli", Required),
        json_member<&S::gemini_cli>("gemini_cli", Required),
        json_member<&S::codex_cli>("codex_cli", Required), json_member<&S::model>("model", Required),
        json_member<&S::model_path>("model_path", Required), json_member<&S::api_key>("api_key", Required),
        json_member<&S::embed>("embed", Required), json_member<&S::textvec>("textvec", Required));
}
// Checks again each time.
VideoAnswer<ToolsStatus> video_tools_state();

}  // namespace app
