// Tests messages from agents, and what the film's server refuses to read.
#include "editor_mcp/json_rpc.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "agents/run_registry.h"
#include "base/json/member.h"
#include "base/message.h"
#include "command/ask.h"
#include "command/page_requests.h"
#include "editor_mcp/commands.h"
#include "editor_mcp/design_rpc.h"
#include "editor_mcp/server.h"
#include "editor_mcp/state.h"
#include "files/test_folder.h"
#include "stage_mcp/catalogue.h"
#include "stage_session/session.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
using testing::Not;

class Agents : public InFolder {
  protected:
    Agents() {
        app.state.manage(*StageSession::create(folder / "stage-projects"));
        app.state.manage(std::make_shared<AgentRunRegistry>());
    }

    // Squeezes three outcomes into one text: the parser's error as it stands, the answer as JSON,
    // or "" if the message gets no answer.
    std::string send(std::string_view message, const McpEndpoint& endpoint = {}) {
        const auto request = parse_mcp_request_body(message);
        if (!request) return request.error();
        const auto answer = editor_mcp_handle_request(app, *request, endpoint);
        return answer ? json_text(*answer) : "";
    }
    // Joins the pieces without escaping, so `args` has to be JSON already and `tool` must be free
    // of quotes.
    std::string call(std::string_view tool, std::string_view args = "{}", const McpEndpoint& endpoint = {}) {
        return send(R"({"id":1,"method":"tools/call","params":{"name":")" + std::string(tool) +
                        R"(","arguments":)" + std::string(args) + "}}",
                    endpoint);
    }
    // Answers a request as the page would.
    void reply(const JsonValue& request, std::string_view data) {
        const std::string args =
            fill(R"({"reqId":"{}","ok":true,"data":{}})", text_at(request, {"req_id"}), data);
        // The command has to succeed even for a reply that comes too late or twice;
        // ThePageAnswersWhatOnlyItCanDo relies on this when it replies two times.
        EXPECT_EQ(ask_command(app, page_reply_commands, "editor_mcp_rpc_reply", args), "null");
    }

    App app;
};

TEST_F(Agents, MessagesGetTheirAnswers) {
    const McpEndpoint stage = {.stage_mode = true};
    // An empty `answer` means that nothing at all may come back; any other has to occur somewhere
    // in the reply. A row without an endpoint goes to the timeline editor. The same call can thus
    // stand in several rows, as get_editor_status does: refused in stage mode, and answered
    // elsewhere with a text checked for two different words.
    const struct {
        std::string_view message, answer;
        McpEndpoint endpoint = {};
    } cases[] = {
        {R"({"id":1,"method":"notifications/initialized"})", ""},
        {R"({"method":"ping"})", R"({"id":null,"jsonrpc":"2.0","result":{}})"},
        {R"({"id":7})", R"("Method not found: ")"},
        {R"({"id":7,"method":"x"})",
         R"({"error":{"code":-32601,"message":"Method not found: x"},"id":7,"jsonrpc":"2.0"})"},
        {R"({"method":"x"})", ""},
        {R"(5)", ""},
        {R"({"id":1,"method":"initialize","params":{"protocolVersion":"1999"}})",
         R"("protocolVersion":"1999")"},
        {R"({"id":1,"method":"initialize"})", R"("protocolVersion":"2025-03-26")"},
        {R"({"id":1,"method":"resources/read"})", R"("Unknown resource URI: ")"},
        {R"({"id":1,"method":"resources/list"})", "mivex://editor/runtime-contract"},
        {R"({"id":1,"method":"resources/list"})", R"("resources":[])", stage},
        {R"({"id":1,"method":"resources/read"})", R"("Unknown resource")", stage},
        {R"({"id":1,"method":"tools/call","params":{"name":"get_editor_status"}})", "Unknown stage tool",
         stage},
        {R"({"id":1,"method":"tools/call","params":{"name":"get_editor_status"}})", "scenes"},
        {R"({"id":1,"method":"tools/call","params":{"name":"get_editor_status"}})", "manage_project"},
        {R"({"id":1,"method":"tools/call","params":{"name":"run_command"}})", R"("isError":true)"},
        {"{", "line 1 column 1"},
        {R"({"method":"tools/call","params":{"name":"stage_get","arguments":{"x":[{"a":1,"\u0061":2}]}}})",
         "중복 칸입니다. a을 한 번만 적으세요. at line 1"},
        {R"({"id":1,"id":2,"method":"ping"})", R"("id":2)"},
    };
    for (const auto& [message, answer, endpoint] : cases) {
        SCOPED_TRACE(message);
        if (answer.empty()) {
            EXPECT_EQ(send(message, endpoint), "");
        } else {
            EXPECT_THAT(send(message, endpoint), HasSubstr(answer));
        }
    }
    // Pins the limit of nesting: 127 arrays inside each other are read, 128 are refused.
    EXPECT_TRUE(parse_mcp_request_body(std::string(127, '[') + std::string(127, ']')));
    EXPECT_FALSE(parse_mcp_request_body(std::string(128, '[') + std::string(128, ']')));
}

