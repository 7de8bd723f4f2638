// Commands of pages about the open film.
#include "stage_mcp/default_font.h"
#include "stage_mcp/film_fonts.h"
#include "stage_mcp/tool_table.h"
#include "stage_mcp/tools/import_batch.h"
#include "stage_mcp/tools/snapshot.h"
#include "stage_session/errors.h"
#include "stage_session/sample.h"

namespace app {

using namespace stage;

namespace {

// Accepts any JSON and leaves its check to the tool.
constexpr JsonForm<JsonValue> any_json_form =
    custom_form<JsonValue,
                [](JsonReader& in, uint32_t node, JsonValue& value) {
                    value = json_value(in.tree, node);
                    return true;
                },
                [](JsonWriter& out, const JsonValue& value) { write_json(out, value); }>;

struct StageDocumentArgs {
    std::string name;
    JsonValue args;
};
constexpr auto json_record(StageDocumentArgs*) {
    return json_members("StageDocumentArgs", json_member<&StageDocumentArgs::name>("name", Required),
                        json_member<&StageDocumentArgs::args>("args", Required, any_json_form));
}

Answer<JsonText> stage_document(Caller& caller, StageDocumentArgs args) {
    const std::shared_ptr<StageSession> session = caller.find<StageSession>();
    if (!session) return fail(Refusal(no_session_error()));
    auto reply = dispatch_stage_document_tool(caller.app, *session, args.name, std::move(args.args));
    if (!reply) return fail(Refusal(reply.error()));
    return JsonText{json_text(*reply)};
}

Answer<JsonText> stage_sample(Caller& caller, uint64_t revision, const std::string& target, double seconds) {
    const std::shared_ptr<StageSession> session = caller.find<StageSession>();
    if (!session) return fail(Refusal(no_session_error()));
    return JsonText{json_text(TRY(sample_target(*session->snapshot(), revision, target, seconds)))};
}

// Adds a font for the first text of a film that has none.
Answer<std::string> stage_default_font(Caller& caller) {
    const std::shared_ptr<StageSession> session = caller.find<StageSession>();
    if (!session) return fail(Refusal(no_session_error()));
    return TRY(install_default_font(session->projects()));
}

// Checks a text that is about to be set. Other problems with the film's fonts are reported elsewhere.
Answer<std::string> stage_missing_letters(Caller& caller, const std::string& text) {
    const std::shared_ptr<StageSession> session = caller.find<StageSession>();
    if (!session) return fail(Refusal(no_session_error()));
    std::vector<DocFont> own = session->snapshot()->document().fonts;
    // The first text will add this font.
    if (own.empty()) {
        const std::string path = TRY(install_default_font(session->projects()));
        own = {{std::string(default_font_family), path}};
    }
    const auto fonts = film_fonts(own, session->projects());
    return fonts ? missing_letters(**fonts, text) : std::string();
}

Answer<JsonText> stage_import_batch(Caller& caller, Upload upload) {
    if (upload.too_large) return fail(Refusal(batch_too_large_error()));
    auto body = raw_body(std::move(upload), "본문은 바이트 배열이어야 합니다.",
                         "본문은 바이트(ArrayBuffer · Uint8Array)여야 합니다.");
    if (!body) return fail(Refusal(shape_error(body.error())));
    const std::shared_ptr<StageSession> session = caller.find<StageSession>();
    if (!session) return fail(Refusal(no_session_error()));
    auto reply = import_batch(caller.app, *session, *body);
    if (!reply) return fail(Refusal(reply.error()));
    return JsonText{json_text(*reply)};
}

constexpr CommandRow rows[] = {
    row<stage_document>("stage_document"),
    row<stage_sample, "revision", "target", "seconds">("stage_sample", Thread::Main),
    row<stage_default_font>("stage_default_font"),
    row<stage_missing_letters, "text">("stage_missing_letters"),
    row<stage_import_batch>("stage_import_batch", Thread::Worker, pages,
                            4 + max_manifest_bytes + max_batch_bytes),
    row<stage_editor_snapshot, "rect">("stage_editor_snapshot"),
};

}  // namespace

const std::span<const CommandRow> stage_document_commands = rows;

}  // namespace app
