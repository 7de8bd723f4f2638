// Keeps track of running agents: their programs, and what their calls may do.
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
    std::shared_ptr<stage::ChildHandle> child = {};  // the agent's program and everything it started
    // For the tool server: run, provider, model, read_only, live_cursor.
    std::optional<stage::JsonValue> info = {};
    bool stopped = false;
    ChatSurface surface = ChatSurface::App;
    uint64_t serial = 0;  // distinguishes a run from a later one with the same ID
};

class AgentRunRegistry {
  public:
    // Stops any run that has this ID already. Returns the new run's serial number.
    uint64_t insert(const std::string& id, ChatSurface surface);
    std::optional<AgentRunEntry> find(const std::string& id) const;
    // Also true if the run is unknown or another has taken its ID.
    bool is_stopped(const std::string& id, uint64_t serial) const;
    // Returns false if the run was stopped meanwhile; the caller must then end the program. Null means that
    // the program has ended.
    bool set_child(const std::string& id, uint64_t serial, std::shared_ptr<stage::ChildHandle> child);
    void set_info(const std::string& id, uint64_t serial, stage::JsonValue info);
    void remove(const std::string& id, uint64_t serial);

    void stop(const std::string& id);
    // Stops all runs and prevents new ones. Returns when their programs have ended; after 1 s they are
    // killed.
    void stop_agent_runs();

    // Returns what tool calls of this run may do, or nothing if it isn't running on that surface.
    std::optional<stage::JsonValue> session(const std::string& id, ChatSurface surface) const;
    std::vector<std::string> ids() const;

  private:
    AgentRunEntry* own(const std::string& id, uint64_t serial);
    std::vector<std::shared_ptr<stage::ChildHandle>> children() const;

    mutable std::mutex lock_;
    std::map<std::string, AgentRunEntry> runs_;
    uint64_t last_serial_ = 0;
    bool is_closed_ = false;  // the program is ending, so nothing can be started
};

// Ends all agents with the program, as they would continue without it.
extern const FolderLife agents_life;

}  // namespace app
