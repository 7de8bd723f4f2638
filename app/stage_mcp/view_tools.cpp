/*
 * Draws one frame of the film for a tool call and returns it as a base64 PNG. The arguments are
 * read first, then a single snapshot of the session supplies the document, the project folder and
 * the revision for the steps that follow. The project's media, fonts and soundtrack are checked
 * before the frame is requested, and the finished picture is dropped if the session has moved to
 * another revision meanwhile.
 */
#include "stage_mcp/view_tools.h"

#include <cmath>

#include "base/base64.h"
#include "files/asset_probe.h"
#include "files/project_files.h"
#include "stage_bridge/bridge.h"
#include "stage_session/errors.h"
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
    const bool is_preview = quality && *quality == JsonValue("preview");
    if (quality && !is_preview && *quality != JsonValue("final")) {
        return fail(shape_error("quality는 preview 또는 final이어야 합니다."));
    }
    const JsonValue* given = call.arg("time");
    const std::optional<double> time = given ? given->number() : std::nullopt;
    const bool has_more = call.args.size() > (quality ? 2u : 1u);
    // The range is tested by negation so that NaN is refused too. As time must be present, the
    // count alone exposes unknown arguments: with quality given, a third one is too many.
    if (!time || !(*time >= 0 && *time <= 86400) || has_more) {
        return fail(shape_error("time에 프로젝트 시각을 0~86400초로 적으세요."));
    }
    return FrameWish{*time, !is_preview};
}

// ffmpeg gets nothing that isn't what its name says.
ToolResult<void> check_contents(const std::filesystem::path& projects, const Project& project) {
    auto check = [&](const std::string& path, AssetKind kind) -> ToolResult<void> {
        TRY(verify_asset_content(TRY(resolve_project_asset_path(projects, path, kind)), kind));
        return {};
    };
    for (const DocMedia& media : project.media) TRY(check(media.path, asset_kind(media.kind)));
    for (const DocFont& font : project.fonts) TRY(check(font.path, AssetKind::Font));
    if (project.soundtrack) TRY(check(*project.soundtrack, AssetKind::Audio));
    return {};
}

ToolResult<std::string> draw(ToolCall& call) {
    const FrameWish wish = TRY(read_wish(call));
    const SnapshotPtr snapshot = call.session.snapshot();
    const Project& project = snapshot->document();
    TRY(check_contents(snapshot->projects, project));
    // The nearest frame wins: at 30 fps, 1.49 s gives 44.7 and therefore frame 45.
    const FrameAt at = {int64_t(std::round(wish.time * project.fps.num() / project.fps.den())),
                        snapshot->revision};
    std::string png = TRY(stage_request_frame(call.app, at, wish.final_quality, 1));
    const uint64_t current = call.session.snapshot()->revision;
    // An edit can land while the frame is being drawn. Comparing revisions afterwards keeps the
    // caller from taking an outdated picture for the present film.
    if (current == snapshot->revision) return png;
    return fail(stage_edit_error_json(edit_error::StaleRevision{snapshot->revision, current}));
}

}  // namespace

ToolOutcome stage_frame(ToolCall& call) {
    auto png = draw(call);
    if (!png) return fail(stage_error_reply_text(png.error()));
    return std::vector<ToolItem>{ToolPicture{"image/png", base64_text(*png)}};
}

}  // namespace app
