// Stores conversations in the database: the document that the page writes, and events of answers that aren't
// in the document yet.
#pragma once

#include <filesystem>
#include <span>

#include "agents/run_registry.h"
#include "system/database.h"

namespace app {

// Agents work in this folder. Its subfolder "attachments" has the pictures of all chats.
stage::Result<std::filesystem::path, std::string> agent_workspace_dir();
// Some agents keep settings in their folder, so each chat needs its own. Otherwise two chats would swap them.
std::filesystem::path agent_chat_folder(const std::filesystem::path& workspace, ChatSurface surface,
                                        const std::optional<std::string>& chat);

stage::Result<Database, std::string> open_agent_chat_db();

struct ChatRow {
    std::string id, title;
    int64_t updated_at = 0;
    std::string surface;
};
// The latest 60, newest first.
stage::Result<std::vector<ChatRow>, std::string> list_agent_chats(std::optional<ChatSurface> surface);
// Deletes the events of an answer that the document now contains.
stage::Result<void, std::string> save_agent_chat(const std::string& id, const std::string& title,
                                                 const stage::JsonValue& body);
// Also deletes its pictures unless another chat shows them.
stage::Result<void, std::string> delete_agent_chat(const std::string& id);
// Returns the document as JSON text, or null. If its last answer isn't complete, adds the events so far and
// whether its run, one of `running`, continues.
stage::Result<std::string, std::string> load_agent_chat(const std::string& id,
                                                        std::span<const std::string> running);

}  // namespace app
