#include "agent_chat/commands.h"

#include <thread>

#include "agent_chat/attachments.h"
#include "agent_chat/lines.h"
#include "agent_chat/run.h"
#include "agent_chat/tool_lists.h"
#include "base/json/member.h"
#include "base/unicode.h"
#include "editor_mcp/json_rpc.h"
#include "platform/platform.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

struct ChatSendArgs {
    SendRequest req;
};
constexpr JsonMember chat_send_members[] = {json_member<&ChatSendArgs::req>("req", Required)};
constexpr JsonRecord chat_send_record = {"ChatSendArgs", chat_send_members};
constexpr const JsonRecord& json_record(ChatSendArgs*) { return chat_send_record; }

struct ChatStopArgs {
    std::string run;
};
constexpr JsonMember chat_stop_members[] = {json_member<&ChatStopArgs::run>("runId", Required)};
constexpr JsonRecord chat_stop_record = {"ChatStopArgs", chat_stop_members};
constexpr const JsonRecord& json_record(ChatStopArgs*) { return chat_stop_record; }

struct ChatListArgs {
    std::optional<ChatSurface> surface;
};
constexpr JsonMember chat_list_members[] = {
    json_member<&ChatListArgs::surface>("surface", Always, or_null<chat_surface_form>)};
constexpr JsonRecord chat_list_record = {"ChatListArgs", chat_list_members};
constexpr const JsonRecord& json_record(ChatListArgs*) { return chat_list_record; }

constexpr JsonMember chat_row_members[] = {json_member<&ChatRow::id>("id", Required),
                                           json_member<&ChatRow::title>("title", Required),
                                           json_member<&ChatRow::updated_at>("updated_at", Required),
                                           json_member<&ChatRow::surface>("surface", Required)};
constexpr JsonRecord chat_row_record = {"ChatRow", chat_row_members};
constexpr const JsonRecord& json_record(ChatRow*) { return chat_row_record; }

struct ChatSaveArgs {
    std::string id, title;
    JsonValue body;
};
constexpr JsonMember chat_save_members[] = {json_member<&ChatSaveArgs::id>("id", Required),
                                            json_member<&ChatSaveArgs::title>("title", Required),
                                            json_member<&ChatSaveArgs::body>("body", Required)};
constexpr JsonRecord chat_save_record = {"ChatSaveArgs", chat_save_members};
constexpr const JsonRecord& json_record(ChatSaveArgs*) { return chat_save_record; }

struct ChatArgs {
    std::string id;
};
constexpr JsonMember chat_members[] = {json_member<&ChatArgs::id>("id", Required)};
constexpr JsonRecord chat_record = {"ChatArgs", chat_members};
constexpr const JsonRecord& json_record(ChatArgs*) { return chat_record; }

struct ChatToolArgs {
    std::string name;
    JsonValue args;
    std::optional<bool> read_only;
};
constexpr JsonMember chat_tool_members[] = {
    json_member<&ChatToolArgs::name>("name", Required), json_member<&ChatToolArgs::args>("args", Required),
    json_member<&ChatToolArgs::read_only>("readOnly", Always, or_null<json_form<bool>>)};
constexpr JsonRecord chat_tool_record = {"ChatToolArgs", chat_tool_members};
constexpr const JsonRecord& json_record(ChatToolArgs*) { return chat_tool_record; }

struct ChatToolReply {
    std::string text;
    std::vector<std::string> images;  // as data addresses
};
constexpr JsonMember chat_tool_reply_members[] = {json_member<&ChatToolReply::text>("text", Required),
                                                  json_member<&ChatToolReply::images>("images", Required)};
constexpr JsonRecord chat_tool_reply_record = {"ChatToolReply", chat_tool_reply_members};
constexpr const JsonRecord& json_record(ChatToolReply*) { return chat_tool_reply_record; }

struct ChatAttachArgs {
    std::string data_url;
};
constexpr JsonMember chat_attach_members[] = {json_member<&ChatAttachArgs::data_url>("dataUrl", Required)};
constexpr JsonRecord chat_attach_record = {"ChatAttachArgs", chat_attach_members};
constexpr const JsonRecord& json_record(ChatAttachArgs*) { return chat_attach_record; }

struct ChatWindowArgs {
    std::string action;
};
constexpr JsonMember chat_window_members[] = {json_member<&ChatWindowArgs::action>("action", Required)};
constexpr JsonRecord chat_window_record = {"ChatWindowArgs", chat_window_members};
constexpr const JsonRecord& json_record(ChatWindowArgs*) { return chat_window_record; }

namespace {

Answer<void> agent_chat_send(Caller& caller, ChatSendArgs args) {
    SendRequest& request = args.req;
    if (is_all_white_space(request.prompt) && request.images.empty()) {
        return fail(Refusal("보낼 내용이 비어 있어요"));
    }
    if (!are_attachments(request.images, TRY(agent_workspace_dir()))) {
        return fail(Refusal("첨부 이미지 경로가 이상해요"));
    }
    AgentChatRun run = {caller.app, std::move(request)};
    if (run.request.chat_id) run.store = TRY(open_event_store(*run.request.chat_id));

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

Answer<void> agent_chat_stop(Caller& caller, const ChatStopArgs& args) {
    caller.find<AgentRunRegistry>()->stop(args.run);
    return {};
}

Answer<std::vector<ChatRow>> agent_chat_list(Caller&, const ChatListArgs& args) {
    return TRY(list_agent_chats(args.surface));
}

Answer<void> agent_chat_save(Caller&, const ChatSaveArgs& args) {
    TRY(save_agent_chat(args.id, args.title, args.body));
    return {};
}

Answer<JsonText> agent_chat_load(Caller& caller, const ChatArgs& args) {
    // Asked before the events are read: a run that ends in between has left its last one there.
    const std::vector<std::string> running = caller.find<AgentRunRegistry>()->ids();
    return JsonText{TRY(load_agent_chat(args.id, running))};
}

Answer<void> agent_chat_delete(Caller&, const ChatArgs& args) {
    TRY(delete_agent_chat(args.id));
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

Answer<std::string> agent_chat_attach(Caller&, const ChatAttachArgs& args) {
    return TRY(keep_attachment(args.data_url));
}

// The conversation in a window of its own.
Answer<bool> agent_window(Caller& caller, const ChatWindowArgs& args) {
    const std::string label = "agent-chat";
    if (caller.window != "main") return fail(Refusal("주 창에서만 대화 창을 제어할 수 있습니다."));
    const auto platform = caller.find<Platform>();
    const bool exists = platform->window_state(label).has_value();
    const auto bring = [&](const std::string& window) {
        for (const auto action : {WindowAction::Show, WindowAction::Focus}) {
            platform->act_on_window(window, action);
        }
    };
    if (args.action == "exists") return exists;
    if (args.action == "open") {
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
    if (args.action == "close") {
        if (exists) platform->close_window(label);
        return bring("main"), true;
    }
    return fail(Refusal("대화 창 요청을 확인하세요."));
}

constexpr CommandRow rows[] = {
    row<agent_chat_send>("agent_chat_send"),         row<agent_chat_stop>("agent_chat_stop"),
    row<agent_chat_list>("agent_chat_list"),         row<agent_chat_save>("agent_chat_save"),
    row<agent_chat_load>("agent_chat_load"),         row<agent_chat_delete>("agent_chat_delete"),
    row<agent_chat_tool>("agent_chat_tool"),         row<agent_chat_attach>("agent_chat_attach"),
    row<agent_window>("agent_window", Thread::Main),
};

}  // namespace

const std::span<const CommandRow> agent_chat_commands = rows;

}  // namespace app
