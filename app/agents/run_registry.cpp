#include "agents/run_registry.h"

#include <signal.h>

#include <algorithm>
#include <chrono>
#include <thread>

namespace app {

using namespace stage;

namespace {

void end(AgentRunEntry& run) {
    run.stop_requested = true;
    if (run.pid && *run.pid > 1) kill(-*run.pid, SIGTERM);
}

}  // namespace

std::string_view surface_name(ChatSurface surface) {
    constexpr std::string_view names[] = {"app", "stage", "design", "html"};
    return names[size_t(surface)];
}

uint64_t AgentRunRegistry::insert(const std::string& id, ChatSurface surface) {
    std::lock_guard guard(lock_);
    AgentRunEntry& run = runs_[id];
    end(run);
    run = {.surface = surface, .serial = ++last_serial_};
    return last_serial_;
}

std::optional<AgentRunEntry> AgentRunRegistry::find(const std::string& id) const {
    std::lock_guard guard(lock_);
    const auto at = runs_.find(id);
    return at == runs_.end() ? std::nullopt : std::optional(at->second);
}

bool AgentRunRegistry::is_stopped(const std::string& id) const {
    const auto run = find(id);
    return !run || run->stop_requested;
}

AgentRunEntry* AgentRunRegistry::own(const std::string& id, uint64_t serial) {
    const auto at = runs_.find(id);
    return at != runs_.end() && at->second.serial == serial ? &at->second : nullptr;
}

bool AgentRunRegistry::set_pid(const std::string& id, uint64_t serial, std::optional<pid_t> pid) {
    std::lock_guard guard(lock_);
    AgentRunEntry* run = own(id, serial);
    // Also a stopped one forgets its program.
    if (!run || (run->stop_requested && pid)) return false;
    run->pid = pid;
    return !run->stop_requested;
}

void AgentRunRegistry::set_info(const std::string& id, uint64_t serial, JsonValue info) {
    std::lock_guard guard(lock_);
    if (AgentRunEntry* run = own(id, serial)) run->run_info = std::move(info);
}

void AgentRunRegistry::remove(const std::string& id, uint64_t serial) {
    std::lock_guard guard(lock_);
    if (own(id, serial)) runs_.erase(id);
}

void AgentRunRegistry::stop(const std::string& id) {
    std::lock_guard guard(lock_);
    if (const auto at = runs_.find(id); at != runs_.end()) end(at->second);
}

void AgentRunRegistry::stop_agent_runs() {
    std::vector<pid_t> groups;
    {
        std::lock_guard guard(lock_);
        for (auto& [id, run] : runs_) {
            end(run);
            if (run.pid && *run.pid > 1) groups.push_back(*run.pid);
        }
    }
    const auto is_there = [](pid_t group) { return kill(-group, 0) == 0; };
    for (int turn = 0; turn < 33 && std::ranges::any_of(groups, is_there); ++turn) {
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
    }
    for (pid_t group : groups) kill(-group, SIGKILL);
}

std::optional<JsonValue> AgentRunRegistry::session(const std::string& id, ChatSurface surface) const {
    const auto run = find(id);
    return run && !run->stop_requested && run->surface == surface ? run->run_info : std::nullopt;
}

std::vector<std::string> AgentRunRegistry::ids() const {
    std::lock_guard guard(lock_);
    std::vector<std::string> ids;
    for (const auto& [id, run] : runs_) ids.push_back(id);
    return ids;
}

}  // namespace app
