// The agents that work right now: which program each one is, and what its calls may do.
#pragma once

#include <sys/types.h>

#include <map>
#include <mutex>
#include <optional>

#include "base/json/value.h"

namespace app {

// Where a conversation takes place.
enum class ChatSurface : uint8_t { App, Stage, Design, Html };
std::string_view surface_name(ChatSurface surface);

struct AgentRunEntry {
    std::optional<pid_t> pid = {};  // of the program, which leads a process group of its own
    // For the tool server: run, provider, model, read_only, live_cursor.
    std::optional<stage::JsonValue> run_info = {};
    bool stop_requested = false;
    ChatSurface surface = ChatSurface::App;
    uint64_t serial = 0;  // tells a run from a later one under the same id
};

class AgentRunRegistry {
  public:
    // A run that still goes on under that id is stopped. Gives the new one's serial number.
    uint64_t insert(const std::string& id, ChatSurface surface);
    std::optional<AgentRunEntry> find(const std::string& id) const;
    // An unknown run counts as stopped.
    bool is_stopped(const std::string& id) const;
    // False when it was stopped meanwhile: whoever started the program must end it. Clear it before the program
    // is waited for, since its number may then belong to another.
    bool set_pid(const std::string& id, uint64_t serial, std::optional<pid_t> pid);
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

    mutable std::mutex lock_;
    std::map<std::string, AgentRunEntry> runs_;
    uint64_t last_serial_ = 0;
};

}  // namespace app
