/*
 * Turns the text of a request into JSON, finds the handler for its method and builds the JSON-RPC
 * answer. Parsing and handling are separate steps: the caller parses a body first and then passes
 * each message on by itself, with the endpoint it came from. The endpoint decides which
 * instructions, tools and resources an agent gets. Tool calls are sorted further, between the
 * stage's tools and those of the timeline editor, and their outcome is timed and logged before it
 * is turned into an answer.
 */
#include "editor_mcp/json_rpc.h"

#include <algorithm>

#include "base/json/fault.h"
#include "base/json/member.h"
#include "base/message.h"
#include "editor_mcp/call.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/instructions.h"
#include "editor_mcp/state.h"
#include "foundry/guides.h"
#include "stage_mcp/catalogue.h"
#include "stage_mcp/tool_table.h"

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

constexpr std::string_view server_name = "mivex-editor", server_version = "1.0.0";
// Used only if the client names no version. Otherwise its own text is sent back unchecked: "1999"
// is answered with "1999".
constexpr std::string_view default_protocol = "2025-03-26";

// ---- Bodies

bool calls_stage_tool(const JsonValue& message) {
    return text_at(message, {"method"}) == "tools/call" &&
           text_at(message, {"params", "name"}).starts_with("stage_");
}

Result<void, std::string> check_json_duplicate_keys(const JsonTree& tree) {
    for (uint32_t object = 0; object < tree.nodes.size(); ++object) {
        if (tree[object].kind != JsonKind::Object) continue;
        std::vector<std::pair<std::string, uint32_t>> names;
        for (uint32_t name = object + 1; name < tree[object].next; name = tree[name + 1].next) {
            names.emplace_back(tree.string(name), name);
        }
        // Equal names end up side by side, and the node index settles ties. The second of such a
        // pair is therefore the later one in the text, and the error points there.
        std::ranges::sort(names);
        const auto same = std::ranges::adjacent_find(names, {}, &std::pair<std::string, uint32_t>::first);
        if (same == names.end()) continue;
        const size_t end = tree[(same + 1)->second].end;
        return fail(message_at(fill("중복 칸입니다. {}을 한 번만 적으세요.", same->first),
                               json_place(tree.text, end)));
    }
    return {};
}

// ---- Methods

struct McpCall {
    // Refers to the endpoint and the params instead of owning them, so a call must not outlive the
    // request that it is made from.
    App& app;
    const McpEndpoint& endpoint;
    JsonValue id;
    const JsonValue& params;  // null if there are none

    // The flag counts only together with stage mode; a session with live_cursor on another
    // endpoint isn't live.
    bool is_live() const { return endpoint.stage_mode && flag_at(endpoint.session, {"live_cursor"}); }
    JsonValue result(JsonValue value) const { return jsonrpc_success_response(id, std::move(value)); }
};

std::string instructions(const McpCall& call) {
    if (call.is_live()) return std::string(live_instructions);
    if (call.endpoint.stage_mode) return std::string(stage_instructions);
    std::string text(editor_instructions);
    text += module_formats_guide();
    text += code_js_contract();
    return text;
}

JsonValue initialize(const McpCall& call) {
    const std::string_view wanted = text_at(call.params, {"protocolVersion"});
    const Object unchanging = {{"listChanged", false}};
    return call.result(Object{
        {"capabilities", Object{{"resources", unchanging}, {"tools", unchanging}}},
        {"instructions", instructions(call)},
        {"protocolVersion", wanted.empty() ? default_protocol : wanted},
        {"serverInfo", Object{{"name", server_name}, {"version", server_version}}},
    });
}

// Agents ask for the list only once, so it has the tools for cut films even before one is open.
JsonValue list_tools(const McpCall& call) {
    // A live conversation gets a shorter list, without stage_batch for example, in line with what
    // call_any_tool refuses.
    return call.result(Object{{"tools", call.endpoint.stage_mode ? stage_tool_catalog(call.is_live())
                                                                 : editor_mcp_tool_catalog()}});
}

