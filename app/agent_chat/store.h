// Conversations in the database: each as the document that its page writes, and the events of answers that
// aren't in that document yet.
#pragma once

#include <filesystem>
#include <span>

#include "agents/run_registry.h"
#include "system/database.h"

namespace app {

// Where agents work, with the pictures of all chats in its folder "attachments".
stage::Result<std::filesystem::path, std::string> agent_workspace_dir();
// Some agents keep settings in their folder: each chat has one, or two would swap them.
std::filesystem::path agent_chat_folder(const std::filesystem::path& workspace, ChatSurface surface,
                                        const std::optional<std::string>& chat);

stage::Result<Database, std::string> open_agent_chat_db();

struct ChatRow {
    std::string id, title;
    int64_t updated_at = 0;
    std::string surface;
};
// The newest first, at most 60.
stage::Result<std::vector<ChatRow>, std::string> list_agent_chats(std::optional<ChatSurface> surface);
// Drops the events of an answer that the document now has.
stage::Result<void, std::string> save_agent_chat(const std::string& id, const std::string& title,
                                                 const stage::JsonValue& body);
// With its pictures, unless another chat shows them too.
stage::Result<void, std::string> delete_agent_chat(const std::string& id);
// Its document as JSON text, or null. When its last answer isn't finished there, with the events so far and
// whether its run, one of `running`, still goes on.
stage::Result<std::string, std::string> load_agent_chat(const std::string& id,
                                                        std::span<const std::string> running);

}  // namespace app