TEST_F(Agents, AConversationMayDoWhatItsPersonAllowed) {
    const auto runs = app.state.find<AgentRunRegistry>();
    // Registers the same run again with other rights and looks up its endpoint by path. set_info
    // gets the serial from that very insert, so the new info belongs to the new entry.
    const auto endpoint = [&](std::string info) {
        runs->set_info("run", runs->insert("run", ChatSurface::Stage), *parse_json(info));
        return *find_mcp_endpoint(app, "/mcp/stage/run");
    };
    const McpEndpoint reader = endpoint(R"({"run":"run","read_only":true})");
    EXPECT_THAT(call("stage_new", R"({"base_revision":0})", reader),
                HasSubstr("읽기 전용 대화에서는 편집할 수 없습니다."));
    // Reading stays allowed in the same conversation that was just refused an edit.
    EXPECT_THAT(call("stage_summary", "{}", reader), Not(HasSubstr("isError")));
    EXPECT_THAT(call("stage_ui", "{}", reader), HasSubstr("편집 권한이 있는 앱 대화에서만"));
    // Without a session the answer is the same as for a reader: stage_ui needs a conversation that
    // was granted editing, not merely one that isn't limited.
    EXPECT_THAT(call("stage_ui"), HasSubstr("편집 권한이 있는 앱 대화에서만"));

    const McpEndpoint live = endpoint(R"({"run":"run","live_cursor":true})");
    EXPECT_THAT(call("stage_batch", "{}", live), HasSubstr("라이브 모드에서는 stage_cursor로"));
    // The quotes belong to the searched text, so only the exact string "stage_batch" counts, and a
    // description may still mention the tool.
    EXPECT_THAT(send(R"({"id":1,"method":"tools/list"})", live), Not(HasSubstr(R"("stage_batch")")));

    // A stopped run loses its path at once. An empty run name and an unknown path find no endpoint
    // either.
    runs->stop("run");
    EXPECT_FALSE(find_mcp_endpoint(app, "/mcp/stage/run"));
    EXPECT_FALSE(find_mcp_endpoint(app, "/mcp/stage/"));
    EXPECT_FALSE(find_mcp_endpoint(app, "/mcp/other"));
}

