// The queue of exports from the timeline. They run one at a time, oldest first.
#pragma once

#include <condition_variable>
#include <deque>

#include "command/life.h"
#include "editor_render/entry.h"

namespace app {

class EditorRenderQueue {
  public:
    explicit EditorRenderQueue(App& app) : app_(app) {}

    RenderJob add(RenderSpec spec);
    std::vector<RenderJob> list() const;
    void cancel(const std::string& id);
    void clear_finished();
    RenderEntryPtr find(const std::string& id) const;

    // Accepts no further exports, cancels all and waits for them up to the given time.
    void close(std::chrono::milliseconds wait);

  private:
    void run_render_thread();
    RenderEntryPtr next_queued_entry();
    void run(RenderEntry& entry);

    App& app_;
    mutable std::mutex lock_;  // must be locked before that of an entry
    std::condition_variable rests_;
    std::deque<RenderEntryPtr> entries_;
    bool active_ = false, closed_ = false;  // active: a thread serves the queue
};
std::shared_ptr<EditorRenderQueue> editor_render_queue(App& app);

extern const FolderLife editor_render_life;

}  // namespace app
