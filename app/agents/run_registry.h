// The agents that work right now: which program each one is, and what its calls may do.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "base/json/value.h"
#include "base/process/process.h"
#include "command/life.h"

namespace app {

// Where a conversation takes place.
enum class ChatSurface : uint8_t { App, Stage, Design, Html };
inline constexpr std::string_view chat_surface_names[] = {"app", "stage", "design", "html"};
constexpr std::string_view surface_name(ChatSurface surface) {
    return chat_surface_names[size_t(surface)];
}

struct AgentRunEntry {
    std::shared_ptr<stage::ChildHandle> child = {};  // the agent's program, with all that it started
    // For the tool server: run, provider, model, read_only, live_cursor.
    std::optional<stage::JsonValue> info = {};
    bool stopped = false;
    ChatSurface surface = ChatSurface::App;
    uint64_t serial = 0;  // tells a run from a later one under the same id
};

class AgentRunRegistry {
  public:
    // A run that still goes on under that id is stopped. Gives the new one's serial number.
    uint64_t insert(const std::string& id, ChatSurface surface);
    std::optional<AgentRunEntry> find(const std::string& id) const;
    // Also when it isn't known, or another has taken its id.
    bool is_stopped(const std::string& id, uint64_t serial) const;
    // False when it was stopped meanwhile: whoever started the program must end it. None: it has ended.
    bool set_child(const std::string& id, uint64_t serial, std::shared_ptr<stage::ChildHandle> child);
    void set_info(const std::string& id, uint64_t serial, stage::JsonValue info);
    void remove(const std::string& id, uint64_t serial);

    void stop(const std::string& id);
    // All of them, for good: returns when their programs have gone, after 1 s by force.
    void stop_agent_runs();

    // What a tool call of that run may do. None unless it runs on that surface.
    std::optional<stage::JsonValue> session(const std::string& id, ChatSurface surface) const;
    std::vector<std::string> ids() const;

  private:
    AgentRunEntry* own(const std::string& id, uint64_t serial);
    std::vector<std::shared_ptr<stage::ChildHandle>> children() const;

    mutable std::mutex lock_;
    std::map<std::string, AgentRunEntry> runs_;
    uint64_t last_serial_ = 0;
    bool is_closed_ = false;  // the program ends: nothing starts any more
};

// Agents would outlive the program.
extern const FolderLife agents_life;

}  // namespace app