// What agents can read from the timeline editor. They ask for the list once, perhaps before a project is
// open.
struct McpResource {
    // `type` is sent as the MIME type. `read` runs anew for each request, so agents get the
    // present state and not the one from when they asked for the list.
    std::string_view uri, name, about, type;
    std::string (*read)(App& app);
};
constexpr McpResource resources[] = {
    {"mivex://editor/scene", "Active Editor Scene Graph JSON",
     "현재 에디터에 열려 있는 전체 마스터 컴포지션(screens, tracks, keyframes, params) JSON",
     "application/json",
     [](App& app) {
         // With no scene open, the text is the JSON word null and not an error.
         const auto open = open_scene(app);
         return json_text(open ? *open->composition : JsonValue(), {.pretty = true});
     }},
    {"mivex://editor/modules", "Motion & 3D Module Registry",
     "사용 가능한 기본 및 커스텀 HTML UI · GSAP · Three.js 3D · 전환 모듈 전체 목록", "application/json",
     [](App& app) { return json_text(editor_modules_snapshot(app), {.pretty = true}); }},
    {"mivex://editor/runtime-contract", "Custom Module JS Runtime Contract",
     "save_custom_module 로 모듈을 쓰는 규약: 새 템플릿 형식(format='html' — HTML 칸 · CSS 칸 · JS 칸, 카드 "
     "· 표 · "
     "목록에 먼저 쓰세요)과 code_js 형식(Three.js + GSAP 결정론적 모듈 코드)",
     "text/markdown", [](App&) { return editor_module_contract_text(false); }},
};

JsonValue list_resources(const McpCall& call) {
    Array list;
    for (const McpResource& each : resources) {
        // Stage mode answers with an empty list, since an agent may ask for resources without
        // knowing that there are none.
        if (call.endpoint.stage_mode) break;
        list.push_back(Object{
            {"uri", each.uri}, {"name", each.name}, {"description", each.about}, {"mimeType", each.type}});
    }
    return call.result(Object{{"resources", std::move(list)}});
}

JsonValue read_resource(const McpCall& call) {
    const std::string_view uri = text_at(call.params, {"uri"});
    // A request without a uri searches for the empty text, which matches no row and ends in the
    // error below.
    const auto* found = std::ranges::find(resources, uri, &McpResource::uri);
    if (!call.endpoint.stage_mode && found != std::end(resources)) {
        Object content = {{"uri", uri}, {"mimeType", found->type}, {"text", found->read(call.app)}};
        return call.result(Object{{"contents", Array{std::move(content)}}});
    }
    const std::string message =
        call.endpoint.stage_mode ? std::string("Unknown resource") : fill("Unknown resource URI: {}", uri);
    return jsonrpc_error_response(call.id, jsonrpc_invalid_params, message);
}

// The order of the checks matters. First come the names that need another answer while no cut film
// is open, then the timeline editor's tools, and last the stage's own, with the limits of live
// mode. An error returned here is a text that call_tool wraps for the agent.
EditorToolAnswer<EditorToolResult> call_any_tool(const McpCall& call, std::string_view name, JsonValue args) {
    // The log gets the name that the agent used, not `tool`. A get_editor_status answered by
    // stage_summary is thus logged as get_editor_status.
    const auto stage_tool = [&](std::string_view tool,
                                JsonValue given) -> EditorToolAnswer<EditorToolResult> {
        return EditorToolResult{
            .content = TRY(call_stage_tool(call.app, tool, std::move(given), call.endpoint.session)),
            .summary = std::string(name)};
    };
    // While no cut film is open, agents learn about the film made of layers, and how to open a cut one.
    const bool is_cutting = has_timeline_project(call.app);
    // The note about the missing cut film goes in front of the summary, so that the agent reads it
    // first.
    if (!is_cutting && name == "get_editor_status") {
        EditorToolResult summary = TRY(stage_tool("stage_summary", Object()));
        summary.content.emplace(summary.content.begin(), std::string(no_cut_film));
        return summary;
    }
    if (!is_cutting && (name == "get_scene_info" || name == "run_command")) {
        return fail(
            fill("이전 편집기 도구입니다. stage_summary로 현재 문서를 확인하고 stage_guide와 "
                 "stage_batch를 사용하세요.\n{}",
                 no_cut_film));
    }
    // Reached even without a cut film, so that manage_project, for one, stays callable. Names that
    // nobody knows also end here and are refused by the editor.
    if (!name.starts_with("stage_")) {
        return editor_mcp_call_tool(call.app, name, std::move(args), call.endpoint.session,
                                    call.endpoint.client);
    }
    // Leaving these tools out of the list isn't enough, as an agent can still call them by name.
    if (call.is_live() && is_stage_edit_tool(name)) {
        return fail(std::string(
            "라이브 모드에서는 stage_cursor로 그려 주세요. 지원하지 않는 편집은 사용자에게 알려 주세요."));
    }
    // enter_typed_in_film has to come before the tool, while the present film is still in place.
    // leave_film waits for success, so a failed open or new doesn't leave the film.
    const bool opens = name == "stage_open" || name == "stage_new";
    if (opens) enter_typed_in_film(call.app);
    auto answer = stage_tool(name, std::move(args));
    if (opens && answer) leave_film(call.app);
    return answer;
}

