/*
 * Keeps one entry per conversation ID, from which a run can be stopped while other threads start
 * programs or check permissions. A run is inserted first, then gets its program and info, and is
 * removed at the end; each of these later steps must show the serial number from the insertion, so
 * a replaced run can't touch its successor. One mutex guards all entries. On quitting, the
 * registry closes for good, asks the programs to end and kills those that remain.
 */
#include "agents/run_registry.h"

#include <signal.h>

#include <chrono>
#include <thread>

#include "agents/command.h"

namespace app {

using namespace stage;

namespace {

// The caller must hold the lock. An entry without a program is only marked, and set_child then
// refuses to give it one.
void end(AgentRunEntry& run) {
    run.stopped = true;
    if (run.child) run.child->signal(SIGTERM);
}

}  // namespace

uint64_t AgentRunRegistry::insert(const std::string& id, ChatSurface surface) {
    std::lock_guard guard(lock_);
    // Creates an empty entry if the ID is new, so that ending it does no harm. An older run is
    // told to stop before its handle is overwritten.
    AgentRunEntry& run = runs_[id];
    end(run);
    // Once the registry is closed, new runs begin as stopped, so their callers need no separate
    // check.
    run = {.stopped = is_closed_, .surface = surface, .serial = ++last_serial_};
    return last_serial_;
}

// Returns a copy, which stays valid after the lock is released and doesn't follow later changes.
std::optional<AgentRunEntry> AgentRunRegistry::find(const std::string& id) const {
    std::lock_guard guard(lock_);
    const auto at = runs_.find(id);
    return at == runs_.end() ? std::nullopt : std::optional(at->second);
}

bool AgentRunRegistry::is_stopped(const std::string& id, uint64_t serial) const {
    const auto run = find(id);
    return !run || run->serial != serial || run->stopped;
}

// The caller must hold the lock and keep it while using the pointer. Null means that the run was
// removed or that a later one has its ID.
AgentRunEntry* AgentRunRegistry::own(const std::string& id, uint64_t serial) {
    const auto at = runs_.find(id);
    return at != runs_.end() && at->second.serial == serial ? &at->second : nullptr;
}

bool AgentRunRegistry::set_child(const std::string& id, uint64_t serial, std::shared_ptr<ChildHandle> child) {
    std::lock_guard guard(lock_);
    AgentRunEntry* run = own(id, serial);
    // A stopped run can still clear its program, but not set one.
    if (!run || (run->stopped && child)) return false;
    run->child = std::move(child);
    return !run->stopped;
}

void AgentRunRegistry::set_info(const std::string& id, uint64_t serial, JsonValue info) {
    std::lock_guard guard(lock_);
    if (AgentRunEntry* run = own(id, serial)) run->info = std::move(info);
}

void AgentRunRegistry::remove(const std::string& id, uint64_t serial) {
    std::lock_guard guard(lock_);
    // A replaced run that cleans up late has an old serial, so the entry of its successor stays.
    if (own(id, serial)) runs_.erase(id);
}

void AgentRunRegistry::stop(const std::string& id) {
    std::lock_guard guard(lock_);
    if (const auto at = runs_.find(id); at != runs_.end()) end(at->second);
}

// Takes the lock itself, so it must not be called with the lock held. The shared handles stay
// usable even if their runs are removed afterwards.
std::vector<std::shared_ptr<ChildHandle>> AgentRunRegistry::children() const {
    std::lock_guard guard(lock_);
    std::vector<std::shared_ptr<ChildHandle>> children;
    for (const auto& [id, run] : runs_) {
        if (run.child) children.push_back(run.child);
    }
    return children;
}

void AgentRunRegistry::stop_agent_runs() {
    {
        // The lock is held only for this block. Keeping it during the wait would block the runs
        // that want to clear their programs, and the wait would always last its full time.
        std::lock_guard guard(lock_);
        is_closed_ = true;
        for (auto& [id, run] : runs_) end(run);
    }
    // Each run clears its program once that has ended.
    for (int turn = 0; turn < 33 && !children().empty(); ++turn) {
        // At most 33 rounds of 30 ms, which is 990 ms.
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
    }
    for (const auto& child : children()) child->signal(SIGKILL);
}

std::optional<JsonValue> AgentRunRegistry::session(const std::string& id, ChatSurface surface) const {
    const auto run = find(id);
    return run && !run->stopped && run->surface == surface ? run->info : std::nullopt;
}

std::vector<std::string> AgentRunRegistry::ids() const {
    std::lock_guard guard(lock_);
    std::vector<std::string> ids;
    for (const auto& [id, run] : runs_) ids.push_back(id);
    return ids;
}

namespace {

Result<void, std::string> start_agents(App& app) {
    app.state.manage(std::make_shared<AgentRunRegistry>());
    return {};
}

void stop_agents(App& app) {
    end_agents();
    if (const auto runs = app.state.find<AgentRunRegistry>()) runs->stop_agent_runs();
}

}  // namespace

const FolderLife agents_life = {.start = start_agents, .quitting = stop_agents};

}  // namespace app
