/*
 * Answers the design page's commands for sending fonts and pictures to the film. The commands read
 * their arguments through the JSON forms declared here, take the raw body of an upload where there
 * is one, and hand over to the function that does the work. Those that touch the film open its
 * session first. TRY ends a command at the first failure and passes the error on.
 */
#include "design/handoff/commands.h"

#include "design/handoff/film.h"
#include "design/handoff/handoff.h"
#include "design/store/row.h"
#include "design/store/upload.h"
#include "stage_session/batch.h"

namespace app {

using namespace stage;

constexpr auto& text_or_null = or_null<json_form<std::string>>;
// The pointer is never used; its type picks the right overload.
constexpr auto json_record(FontSourceArg*) {
    return json_members("FontSourceArg", json_member<&FontSourceArg::key>("key", Required),
                        json_member<&FontSourceArg::font_id>("fontId", Always, text_or_null),
                        json_member<&FontSourceArg::bundled>("bundled", Always, text_or_null),
                        json_member<&FontSourceArg::style>("style", Always, text_or_null));
}

namespace {

struct FontPlanArgs {
    uint64_t base_revision = 0;
    std::vector<FontSourceArg> fonts;
};
constexpr auto json_record(FontPlanArgs*) {
    return json_members("FontPlanArgs", json_member<&FontPlanArgs::base_revision>("baseRevision", Required),
                        json_member<&FontPlanArgs::fonts>("fonts", Required));
}

struct PutFontArgs {
    uint64_t base_revision = 0;
    std::optional<std::string> font_id, bundled;
};
constexpr auto json_record(PutFontArgs*) {
    return json_members("PutFontArgs", json_member<&PutFontArgs::base_revision>("baseRevision", Required),
                        json_member<&PutFontArgs::font_id>("fontId", Always, text_or_null),
                        json_member<&PutFontArgs::bundled>("bundled", Always, text_or_null));
}

constexpr JsonMember put_asset_members[] = {
    json_member<&PutStageAsset::base_revision>("baseRevision", Required),
    json_member<&PutStageAsset::name>("name", Required),
    json_member<&PutStageAsset::node_id>("nodeId", Always, text_or_null),
    json_member<&PutStageAsset::replace>("replace", Always),
    json_member<&PutStageAsset::media_id>("mediaId", Always, text_or_null),
};
constexpr JsonRecord put_asset_record = {"PutStageAsset", put_asset_members};
// Built in three steps, members, record and form, and handed to read_design_args explicitly.
constexpr JsonForm<PutStageAsset> put_asset_form = record_or_array_form<PutStageAsset>(put_asset_record);

// Returns a shared pointer, so the session lives at least as long as the command that uses it.
DesignResult<std::shared_ptr<StageSession>> open_session(const Caller& caller) {
    auto session = caller.find<StageSession>();
    if (!session) return fail(session_missing_error());
    return session;
}

Answer<JsonText> design_stage_font_plan(Caller& caller, const FontPlanArgs& args) {
    const auto session = TRY(open_session(caller));
    return JsonText{json_text(TRY(plan_stage_fonts(*session, args.base_revision, args.fonts)))};
}

Answer<JsonText> design_stage_send(Caller& caller, Upload upload) {
    // The body is read first, so one that is too large is reported even when there is no session.
    const std::string body = TRY(read_raw_body(std::move(upload), send_too_large_error()));
    const auto session = TRY(open_session(caller));
    return JsonText{json_text(TRY(send_to_stage(caller.app, *session, body)))};
}

Answer<JsonText> design_stage_put_asset(Caller& caller, Upload upload) {
    // The arguments come first, because reading the body moves the upload away.
    const PutStageAsset args = TRY(read_design_args(upload, put_asset_form));
    const std::string png = TRY(read_raw_body(std::move(upload), send_too_large_error()));
    const auto session = TRY(open_session(caller));
    return JsonText{json_text(TRY(put_stage_asset(caller.app, *session, args, png)))};
}

Answer<JsonText> design_stage_put_font(Caller& caller, const PutFontArgs& args) {
    const auto session = TRY(open_session(caller));
    // Both strings have the same type, so swapping them here would compile and mix up the sources.
    return JsonText{json_text(
        TRY(put_stage_font(caller.app, *session, args.base_revision, {args.font_id, args.bundled})))};
}

struct CutPictureArgs {
    std::string name;
};
constexpr auto json_record(CutPictureArgs*) {
    return json_members("CutPictureArgs", json_member<&CutPictureArgs::name>("name", Required));
}

// Needs no session: the picture goes to the app's data folder, not into the open film, and the
// answer is its path.
Answer<std::string> design_cut_picture(Caller&, Upload upload) {
    const std::string name = TRY(read_design_args<CutPictureArgs>(upload)).name;
    return TRY(keep_cut_picture(name, TRY(read_raw_body(std::move(upload), send_too_large_error()))));
}

// Leaves room for a manifest and a batch that are both at their limits.
constexpr uint64_t max_send_bytes = 4 + max_manifest_bytes + max_batch_bytes;
// Names are written out apart from the functions, so renaming a function doesn't rename its
// command. Commands with an upload also give a limit in bytes.
constexpr CommandRow rows[] = {
    design_row<design_stage_font_plan>("design_stage_font_plan"),
    design_row<design_stage_send>("design_stage_send", max_send_bytes),
    design_row<design_stage_put_asset>("design_stage_put_asset", max_batch_bytes),
    design_row<design_stage_put_font>("design_stage_put_font"),
    design_row<design_cut_picture>("design_cut_picture", max_batch_bytes),
};

}  // namespace

// Visible to other sources because commands.h declares it extern; a const is otherwise private to
// its source. `rows` is static, so the span stays valid.
const std::span<const CommandRow> design_handoff_commands = rows;

}  // namespace app
