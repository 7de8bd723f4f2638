// An export that was accepted. The queue and the thread that works on it share it.
#pragma once

#include "command/command.h"
#include "editor_render/spec.h"

namespace app {

struct RenderEntry {
    RenderEntry(App& app, RenderJob job, RenderSpec spec)
        : app(app), path(job.path), spec(std::make_shared<const RenderSpec>(std::move(spec))), job_(job) {}

    App& app;
    const std::filesystem::path path;
    std::shared_ptr<const RenderSpec> spec;  // released at the end, since scenes are large
    const std::shared_ptr<stage::CancelToken> cancel = std::make_shared<stage::CancelToken>();

    RenderJob job() const {
        std::lock_guard guard(lock_);
        return job_;
    }
    // Changes the job and tells the pages, which receive all changes in order. `edit` may return false to say
    // that nothing changed.
    template <class Edit>
    bool change(Edit&& edit) {
        std::lock_guard guard(lock_);
        if constexpr (std::is_same_v<std::invoke_result_t<Edit, RenderJob&>, bool>) {
            if (!edit(job_)) return false;
        } else {
            edit(job_);
        }
        tell();
        return true;
    }

  private:
    void tell() {
        stage::JsonWriter out;
        write_json(out, job_);
        app.events.emit("editor-render://job", out.take());
    }

    mutable std::mutex lock_;
    RenderJob job_;
};
using RenderEntryPtr = std::shared_ptr<RenderEntry>;

using RenderResult = stage::Result<void, std::string>;  // the error is a text for users, or `render_canceled`
inline constexpr std::string_view render_canceled = "canceled";

}  // namespace app