TEST_F(Agents, DesignToolsAreCheckedBeforeTheirPageIsAsked) {
    std::vector<JsonValue> asked;
    // Keeps the params of each request before answering it. The length of `asked` then shows which
    // calls got as far as the page.
    app.events.listen("editor-mcp://rpc", [&](const std::string& json) {
        const JsonValue request = *parse_json(json);
        asked.push_back(*request.find("params"));
        reply(request, R"({"revision":7})");
    });
    const auto runs = app.state.find<AgentRunRegistry>();
    const uint64_t serial = runs->insert("run", ChatSurface::Design);
    runs->set_info("run", serial, *parse_json(R"({"run":"run","read_only":true})"));
    // The run was registered for the design canvas, so the stage's path doesn't find it even
    // though the name matches.
    EXPECT_FALSE(find_mcp_endpoint(app, "/mcp/stage/run"));
    const McpEndpoint reader = *find_mcp_endpoint(app, "/mcp/design/run");
    const McpEndpoint anyone = *find_mcp_endpoint(app, "/mcp/design");
    const auto ask = [&](const std::string& message, const McpEndpoint& endpoint) {
        const auto answer = design_mcp_handle_request(app, *parse_json(message), endpoint.session);
        return answer ? json_text(*answer) : "";
    };
    const auto call = [&](const std::string& name, const std::string& args, const McpEndpoint& endpoint) {
        return ask(
            R"({"id":1,"method":"tools/call","params":{"name":")" + name + R"(","arguments":)" + args + "}}",
            endpoint);
    };
    // The design server differs from the editor's in two ways here. It doesn't answer a message
    // without an id, though it does answer an explicit null, and it sends an empty protocolVersion
    // back where the editor would put its default.
    EXPECT_EQ(ask(R"({"method":"initialize"})", anyone), "");
    EXPECT_THAT(ask(R"({"id":null,"method":"initialize","params":{"protocolVersion":""}})", anyone),
                HasSubstr(R"("protocolVersion":"")"));
    EXPECT_THAT(ask(R"({"id":1,"method":"resources/read"})", anyone), HasSubstr("알 수 없는 디자인 메서드"));
    EXPECT_EQ(parse_json(ask(R"({"id":1,"method":"tools/list"})", anyone))
                  ->find("result")
                  ->find("tools")
                  ->get<JsonValue::Array>()
                  ->size(),
              14u);

    // Exactly at the limit: 6 characters before the x's, 131072 - 8 of them, and 2 after make
    // 131072, which is 128 KiB. The refused row below swaps the opening brace for 7 characters and
    // so is 6 bytes too long.
    const std::string full = R"({"x":")" + std::string((128 << 10) - 8, 'x') + R"("})";
    // Each row must fail with its own text. The endpoints are held by reference, so `reader` and
    // `anyone` have to stay alive while the rows are used.
    const struct {
        std::string name, args;
        const McpEndpoint& endpoint;
        const char* refusal;
    } refused[] = {
        {"design_save", "[]", anyone, "알 수 없는 디자인 도구입니다."},
        {"design_read", "[]", anyone, "디자인 입력은 객체이며 128 KiB 이하여야 합니다."},
        {"design_read", R"({"y":1,)" + full.substr(1), anyone,
         "디자인 입력은 객체이며 128 KiB 이하여야 합니다."},
        {"design_batch", R"({"commands":[{}]})", anyone, "최신 base_revision이 필요합니다."},
        {"design_undo", R"({"base_revision":3.5})", anyone, "최신 base_revision이 필요합니다."},
        {"design_undo", R"({"base_revision":0})", reader, "읽기 전용 대화에서는 편집할 수 없습니다."},
        {"design_to_editor", R"({"nodeIds":["a"],"dryRun":false})", reader,
         "읽기 전용 대화에서는 편집할 수 없습니다."},
    };
    for (const auto& [name, args, endpoint, refusal] : refused) {
        EXPECT_THAT(call(name, args, endpoint), AllOf(HasSubstr(refusal), HasSubstr(R"("isError":true)")));
    }
    // None of the refused calls may have reached the page; the checks come before it is asked.
    EXPECT_TRUE(asked.empty());
    EXPECT_THAT(call("design_read", full, anyone), HasSubstr(R"({\"revision\":7})"));
    call("design_undo", R"({"base_revision":0})", anyone);
    // The reader may make this call because dryRun is left out. With dryRun set to false, the same
    // tool was refused above as an edit.
    call("design_to_editor", R"({"nodeIds":["a"]})", reader);
    ASSERT_EQ(asked.size(), 3u);
    // The page learns who asks: null for the path without a run, and the run's info for the
    // reader.
    EXPECT_EQ(*asked[0].find("source"), JsonValue());
    EXPECT_EQ(*asked[2].find("source")->find("run"), JsonValue("run"));

    // The endpoint was fetched before the stop and still holds its session, so the tool itself has
    // to notice that the run has ended.
    runs->stop("run");
    EXPECT_THAT(call("design_summary", "{}", reader), HasSubstr("종료된 디자인 세션입니다."));
    const auto& calls = editor_mcp_state(app)->recent_calls;
    // The 7 refusals, the 3 calls that reached the page and the one after the stop make 11.
    // Messages such as initialize and tools/list aren't logged. The newest call comes first, so
    // calls[1] is the design_to_editor that succeeded.
    EXPECT_EQ(calls.size(), std::size(refused) + 4);
    EXPECT_EQ(calls[0].summary, "종료된 디자인 세션입니다.");
    EXPECT_TRUE(calls[1].ok);
}

