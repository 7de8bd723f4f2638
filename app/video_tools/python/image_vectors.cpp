/*
 * Sends a JSON request to a Python script and reads its JSON answer. Installing and embedding both
 * go through `run_script`, which lets one script run at a time; only an installation lets the
 * model be downloaded.
 */
#include "video_tools/python/image_vectors.h"

#include <mutex>

#include "base/message.h"
#include "system/embedded.h"
#include "video_store/jobs.h"
#include "video_tools/python/python_tools.h"

EMBEDDED_FILE(embed_script, "video_tools/python/embed.py")

namespace app {

using namespace stage;

namespace {

VideoAnswer<std::string> run_script(std::string request, ModelSource source, const ToolTexts& texts) {
    static std::mutex turn;  // the model needs a large part of the memory
    const std::lock_guard guard(turn);
    const auto python = TRY(tool_venv_python());
    // Written before each run, so the script fits this program even after an update.
    const auto script = TRY(write_tool_script("embed.py", embedded::embed_script()));
    return run_python_tool(python_tool_command(python, script, source), std::move(request), texts);
}

}  // namespace

bool image_embed_tool_ready() {
    return is_python_tool_ready(image_tool_marker);
}

VideoAnswer<JsonValue> run_image_embed(const JsonValue& request) {
    const std::string answer =
        TRY(run_script(json_text(request), ModelSource::Kept,
                       {"비슷한 이미지 도구를 실행하지 못했어요: {}", "이미지 임베딩 실패"}));
    auto vectors = parse_json(answer);
    if (!vectors) return fail(fill("임베딩 결과를 읽지 못했어요: {}", vectors.error().message));
    return *std::move(vectors);
}

// The marker comes last, so a failure in an earlier step returns before the tool is marked as
// ready. The lock lasts until the end and is taken before the one in `run_script`; code that needs
// both must keep this order to avoid a deadlock.
VideoAnswer<void> install_image_embed_tool(App& app) {
    const auto tell = [&](const char* label) { emit_video_label(app, "video-embed-progress", label); };
    const auto turn = take_install_turn();
    tell("파이썬 환경을 만드는 중");
    const ToolEnvironment environment = TRY(ensure_tool_venv());
    tell("torch · open_clip을 설치하는 중 (몇 분 걸려요)");
    TRY(pip_install_tool_packages(environment, {"torch", "open_clip_torch", "pillow"}, "torch 설치"));
    tell("패션 이미지 모델을 받는 중");
    // The script loads the model first, even without any pictures.
    TRY(run_script(R"({"items":[]})", ModelSource::Network, {"{}", "모델을 받지 못했어요"}));
    TRY(mark_python_tool_ready(image_tool_marker));
    tell("준비됐어요");
    return {};
}

}  // namespace app
