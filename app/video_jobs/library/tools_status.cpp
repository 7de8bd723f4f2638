/*
 * Looks up the programs, the speech model and the key marker, and reports them in one ToolsStatus.
 * Nothing is kept between calls, so a newly installed program shows up the next time. A missing
 * tool is an empty or false field rather than an error; the call fails only if the model's path
 * can't be determined.
 */
#include "video_jobs/library/tools_status.h"

#include "agents/providers.h"
#include "editor_speech/model.h"
#include "system/markers.h"
#include "video_tools/python/image_vectors.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

static std::optional<std::string> text_of(const std::optional<fs::path>& path) {
    return path ? std::optional(path->string()) : std::nullopt;
}

VideoAnswer<ToolsStatus> video_tools_state() {
    const fs::path model = TRY(whisper_model_path());
    // Not read afterwards: a model path that can't be examined simply counts as missing.
    std::error_code error;
    return ToolsStatus{.ffmpeg = text_of(find_ffmpeg()),
                       .ffmpeg_sidecar = find_shipped_ffmpeg().has_value(),
                       .yt_dlp = text_of(find_tool_in_search_path({"yt-dlp"})),
                       .whisper = text_of(find_speech_recogniser()),
                       .claude_cli = text_of(find_agent_cli("claude")),
                       .gemini_cli = text_of(find_agent_cli("gemini")),
                       .codex_cli = text_of(find_agent_cli("codex")),
                       .model = fs::exists(model, error),
                       .model_path = model,
                       .api_key = has_marker("anthropic_api_key.saved"),
                       .embed = image_embed_tool_ready(),
                       .textvec = text_vector_tool_ready()};
}

}  // namespace app
