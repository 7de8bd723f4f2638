// Fuzzes messages from agents and pages: bodies with one or more messages, and calls of the film's tools.
#include <filesystem>

#include "agents/run_registry.h"
#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "editor_mcp/design_rpc.h"
#include "editor_mcp/json_rpc.h"
#include "stage_mcp/tool_table.h"
#include "system/tools.h"

using namespace app;
using namespace stage;

namespace {

// Gives short calls something to change.
constexpr std::string_view first_film =
    R"({"base_revision":0,"commands":[)"
    R"({"op":"add_scene","id":"intro","name":"","at":0,"duration":4,"placement":"push","new_artboard_id":"main"},)"
    R"({"op":"add_layer","id":"box","artboard":"main","name":"","kind":{"type":"solid"},"range":{"start":0,"end":4}}]})";

// One Program serves the whole fuzzing process, so what an input leaves in the app is still there
// for the next one. Only the film is put back, by begin().
struct Program {
    std::filesystem::path folder;
    App app;
    std::shared_ptr<StageSession> session;

    // The order matters: the data folder is set before the session is created inside it, the
    // session and tables are in app.state before a tool may look for them, and begin() comes last
    // because it already runs tools.
    Program() {
        char name[] = "/tmp/fuzz-XXXXXX";
        folder = mkdtemp(name);
        set_app_data_dir(folder);
        session = *StageSession::create(folder / "stage-projects");
        app.state.manage(session);
        app.state.manage(std::make_shared<AgentRunRegistry>());
        app.state.manage(std::make_shared<ToolTable>(stage_document_tools()));
        // Plays the page's part. Each request is answered with the req_id that it carries, so that
        // a tool which asks the page gets a reply instead of waiting for one that nobody sends.
        app.events.listen("editor-mcp://rpc", [this](const std::string& json) {
            const std::string args =
                fill(R"({"reqId":"{}","ok":true,"data":{}})", text_at(parse_json(json).value(), {"req_id"}));
            (void)run(page_reply_commands[0], args);
        });
        begin();
    }
    ~Program() { std::filesystem::remove_all(folder); }

    uint64_t revision() const { return session->snapshot()->revision; }

    // Discards the present film and builds first_film in its place. The revision is read again
    // after Open, as the batch has to name the revision that holds by then, and the 0 written in
    // first_film is only a placeholder for it.
    void begin() {
        (void)stage_session_request(app, *session, revision(), session_request::Open{.discard = true});
        JsonValue film = parse_json(first_film).value();
        film.get<JsonValue::Object>()->insert_or_assign("base_revision", revision());
        (void)dispatch_stage_document_tool(app, *session, "stage_batch", film);
    }

    Answer<PagePayload> run(const CommandRow& row, std::string_view body) {
        Caller caller = {app, "main"};
        return row.run(row, caller, {.bytes = std::string(body), .args = std::string(body), .is_json = true});
    }
};

// Sets the film's revision, which can't be guessed, and keeps files outside the film safe.
bool prepare(JsonValue& args, std::string_view tool, uint64_t revision) {
    // Replaces a base_revision only where the input has one, so calls that lack it still reach the
    // tools in that state.
    if (auto* members = args.get<JsonValue::Object>(); members && members->get("base_revision")) {
        members->insert_or_assign("base_revision", revision);
    }
    return tool != "stage_import" && tool != "stage_save" && tool != "stage_open";
}

// Takes and returns null, so that lookups can be chained: if "params" is missing or isn't an
// object, the search for "arguments" in it gives null too.
JsonValue* member(JsonValue* value, std::string_view name) {
    auto* members = value ? value->get<JsonValue::Object>() : nullptr;
    return members ? members->get(name) : nullptr;
}

// Changes the message in place, since args points into it, and all three handlers below then see
// the new revision. It is set once: if the first handler edits the film, the later ones come with
// an outdated revision.
void answer_agent(Program& program, JsonValue& message) {
    JsonValue* params = member(&message, "params");
    JsonValue* args = member(params, "arguments");
    if (args && !prepare(*args, text_at(*params, {"name"}), program.revision())) return;
    for (const McpEndpoint& endpoint : {McpEndpoint{}, McpEndpoint{.stage_mode = true}}) {
        (void)editor_mcp_handle_request(program.app, message, endpoint);
    }
    (void)design_mcp_handle_request(program.app, message, {});
}

// Takes a copy of the message, because the caller still hands the original to answer_agent.
// Without "args" the raw body is passed on, so even text that isn't JSON reaches the commands.
void answer_page(Program& program, JsonValue message, std::string_view body) {
    JsonValue* args = member(&message, "args");
    if (args && !prepare(*args, text_at(message, {"name"}), program.revision())) return;
    const std::string text = args ? json_text(message) : std::string(body);
    for (const CommandRow& row : stage_document_commands) {
        // except this one, which needs a window
        if (row.name != "stage_editor_snapshot") (void)program.run(row, text);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static Program program;
    const std::string_view body(reinterpret_cast<const char*>(data), size);
    const uint64_t before = program.revision();
    auto request = parse_mcp_request_body(body);
    answer_page(program, request ? *request : JsonValue(), body);
    if (!request) return 0;
    if (auto* batch = request->get<JsonValue::Array>()) {
        for (JsonValue& message : *batch) answer_agent(program, message);
    } else {
        answer_agent(program, *request);
    }
    // Rebuilds the film only after an edit, so inputs start from the same small film without the
    // cost of a rebuild for those that changed nothing.
    if (program.revision() != before) program.begin();
    return 0;
}
