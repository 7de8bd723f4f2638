// One turn of a conversation, as its page sends it.
#pragma once

#include "agents/accounts/accounts.h"
#include "agents/run_registry.h"

namespace app {

// An agent's own ID for a conversation, and the settings with which that began.
struct AgentSession {
    std::string id = {}, provider = {}, account_id = {};
    ChatSurface surface = ChatSurface::App;
    std::string model = {};
    bool read_only = false;
    std::string effort = {};
    // resume_id compares whole sessions with this, so a new member takes part in that decision at
    // once. It has to be filled in there too, or a session with another value is never continued.
    bool operator==(const AgentSession&) const = default;
};

struct SendRequest {
    std::optional<std::string> chat_id = {};  // unset if the conversation isn't stored
    // On Stage and Design, run_id becomes the last part of the tool address, so open_tools refuses
    // one that isn't a plain ID.
    std::string run_id = {}, prompt = {};
    // Compared with each account's attempt in turn. If it fits none, the agent starts a new
    // conversation.
    std::optional<AgentSession> session = {};
    std::optional<RuntimeModelSelection> selection = {};  // unset to use the stored one
    std::vector<std::string> images = {};                 // files in the attachments folder
    // open_tools reports this as false whenever read_only is set.
    bool live_cursor = false;
    std::string history = {};  // earlier turns, for an agent that doesn't remember them
    // A session is compared on this too, so switching it between turns starts a new conversation
    // with the agent.
    bool read_only = false;
    std::string system = {};
    ChatSurface surface = ChatSurface::App;
    bool operator==(const SendRequest&) const = default;
};

// Both records below use this form, so a surface is spelled the same in a session and in a
// request.
inline constexpr stage::JsonForm<ChatSurface> chat_surface_form =
    stage::choice_form<ChatSurface>(chat_surface_names);

constexpr auto json_record(AgentSession*) {
    return stage::json_members(
               "AgentSession", stage::json_member<&AgentSession::id>("id", stage::Required),
               stage::json_member<&AgentSession::provider>("provider", stage::Required),
               stage::json_member<&AgentSession::account_id>("account_id", stage::Required),
               stage::json_member<&AgentSession::surface>("surface", stage::Always, chat_surface_form),
               stage::json_member<&AgentSession::model>("model", stage::Always),
               stage::json_member<&AgentSession::read_only>("read_only", stage::Always),
               stage::json_member<&AgentSession::effort>("effort", stage::Always))
        .pass_over();
}

constexpr auto json_record(SendRequest*) {
    return stage::json_members(
               "SendRequest",
               stage::json_member<&SendRequest::chat_id>("chat_id", stage::Always,
                                                         stage::or_null<stage::json_form<std::string>>),
               stage::json_member<&SendRequest::run_id>("run_id", stage::Required),
               stage::json_member<&SendRequest::prompt>("prompt", stage::Required),
               stage::json_member<&SendRequest::session>("session", stage::Always,
                                                         stage::or_null<stage::json_form<AgentSession>>),
               stage::json_member<&SendRequest::selection>(
                   "selection", stage::Always, stage::or_null<stage::json_form<RuntimeModelSelection>>),
               stage::json_member<&SendRequest::images>("images", stage::Always),
               stage::json_member<&SendRequest::live_cursor>("live_cursor", stage::Always),
               stage::json_member<&SendRequest::history>("history", stage::Always),
               stage::json_member<&SendRequest::read_only>("read_only", stage::Always),
               stage::json_member<&SendRequest::system>("system", stage::Required),
               stage::json_member<&SendRequest::surface>("surface", stage::Always, chat_surface_form))
        .pass_over();
}

}  // namespace app