TEST_F(Agents, ThePageAnswersWhatOnlyItCanDo) {
    app.events.listen("editor-mcp://rpc", [this](const std::string& json) {
        const JsonValue request = *parse_json(json);
        const bool is_empty = text_at(request, {"action"}) == "stage_timeline";
        // Replies twice to show that a second answer to the same request does no harm.
        for (int twice = 0; twice < 2; ++twice) {
            reply(request, is_empty ? "null" : R"({"jpeg":"/9j/AAAA","area":"viewer"})");
        }
    });
    // The picture is taken out of the page's data and becomes an image item; what is left, here
    // the area, follows as text.
    EXPECT_THAT(
        call("stage_screenshot"),
        HasSubstr(
            R"({"data":"/9j/AAAA","mimeType":"image/jpeg","type":"image"},{"text":"{\"area\":\"viewer\"}")"));
    // The page's null turns into an empty object, so the agent still gets a text that it can
    // parse.
    EXPECT_THAT(call("stage_timeline"), HasSubstr(R"("text":"{}")"));
    // 9 characters before the x's, 1100 of them and 2 after make arguments of 1111 characters,
    // which the tool refuses.
    const std::string long_text = R"({"area":")" + std::string(1100, 'x') + "\"}";
    EXPECT_THAT(call("stage_screenshot", long_text), HasSubstr("화면 요청 형식을 확인하세요."));
    // The fresh session isn't at revision 1, so the tool stops before anything is drawn.
    EXPECT_THAT(call("stage_cursor", R"({"base_revision":1})"),
                HasSubstr("작업 시작 전에 문서가 바뀌었습니다."));
}

// Agents ask for the list once, perhaps long before a cut film is open.
TEST_F(Agents, AllToolsAreListedFromTheBeginning) {
    const auto listed = [&](const McpEndpoint& endpoint = {}) {
        const JsonValue reply = *parse_json(send(R"({"id":1,"method":"tools/list"})", endpoint));
        return *reply.find("result")->find("tools")->get<JsonValue::Array>();
    };
    // Sends the state that the page would report. The command has to accept it even with odd
    // values, such as a fraction for the frame or a number as the view mode.
    const auto tell = [&](std::string payload) {
        EXPECT_EQ(
            ask_command(app, editor_mcp_commands, "editor_mcp_sync_state", R"({"payload":)" + payload + "}"),
            "null");
    };
    const size_t stage_tools = stage_tool_catalog().size();
    // Taken before any state arrives, to compare it with the list after a composition is known.
    const JsonValue::Array tools = listed();
    tell(R"({"composition":null,"current_frame":12.5,"view_mode":5})");
    tell(R"({"composition":{},"current_frame":-3,"view_mode":""})");
    // The second report replaces the first, and a negative frame is kept as it is.
    EXPECT_EQ(editor_mcp_state(app)->view.current_frame, -3);

    ASSERT_GT(tools.size(), stage_tools);
    EXPECT_EQ(listed(), tools);
    // Stage mode lists the stage's tools alone, while the editor's list has those and more, as the
    // check above asks for.
    EXPECT_EQ(listed({.stage_mode = true}).size(), stage_tools);
    const auto schema = [&](std::string_view name) {
        const auto named = [&](const JsonValue& tool) { return text_at(tool, {"name"}) == name; };
        const auto tool = std::ranges::find_if(tools, named);
        return tool == tools.end() ? JsonValue() : json_at(*tool, {"inputSchema"});
    };
    EXPECT_EQ(json_text(json_at(schema("manage_screens"), {"required"})), R"(["action"])");
    EXPECT_EQ(json_text(schema("get_editor_status")), R"({"properties":{},"type":"object"})");
    // No string in the finished list may begin with @, neither a name nor a value.
    EXPECT_THAT(json_text(tools), Not(HasSubstr("\"@")));
    EXPECT_THAT(send(R"({"id":1,"method":"initialize"})"), HasSubstr("`edit_timeline`"));
    EXPECT_THAT(send(R"({"id":1,"method":"resources/list"})"), HasSubstr("mivex://editor/scene"));
    EXPECT_THAT(send(R"({"id":1,"method":"resources/read","params":{"uri":"mivex://editor/scene"}})"),
                HasSubstr(R"("text":"{}")"));
    app.events.listen("editor-mcp://rpc", [&](const std::string& json) { reply(*parse_json(json), "{}"); });
    // The tool's JSON is itself a text inside the answer, hence the escaped quotes. The frame is
    // the -3 from the last report, as the page's reply here is just an empty object.
    EXPECT_THAT(call("get_scene_info"), HasSubstr(R"(\"current_frame\": -3)"));
    EXPECT_EQ(editor_mcp_state(app)->recent_calls.front().summary, "씬 구조 조회 (화면 0개 · 노드 0개)");
}

TEST_F(Agents, APageThatDoesNotAnswerIsGivenUp) {
    // Nobody listens and the time allowed is zero, so the request has to give up at once with an
    // error instead of blocking.
    EXPECT_THAT(editor_mcp_rpc(app, "stage_ui", {}, std::chrono::seconds(0)).error(),
                HasSubstr("응답 시간이 초과"));
}

TEST_F(Agents, ABatchHasAnEnd) {
    const JsonValue list = *parse_json(R"({"id":1,"method":"tools/list"})"),
                    edit = *parse_json(R"({"id":2,"method":"tools/call","params":{"name":"stage_summary"}})"),
                    ping = *parse_json(R"({"method":"notifications/x"})");
    EXPECT_EQ(answer_mcp_batch(app, {}, {ping}), "");
    // The notification between the two calls leaves no gap: their answers follow each other with a
    // single comma.
    EXPECT_THAT(answer_mcp_batch(app, {}, {edit, ping, edit}), HasSubstr(R"(}},{"id":2,)"));

    // 3000 lists are far more than a batch may return, so the limit is passed well before the edit
    // at the end.
    JsonValue::Array batch(3000, list);
    batch.insert(batch.end(), {ping, edit});
    const std::string answers = answer_mcp_batch(app, {}, batch);
    // The limit may be overrun by the last answers that still fit the rule, for which the test
    // allows 2 MiB.
    EXPECT_LT(answers.size(), max_batch_answers + (2 << 20));
    EXPECT_THAT(answers.substr(answers.size() - 250), HasSubstr(R"(this message wasn't carried out)"));
    // Both logged calls come from the small batch above. The edit at the end of the large one was
    // answered but not run, so it left no entry.
    EXPECT_EQ(editor_mcp_state(app)->recent_calls.size(), 2);
}

TEST_F(Agents, TheLogKeepsTheLastCalls) {
    std::vector<std::string> heard;
    app.events.listen("editor-mcp://call-log", [&](const std::string& json) { heard.push_back(json); });
    // Makes one call more than the log keeps. The first, with the unknown tool "x", is the one
    // that has to drop out.
    for (size_t i = 0; i <= max_recent_calls; ++i) call(i ? "stage_summary" : "x");
    const auto& calls = editor_mcp_state(app)->recent_calls;
    EXPECT_EQ(calls.size(), max_recent_calls);
    // Ids run on without gaps and the newest is in front. If the log kept 3, the calls 2 to 4
    // would remain, and 4 - 2 is 3 - 1.
    EXPECT_EQ(calls.front().id - calls.back().id, max_recent_calls - 1);
    // Listeners hear of each call, even the one that the log has dropped since, and a failed call
    // is announced with "ok":false.
    EXPECT_EQ(heard.size(), max_recent_calls + 1);
    EXPECT_THAT(heard[0],
                HasSubstr(R"("tool":"x","summary":"지원하지 않는 에디터 MCP 도구입니다: x","ok":false)"));
}

TEST(McpHead, OnlyOwnPagesAndLocalAgentsAreRead) {
    // Headers are written as name=value with | between them, and an empty refusal means that the
    // request is accepted. Several rows stand on either side of a limit: port 65536 is one above
    // the highest, and a content-length of 33554432, or 32 MiB, is still accepted while one byte
    // more isn't.
    const struct {
        std::string_view method, headers;
        std::string_view refusal = {};
    } cases[] = {
        {"GET", "host=LOCALHOST:47821"},
        {"GET", "host=127.0.0.1"},
        {"GET", "host=127.0.0.1:+80"},
        {"GET", "", "403 Forbidden"},
        {"GET", "host=127.0.0.1:65536", "403 Forbidden"},
        {"GET", "host=127.0.0.1:", "403 Forbidden"},
        {"GET", "host=[::1]:80", "403 Forbidden"},
        {"GET", "host=example.com", "403 Forbidden"},
        {"GET", "host=localhost|origin=app://localhost"},
        {"GET", "host=localhost|origin=app://localhost/", "403 Forbidden"},
        {"GET", "host=localhost|origin=null", "403 Forbidden"},
        {"POST", "host=localhost", "415 Unsupported Media Type"},
        {"POST", "host=localhost|content-type=Application/JSON ; charset=utf-8"},
        {"POST", "host=localhost|content-type=text/plain", "415 Unsupported Media Type"},
        {"GET", "host=localhost|content-length=33554433", "413 Payload Too Large"},
        {"GET", "host=localhost|content-length=33554432"},
    };
    for (const auto& [method, headers, refusal] : cases) {
        SCOPED_TRACE(headers);
        HttpHead head = {.method = std::string(method), .target = "/mcp", .headers = {}};
        for (std::string_view rest = headers; !rest.empty();) {
            const std::string_view line = rest.substr(0, rest.find('|'));
            // The last header has no | after it, so the step is cut to what is left; remove_prefix
            // with more than the view holds is undefined.
            rest.remove_prefix(std::min(rest.size(), line.size() + 1));
            // Splits at the first equals sign only, so that a value can contain one itself, as
            // charset=utf-8 does.
            const size_t equals = line.find('=');
            head.headers.emplace_back(line.substr(0, equals), line.substr(equals + 1));
        }
        EXPECT_EQ(refuse_mcp_request(head).value_or(""), refusal);
    }
}

}  // namespace
}  // namespace app
