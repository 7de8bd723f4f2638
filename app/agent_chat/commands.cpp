#include "agent_chat/commands.h"

#include <thread>

#include "agent_chat/attachments.h"
#include "agent_chat/lines/lines.h"
#include "agent_chat/run.h"
#include "agent_chat/tool_lists.h"
#include "base/json/member.h"
#include "base/text/unicode.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/json_rpc.h"
#include "platform/platform.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

constexpr auto json_record(ChatRow*) {
    return json_members("ChatRow", json_member<&ChatRow::id>("id", Required),
                        json_member<&ChatRow::title>("title", Required),
                        json_member<&ChatRow::updated_at>("updated_at", Required),
                        json_member<&ChatRow::surface>("surface", Required));
}

namespace {

struct ChatListArgs {
    std::optional<ChatSurface> surface;
};
constexpr auto json_record(ChatListArgs*) {
    return json_members("ChatListArgs",
                        json_member<&ChatListArgs::surface>("surface", Always, or_null<chat_surface_form>));
}

struct ChatToolArgs {
    std::string name;
    JsonValue args;
    std::optional<bool> read_only;
};
constexpr auto json_record(ChatToolArgs*) {
    return json_members("ChatToolArgs", json_member<&ChatToolArgs::name>("name", Required),
                        json_member<&ChatToolArgs::args>("args", Required),
                        json_member<&ChatToolArgs::read_only>("readOnly", Always, or_null<json_form<bool>>));
}

struct ChatToolReply {
    std::string text;
    std::vector<std::string> images;  // as data addresses
};
constexpr auto json_record(ChatToolReply*) {
    return json_members("ChatToolReply", json_member<&ChatToolReply::text>("text", Required),
                        json_member<&ChatToolReply::images>("images", Required));
}

Answer<void> agent_chat_send(Caller& caller, SendRequest request) {
    if (is_all_white_space(request.prompt) && request.images.empty()) {
        return fail(Refusal("보낼 내용이 비어 있어요"));
    }
    if (!are_attachments(request.images, TRY(agent_workspace_dir()))) {
        return fail(Refusal("첨부 이미지 경로가 이상해요"));
    }
    AgentChatRun run = {caller.app, std::move(request)};
    if (run.request.chat_id) run.store = TRY(open_event_store(*run.request.chat_id));

    // so that everything done for this request can be undone as a whole
    clear_ai_snapshot_record(caller.app);
    const auto runs = caller.find<AgentRunRegistry>();
    const std::string id = run.request.run_id;
    const uint64_t serial = run.serial = runs->insert(id, run.request.surface);
    try {
        std::thread(run_agent_chat, std::move(run)).detach();
    } catch (const std::system_error& error) {
        runs->remove(id, serial);
        return fail(Refusal(error.code().message()));
    }
    return {};
}

Answer<void> agent_chat_stop(Caller& caller, const std::string& run) {
    caller.find<AgentRunRegistry>()->stop(run);
    return {};
}

Answer<std::vector<ChatRow>> agent_chat_list(Caller&, const ChatListArgs& args) {
    return TRY(list_agent_chats(args.surface));
}

Answer<void> agent_chat_save(Caller&, const std::string& id, const std::string& title,
                             const JsonValue& body) {
    TRY(save_agent_chat(id, title, body));
    return {};
}

Answer<JsonText> agent_chat_load(Caller& caller, const std::string& id) {
    // Asked before the events are read: if a run ends in between, its last event has been stored.
    const std::vector<std::string> running = caller.find<AgentRunRegistry>()->ids();
    return JsonText{TRY(load_agent_chat(id, running))};
}

Answer<void> agent_chat_delete(Caller&, const std::string& id) {
    TRY(delete_agent_chat(id));
    return {};
}

Answer<ChatToolReply> agent_chat_tool(Caller& caller, ChatToolArgs args) {
    if (args.read_only.value_or(false) && !may_page_read(args.name)) {
        return fail(Refusal("읽기만 모드라 에디터를 바꾸지 않았어요"));
    }
    const JsonValue request =
        Object{{"jsonrpc", "2.0"},
               {"id", 1},
               {"method", "tools/call"},
               {"params", Object{{"name", args.name}, {"arguments", std::move(args.args)}}}};
    const JsonValue answer = editor_mcp_handle_request(caller.app, request, {}).value_or(JsonValue());
    ToolContent content = tool_result_content(json_at(answer, {"result", "content"}));
    if (flag_at(answer, {"result", "isError"})) return fail(Refusal(content.text));
    ChatToolReply reply = {std::move(content.text), {}};
    for (JsonValue& image : content.images) reply.images.push_back(std::move(*image.get<std::string>()));
    return reply;
}

Answer<std::string> agent_chat_attach(Caller&, const std::string& data_url) {
    return TRY(keep_attachment(data_url));
}

// Shows the conversation in a window of its own.
Answer<bool> agent_window(Caller& caller, const std::string& action) {
    const std::string label = "agent-chat";
    if (caller.window != "main") return fail(Refusal("주 창에서만 대화 창을 제어할 수 있습니다."));
    const auto platform = caller.find<Platform>();
    const bool exists = platform->window_state(label).has_value();
    const auto bring = [&](const std::string& window) {
        for (const auto action : {WindowAction::Show, WindowAction::Focus}) {
            platform->act_on_window(window, action);
        }
    };
    if (action == "exists") return exists;
    if (action == "open") {
        if (!exists) {
            platform->open_window({.label = label,
                                   .title = "Mivex · 에이전트",
                                   .page = "/window/agent",
                                   .width = 490,
                                   .height = 780,
                                   .min_width = 360,
                                   .min_height = 450});
        }
        return bring(label), true;
    }
    if (action == "close") {
        if (exists) platform->close_window(label);
        return bring("main"), true;
    }
    return fail(Refusal("대화 창 요청을 확인하세요."));
}

constexpr CommandRow rows[] = {
    row<agent_chat_send, "req">("agent_chat_send"),
    row<agent_chat_stop, "runId">("agent_chat_stop"),
    row<agent_chat_list>("agent_chat_list"),
    row<agent_chat_save, "id", "title", "body">("agent_chat_save"),
    row<agent_chat_load, "id">("agent_chat_load"),
    row<agent_chat_delete, "id">("agent_chat_delete"),
    row<agent_chat_tool>("agent_chat_tool"),
    row<agent_chat_attach, "dataUrl">("agent_chat_attach"),
    row<agent_window, "action">("agent_window", Thread::Main),
};

}  // namespace

const std::span<const CommandRow> agent_chat_commands = rows;

}  // namespace app