Object content_of(const ToolItem& item) {
    if (const auto* text = std::get_if<std::string>(&item)) return {{"type", "text"}, {"text", *text}};
    // std::get throws for anything but a picture, so a further kind of ToolItem needs a branch of
    // its own before this line.
    const auto& picture = std::get<ToolPicture>(item);
    return {{"type", "image"}, {"mimeType", picture.type}, {"data", picture.base64}};
}

// Fails in two ways. A name that stage mode doesn't have is a JSON-RPC error and isn't logged. A
// tool that ran and failed gives a normal result with isError set, so its text reaches the agent
// as content.
JsonValue call_tool(const McpCall& call) {
    const std::string name(text_at(call.params, {"name"}));
    if (call.endpoint.stage_mode && !name.starts_with("stage_")) {
        return jsonrpc_error_response(call.id, jsonrpc_invalid_params, "Unknown stage tool");
    }
    // Only missing arguments become an empty object. Given ones are passed on as they are,
    // whatever their type, and the tool has to check them.
    const JsonValue* given = call.params.find("arguments");
    // A steady clock can't run backwards. With the system clock, a change of time during the call
    // could give a negative duration, which the cast to uint64_t would turn into a huge number.
    const auto start = std::chrono::steady_clock::now();
    const auto outcome = call_any_tool(call, name, given ? *given : JsonValue(Object()));
    const auto time = std::chrono::steady_clock::now() - start;
    record_editor_mcp_call(call.app, name, outcome ? outcome->summary : outcome.error(), outcome.has_value(),
                           uint64_t(std::chrono::duration_cast<std::chrono::milliseconds>(time).count()));
    if (!outcome) {
        return call.result(Object{{"content", Array{content_of(outcome.error())}}, {"isError", true}});
    }
    Array content;
    for (const ToolItem& item : outcome->content) content.push_back(content_of(item));
    return call.result(Object{{"content", std::move(content)}});
}

constexpr std::pair<std::string_view, JsonValue (*)(const McpCall&)> methods[] = {
    {"ping", [](const McpCall& call) { return call.result(Object()); }},
    {"initialize", initialize},
    {"tools/list", list_tools},
    {"tools/call", call_tool},
    {"resources/list", list_resources},
    {"resources/read", read_resource},
};

}  // namespace

// Keeps the tree of nodes beside the finished value, because a repeated key is gone from the
// value: {"id":1,"id":2} has just id 2. One stage call in a batch is enough to have the whole body
// checked, its other messages included.
Result<JsonValue, std::string> parse_mcp_request_body(std::string_view body) {
    const auto tree = scan_json(body);
    if (!tree) return fail(message_at(tree.error().message, json_place(body, tree.error().end)));
    JsonValue value = json_value(*tree);
    const Array* batch = value.get<Array>();
    if (batch ? std::ranges::any_of(*batch, calls_stage_tool) : calls_stage_tool(value)) {
        TRY(check_json_duplicate_keys(*tree));
    }
    return value;
}

JsonValue jsonrpc_success_response(JsonValue id, JsonValue result) {
    return Object{{"id", std::move(id)}, {"jsonrpc", "2.0"}, {"result", std::move(result)}};
}

JsonValue jsonrpc_error_response(JsonValue id, int code, std::string_view message) {
    return Object{
        {"id", std::move(id)}, {"jsonrpc", "2.0"}, {"error", Object{{"code", code}, {"message", message}}}};
}

// Notifications are dropped first, even if they carry an id. A known method runs and answers
// without an id too, with "id":null. Only an unknown method depends on the id: with one it gets an
// error, without one or with null it gets no answer.
std::optional<JsonValue> editor_mcp_handle_request(App& app, const JsonValue& request,
                                                   const McpEndpoint& endpoint) {
    const std::string_view method = text_at(request, {"method"});
    if (method.starts_with("notifications/")) return {};
    const McpCall call = {app, endpoint, json_at(request, {"id"}), json_at(request, {"params"})};
    for (const auto& [name, run] : methods) {
        if (name == method) return run(call);
    }
    if (call.id == JsonValue()) return {};
    return jsonrpc_error_response(call.id, jsonrpc_unknown_method, fill("Method not found: {}", method));
}

}  // namespace app
