#include "editor_mcp/design_rpc.h"

#include <algorithm>

#include "agents/run_registry.h"
#include "base/json/member.h"
#include "command/page_requests.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/json_rpc.h"
#include "editor_mcp/state.h"
#include "stage_mcp/tools/arguments.h"

namespace app {

using namespace stage;

namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;
using namespace std::chrono_literals;

constexpr size_t max_arguments = 128 << 10;  // bytes of JSON
constexpr auto patience = 30s;
// ms; afterwards the agent isn't waiting any more, so the page doesn't begin
constexpr uint64_t expires_after = 24000;

constexpr std::string_view instructions =
    "현재 디자인 화면. design_summary와 design_help로 시작하세요. 최신 base_revision으로 편집하세요. 전송은 "
    "기본 미리 보기이며 명시적 요청에만 dryRun false를 사용하세요. 저장 도구는 제공하지 않습니다.\n"
    "design_summary: 파일, 프레임, 고른 것. design_list: 모든 노드의 이름, 부모, 자리. design_find: 이름이나 "
    "글로 찾기. design_read: 고른 노드의 모든 칸, 고른 것이 없으면 전체. design_get: 노드 하나의 모든 칸. "
    "design_help: 노드의 칸, design_batch의 명령, 예시. design_batch: 명령 여럿을 한 단계로. design_cursor: "
    "끌어서 도형 그리기. 디자인은 그림으로 볼 수 없습니다. 영상으로 보낸 것은 영상 도구 stage_frame이 보여 "
    "줍니다. design_to_editor는 레이어로 된 영상에만 보냅니다. 컷 편집에는 사용자가 디자인 화면의 "
    "'영상으로'에서 그림으로 보냅니다.";

// Some tools only show a preview until they are confirmed. A preview changes nothing.
bool only_reads(std::string_view tool, const JsonValue& args) {
    return std::ranges::find(design_tool_entries(), tool, &ToolEntry::name)->reads ||
           (tool == "design_to_editor" && json_at(args, {"dryRun"}) != JsonValue(false));
}

PageReply call_design_tool(App& app, const JsonValue& params, JsonValue session) {
    if (session.get<Object>()) {
        // The run may have ended since its address was looked up.
        const auto runs = app.state.find<AgentRunRegistry>();
        auto now =
            runs ? runs->session(std::string(text_at(session, {"run"})), ChatSurface::Design) : std::nullopt;
        if (!now) return fail(std::string("종료된 디자인 세션입니다."));
        session = *std::move(now);
    }
    const std::string_view name = text_at(params, {"name"});
    const JsonValue* given = params.find("arguments");
    JsonValue args = given ? *given : JsonValue(Object());
    const auto is_it = [&](const JsonValue& tool) { return text_at(tool, {"name"}) == name; };
    const auto tool = std::ranges::find_if(design_tool_catalog(), is_it);
    if (tool == design_tool_catalog().end()) return fail(std::string("알 수 없는 디자인 도구입니다."));
    if (!args.get<Object>() || json_text(args).size() > max_arguments) {
        return fail(std::string("디자인 입력은 객체이며 128 KiB 이하여야 합니다."));
    }
    if (flag_at(session, {"read_only"}) && !only_reads(name, args)) {
        return fail(std::string("읽기 전용 대화에서는 편집할 수 없습니다."));
    }
    read_written_revision(*args.get<Object>());
    const bool needs_base = json_at<Object>(*tool, {"inputSchema", "properties", "base_revision"});
    if (needs_base && !json_at<uint64_t>(args, {"base_revision"})) {
        return fail(std::string("최신 base_revision이 필요합니다."));
    }
    return editor_mcp_rpc(app, "design_tool",
                          Object{{"args", args},
                                 {"expires", unix_time_ms() + expires_after},
                                 {"name", name},
                                 {"source", std::move(session)}},
                          patience);
}

JsonValue call_tool(App& app, const JsonValue& params, const JsonValue& session) {
    const std::string_view name = text_at(params, {"name"});
    const auto start = std::chrono::steady_clock::now();
    const PageReply reply = call_design_tool(app, params, session);
    const auto time = std::chrono::steady_clock::now() - start;
    record_editor_mcp_call(app, name, reply ? name : reply.error(), reply.has_value(),
                           uint64_t(std::chrono::duration_cast<std::chrono::milliseconds>(time).count()));
    const std::string text = reply ? json_text(*reply) : reply.error();
    Object result = {{"content", Array{Object{{"type", "text"}, {"text", text}}}}};
    if (!reply) result["isError"] = true;
    return result;
}

JsonValue greeting(const JsonValue& params) {
    return Object{{"capabilities", Object{{"tools", Object()}}},
                  {"instructions", instructions},
                  {"protocolVersion", text_at(params, {"protocolVersion"}, "2025-03-26")},
                  {"serverInfo", Object{{"name", "mivex-design"}, {"version", "1.0.0"}}}};
}

}  // namespace

std::optional<JsonValue> design_mcp_handle_request(App& app, const JsonValue& request,
                                                   const JsonValue& session) {
    const JsonValue* id = request.find("id");
    if (!id) return {};
    const std::string_view method = text_at(request, {"method"});
    const JsonValue& params = json_at(request, {"params"});
    const auto result = [&](JsonValue value) { return jsonrpc_success_response(*id, std::move(value)); };
    if (method == "ping") return result(Object());
    if (method == "initialize") return result(greeting(params));
    if (method == "tools/list") return result(Object{{"tools", design_tool_catalog()}});
    if (method == "resources/list") return result(Object{{"resources", Array()}});
    if (method == "tools/call") return result(call_tool(app, params, session));
    return jsonrpc_error_response(*id, jsonrpc_unknown_method, "알 수 없는 디자인 메서드");
}

}  // namespace app
