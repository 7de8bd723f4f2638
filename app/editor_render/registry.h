// Knows the owners of the timeline's hidden windows. Their pages fetch work with `editor_worker_next`. Each
// picture that they report is captured and given to the owner before they get more work.
#pragma once

#include "command/command.h"
#include "editor_render/worker.h"

namespace app {

class RenderWorkerRegistry {
  public:
    // Replaces a window with the same label. The error is a text for users.
    stage::Result<void, std::string> open_render_window(App& app, const std::string& label,
                                                        stage::FrameSize size, Painting painting,
                                                        std::shared_ptr<RenderWorker> worker);
    void close_render_window(App& app, const std::string& label);
    std::shared_ptr<RenderWorker> find(const std::string& label);

  private:
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<RenderWorker>> workers_;  // by label
};
std::shared_ptr<RenderWorkerRegistry> render_workers(App& app);

// Returns a number for an export or window. It is unique while the program runs.
uint32_t next_render_number();

// Chooses how windows paint the scene. The faster way can't show depth or the blur behind glass.
Painting painting_for(const stage::JsonValue& scene);

extern const std::span<const CommandRow> render_worker_commands;

}  // namespace app
