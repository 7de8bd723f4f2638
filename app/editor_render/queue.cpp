/*
 * Keeps the list of exports and works through it on one background thread, which starts when an
 * export is added and ends when none is queued. An entry goes from "queued" to "running" and then
 * to done, cancelled or error; an entry cancelled while queued skips the middle. Callers and the
 * thread share the list under `lock_`, while each entry's change() guards its own job. Cancelling
 * a running export only raises its flag, and the thread records the end.
 */
#include "editor_render/queue.h"

#include <algorithm>
#include <exception>
#include <thread>

#include "base/message.h"
#include "command/page_requests.h"
#include "editor_render/job.h"
#include "editor_render/registry.h"
#include "editor_render/stills.h"
#include "platform/platform.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

// Only finished exports at the front are dropped, so the list grows past this while the oldest one
// is unfinished.
constexpr size_t max_listed = 30;

RenderJob new_job(const RenderSpec& spec) {
    return {.id = fill("r{}_{}", unix_time_ms(), next_render_number()),
            .title = spec.title,
            .path = spec.output_path,
            .total = spec.has_pictures() ? select_output_frames(spec).count : 1};
}

}  // namespace

std::shared_ptr<EditorRenderQueue> editor_render_queue(App& app) {
    app.state.manage(std::make_shared<EditorRenderQueue>(app));  // keeps an existing one
    return app.state.find<EditorRenderQueue>();
}

RenderJob EditorRenderQueue::add(RenderSpec spec) {
    // Made before `spec` is moved into the entry. The caller gets this first state, not later
    // changes.
    const RenderJob job = new_job(spec);
    const auto entry = std::make_shared<RenderEntry>(app_, job, std::move(spec));
    std::lock_guard guard(lock_);
    entries_.push_back(entry);
    while (entries_.size() > max_listed && entries_.front()->job().is_finished()) entries_.pop_front();
    entry->change([](RenderJob&) {});  // tells pages before the export can start
    if (!active_ && !closed_) {
        std::thread([this] { run_render_thread(); }).detach();
        active_ = true;  // stays false if the thread can't start, so that the next export tries again
    }
    return job;
}

std::vector<RenderJob> EditorRenderQueue::list() const {
    std::lock_guard guard(lock_);
    std::vector<RenderJob> jobs;
    for (const RenderEntryPtr& entry : entries_) jobs.push_back(entry->job());
    return jobs;
}

RenderEntryPtr EditorRenderQueue::find(const std::string& id) const {
    std::lock_guard guard(lock_);
    const auto at =
        std::ranges::find(entries_, id, [](const RenderEntryPtr& each) { return each->job().id; });
    // The shared pointer keeps the entry alive even if it is removed from the list meanwhile.
    return at == entries_.end() ? nullptr : *at;
}

void EditorRenderQueue::cancel(const std::string& id) {
    const RenderEntryPtr entry = find(id);
    if (!entry) return;
    // Raised before the state is looked at, so a running export sees it whichever branch follows.
    entry->cancel->cancel();
    entry->change([&](RenderJob& job) {
        if (job.state != "queued") return false;  // the thread that works on it reports its end
        job.state = render_canceled;
        // The export will never run, as the thread takes only queued entries, so its scene needn't
        // stay in memory while it is listed.
        entry->spec = nullptr;
        return true;
    });
}

void EditorRenderQueue::clear_finished() {
    std::lock_guard guard(lock_);
    std::erase_if(entries_, [](const RenderEntryPtr& entry) { return entry->job().is_finished(); });
}

void EditorRenderQueue::close(std::chrono::milliseconds wait) {
    std::unique_lock guard(lock_);
    closed_ = true;
    for (const RenderEntryPtr& entry : entries_) entry->cancel->cancel();
    // Waiting releases `lock_`, which the thread needs in next_queued_entry() to clear `active_`.
    // After the given time, this returns even if an export is still running.
    rests_.wait_for(guard, wait, [&] { return !active_; });
}

// ---- The worker thread

// Chooses an export and marks it as running in one step, so that it can't be cancelled in between.
RenderEntryPtr EditorRenderQueue::next_queued_entry() {
    std::lock_guard guard(lock_);
    for (const RenderEntryPtr& entry : entries_) {
        const bool taken = !closed_ && entry->change([](RenderJob& job) {
            if (job.state != "queued") return false;
            job.state = "running";
            return true;
        });
        if (taken) return entry;
    }
    // Cleared under the same lock as the search. An export added before is found by the search,
    // and one added after starts a new thread, so none is left waiting.
    active_ = false;
    rests_.notify_all();
    return nullptr;
}

void EditorRenderQueue::run_render_thread() {
    while (const RenderEntryPtr entry = next_queued_entry()) run(*entry);
}

void EditorRenderQueue::run(RenderEntry& entry) {
    RenderResult done;
    try {
        done = run_render_job(entry);
    } catch (const std::exception& fault) {  // probably out of memory: the next export may need less
        done = fail(std::string(fault.what()));
    }
    // Read now because the next line releases the spec, while the entry itself stays listed.
    const bool reveal = entry.spec->reveal;
    entry.spec = nullptr;
    entry.change([&](RenderJob& job) {
        // Success is checked first: a film that was completed stays "done" even if a cancel
        // arrived at the last moment. The flag comes before the error text, since a stopped tool
        // may report some other error.
        if (done) {
            job.state = "done", job.done = job.total, job.eta_sec = 0;
        } else if (entry.cancel->cancelled() || done.error() == render_canceled) {
            job.state = render_canceled;
        } else {
            job.state = "error", job.error = done.error();
        }
    });
    const auto platform = app_.state.find<Platform>();
    if (done && reveal && platform) (void)platform->reveal(entry.path);  // the film is finished anyway
}

const FolderLife editor_render_life = {
    .exports =
        [](App& app) {
            // An export that is still queued counts as well as a running one.
            return !std::ranges::all_of(editor_render_queue(app)->list(), &RenderJob::is_finished);
        },
    .quitting =
        [](App& app) {
            close_stills(app);  // an export may wait for its cover
            editor_render_queue(app)->close(900ms);
        },
};

}  // namespace app
