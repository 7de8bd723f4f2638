/*
 * Lets an agent see the film: the page captures its viewport, and the reply holds the picture
 * followed by facts about it as JSON text. Sizes and counts are brought into range before the page
 * is asked. If no picture comes back, the call fails.
 */
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "composition/editor_scene.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;

EditorToolReply look(App& app, const JsonValue& args) {
    TRY(need_cut_film(app));
    const std::string_view mode = text_at(args, {"mode"}, "single"),
                           shading = text_at(args, {"shading"}, "render");
    // Several frames share one picture, so that mode starts from 1200 instead of 768. A wish of
    // 100 becomes 320, and 5000 becomes 2048.
    const int64_t size =
        std::clamp<int64_t>(whole_at(args, {"max_size"}, mode == "frames" ? 1200 : 768), 320, 2048);
    // Without a wish it is 4; 1 becomes 2, and 20 becomes 8.
    const int64_t count = std::clamp<int64_t>(whole_at(args, {"frame_count"}, 4), 2, 8);
    const JsonValue seen = TRY(editor_mcp_rpc(app, "look",
                                              JsonValue::Object{{"mode", mode},
                                                                {"shading", shading},
                                                                {"frame", json_at(args, {"frame"})},
                                                                {"frames", json_at(args, {"frames"})},
                                                                {"frame_count", count},
                                                                {"max_size", size}},
                                              std::chrono::seconds(30)));
    // Points into seen, which therefore has to live until the picture is copied below.
    const auto* picture = json_at<std::string>(seen, {"image_base64"});
    if (!picture) return fail("뷰포트 캡처 이미지 데이터가 비어 있어요");
    JsonValue::Object facts = {{"captured_mode", mode},
                               {"shading", shading},
                               {"captured_frames", json_at(seen, {"captured_frames"})},
                               {"image_width", json_at(seen, {"width"})},
                               {"image_height", json_at(seen, {"height"})},
                               {"stage_resolution", json_at(seen, {"stage_resolution"})}};
    // Present only if the page reported it, so agents aren't shown an empty member.
    if (const JsonValue* missing = seen.find("missing_files")) facts["missing_files"] = *missing;
    return EditorToolResult{
        .content = {ToolPicture{std::string(text_at(seen, {"mime_type"}, "image/jpeg")), *picture},
                    json_text(facts)},
        .summary = fill("look 뷰포트 캡처 ({}, {})", mode, shading)};
}

}  // namespace app
