/*
 * Gives agents a view of the film and the editor, and lets them operate the editor. A frame is
 * drawn from the film after its files have been checked. The other tools send their arguments to
 * the editor page, together with the current revision and an expiry time, and wait for its answer.
 * The handlers return pictures and texts as items, and their errors as text.
 */
#include <cmath>

#include "base/json/member.h"
#include "base/text/base64.h"
#include "command/page_requests.h"
#include "files/asset_probe.h"
#include "files/project_files.h"
#include "stage_bridge/bridge.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/check.h"
#include "stage_session/errors.h"
#include "stage_session/film_files.h"
#include "stage_session/reply.h"

namespace app {

using namespace stage;

namespace {

struct FrameWish {
    double time = 0;
    bool final_quality = true;
};

ToolResult<FrameWish> read_wish(const ToolCall& call) {
    const JsonValue* quality = call.arg("quality");
    // Without a quality, the frame is drawn in final quality.
    const bool is_preview = quality && *quality == JsonValue("preview");
    if (quality && !is_preview && *quality != JsonValue("final")) {
        return fail(shape_error("quality는 preview 또는 final이어야 합니다."));
    }
    const JsonValue* given = call.arg("time");
    const std::optional<double> time = given ? given->number() : std::nullopt;
    // Counts the arguments instead of checking their names: with a time and a quality there may be
    // two, without a quality only one. Anything beyond that is an unknown argument, which the
    // table doesn't check for this tool.
    const bool has_more = call.args.size() > (quality ? 2u : 1u);
    // Written as a negated range so that NaN is refused too.
    if (!time || !(*time >= 0 && *time <= 86400) || has_more) {
        return fail(shape_error("time에 프로젝트 시각을 0~86400초로 적으세요."));
    }
    return FrameWish{*time, !is_preview};
}

// Ensures that ffmpeg only gets files that contain what their names say.
ToolResult<void> check_contents(const std::filesystem::path& projects, const Project& project) {
    // Goes through the files of the whole film, not just those visible in the wanted frame, and
    // stops at the first one that fails.
    for (const auto& [path, kind] : film_files(project)) {
        const auto file = resolve_project_asset_path(projects, path, kind);
        if (!file) return fail(about_file(path, file.error()));
        if (const auto checked = verify_asset_content(*file, kind); !checked)
            return fail(about_file(path, checked.error()));
    }
    return {};
}

ToolResult<std::string> draw(ToolCall& call) {
    const FrameWish wish = TRY(read_wish(call));
    const SnapshotPtr snapshot = call.session.snapshot();
    const Project& project = snapshot->document();
    // Must come before the frame is requested, since drawing reads these files.
    TRY(check_contents(snapshot->projects, project));
    // Converts seconds to the nearest frame: 2 seconds at 30000/1001 frames per second are 59.94,
    // so frame 60. Multiplying by the time first keeps the division in floating point.
    const FrameAt at = {int64_t(std::round(wish.time * project.fps.num() / project.fps.den())),
                        snapshot->revision};
    std::string png = TRY(stage_request_frame(call.app, at, wish.final_quality, 1));
    // Drawing takes a while, and the film may change meanwhile. The picture is then dropped and
    // the agent gets both revisions, instead of a picture that no longer matches the film.
    const uint64_t current = call.session.snapshot()->revision;
    if (current == snapshot->revision) return png;
    return fail(stage_edit_error_json(edit_error::StaleRevision{snapshot->revision, current}));
}

// Returns the arguments, or nothing if they are too long for the page.
std::optional<JsonValue> page_options(const ToolCall& call, size_t max_bytes) {
    JsonValue options = call.args;
    return json_text(options).size() <= max_bytes ? std::optional(std::move(options)) : std::nullopt;
}

// Returns the time after which the page must ignore the request, because the agent has been answered already.
JsonValue expiry(uint64_t milliseconds) {
    return unix_time_ms() + milliseconds;
}

// The page follows the film a moment later. With this revision it waits until it has what the agent knows.
JsonValue present(const ToolCall& call) {
    return call.session.snapshot()->revision;
}

PageReply ask_screen(ToolCall& call) {
    auto options = page_options(call, 1024);
    if (!options) return fail(std::string("화면 요청 형식을 확인하세요."));
    // The request expires after 10 seconds, but the wait lasts 15. A request that the page takes
    // up at the last moment thus still has 5 seconds to be answered. Keep the expiry shorter than
    // the wait, or the page could act on a request whose caller has already been told that it
    // failed.
    return editor_mcp_rpc(
        call.app, call.row.name,
        JsonValue::Object{
            {"options", *std::move(options)}, {"expires", expiry(10000)}, {"revision", present(call)}},
        std::chrono::seconds(15));
}

// A run may continue from an older revision, since it changes the film itself. All others must know the
// current one.
ToolResult<void> check_plan(const ToolCall& call) {
    const auto base = whole_number(call.arg("base_revision"));
    if (!base) return fail(shape_error("base_revision이 필요합니다."));
    const uint64_t current = call.session.snapshot()->revision;
    const bool in_run = !text_at(call.context, {"run"}).empty();
    // If the current revision is 7, a base of 7 passes, a base of 5 passes only within a run, and
    // a base of 9 is refused in either case.
    if (*base != current && !(in_run && *base < current)) {
        return fail(tool_error("revision_conflict", "작업 시작 전에 문서가 바뀌었습니다.",
                               "stage_summary로 다시 확인하세요."));
    }
    // Measures the arguments as JSON text, in bytes.
    if (json_text(call.args).size() > 131072) {
        return fail(shape_error("커서 입력은 128 KiB 이하로 나누세요."));
    }
    return {};
}

ToolOutcome stage_screenshot(ToolCall& call) {
    JsonValue reply = TRY(ask_screen(call));
    // Copies the picture out of the reply, because the member is erased below.
    const std::string jpeg(text_at(reply, {"jpeg"}));
    // The limit of 8 MiB applies to the base64 text, not to the decoded picture. A reply without a
    // picture fails the test of the first characters.
    if (jpeg.size() >= 8 << 20 || !jpeg.starts_with("/9j/")) {
        return fail(std::string("편집기 JPEG를 확인하지 못했습니다."));
    }
    // The rest of the reply is sent as text next to the picture, which shouldn't contain the
    // picture a second time.
    reply.get<JsonValue::Object>()->erase("jpeg");
    return std::vector<ToolItem>{ToolPicture{"image/jpeg", jpeg}, json_text(reply)};
}

ToolOutcome stage_timeline(ToolCall& call) {
    return std::vector<ToolItem>{json_text(TRY(ask_screen(call)))};
}

ToolOutcome stage_ui(ToolCall& call) {
    // The permission is read from the context of the call, not from its arguments: there must be a
    // run, and it must not be marked as read-only.
    if (text_at(call.context, {"run"}).empty() || flag_at(call.context, {"read_only"})) {
        return fail(std::string("편집 권한이 있는 앱 대화에서만 버튼을 조작할 수 있습니다."));
    }
    auto options = page_options(call, 2048);
    if (!options) return fail(std::string("버튼 요청 형식을 확인해 주세요."));
    return std::vector<ToolItem>{
        json_text(TRY(editor_mcp_rpc(call.app, "stage_ui",
                                     JsonValue::Object{{"options", *std::move(options)},
                                                       {"source", call.context},
                                                       {"expires", expiry(24000)},
                                                       {"revision", present(call)}},
                                     std::chrono::seconds(30))))};
}

// Accompanies both kinds of cursor failure, the one where no usable reply came and the one that
// the page reported itself.
constexpr std::string_view cursor_hint = "편집기와 stage_summary에서 적용 여부를 확인하세요.";

// The page received the plan but didn't carry it out. `failed` has the reason and the step.
ToolError plan_failure(const JsonValue& failed) {
    // Everything the page told is kept in the details. The error's own code is always
    // cursor_failed, so the page's code is passed on as the cause. If the page sent something
    // other than an object, the details start out empty.
    const auto* told = failed.get<JsonValue::Object>();
    JsonValue::Object details = told ? *told : JsonValue::Object{};
    details["cause"] = text_at(failed, {"code"});
    return tool_error("cursor_failed", text_at(failed, {"message"}), cursor_hint, std::move(details));
}

ToolOutcome stage_cursor(ToolCall& call) {
    // A plan that fails this check never reaches the page.
    if (const auto checked = check_plan(call); !checked) return fail(stage_error_reply_text(checked.error()));
    auto reply = editor_mcp_rpc(call.app, "stage_cursor",
                                JsonValue::Object{{"plan", call.args},
                                                  {"source", call.context},
                                                  {"expires", expiry(24000)},
                                                  {"revision", present(call)}},
                                std::chrono::seconds(30));
    // The request itself failed here. Below, the page did answer but reported that the plan wasn't
    // carried out.
    if (!reply) {
        return fail(stage_error_reply_text(tool_error("cursor_failed", reply.error(), cursor_hint)));
    }
    if (const JsonValue* failed = reply->find("failed")) {
        return fail(stage_error_reply_text(plan_failure(*failed)));
    }
    return std::vector<ToolItem>{stage_edit_reply_text(call.app, call.session, json_text(*reply), false)};
}

ToolOutcome stage_frame(ToolCall& call) {
    auto png = draw(call);
    // draw returns a structured error, but tools that show items report theirs as text, so it is
    // converted here.
    if (!png) return fail(stage_error_reply_text(png.error()));
    return std::vector<ToolItem>{ToolPicture{"image/png", base64_text(*png)}};
}

// These tools fill in show instead of run, because they return items such as pictures. The general
// check of argument names is off, as stage_frame counts its own arguments and the others pass
// theirs on to the page.
constexpr ToolRow rows[] = {
    {.name = "stage_frame", .roads = agent_only, .checks_keys = false, .show = stage_frame},
    // Answered by the page, which has its own rules for refusing buttons.
    {.name = "stage_screenshot", .roads = agent_only, .checks_keys = false, .show = stage_screenshot},
    {.name = "stage_timeline", .roads = agent_only, .checks_keys = false, .show = stage_timeline},
    {.name = "stage_ui", .roads = agent_only, .checks_keys = false, .show = stage_ui, .reads = true},
    {.name = "stage_cursor", .roads = agent_only, .checks_keys = false, .show = stage_cursor},
};

}  // namespace

const std::span<const ToolRow> stage_view_tools = rows;

}  // namespace app
