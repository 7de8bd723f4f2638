// The unseen windows of the timeline and who owns them. Their pages fetch work with `editor_worker_next`, and
// each picture that they report is captured and handed to the owner before they get more.
#pragma once

#include "command/command.h"
#include "editor_render/worker.h"

namespace app {

class RenderWorkerRegistry {
  public:
    // In place of a window with that label. Fails with a text for users.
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

// Numbers exports and windows: no two are alike while the program runs.
uint32_t next_render_number();

// What a window can show its scene with. The fast way loses depth and what shines through glass.
Painting painting_for(const stage::JsonValue& scene);

extern const std::span<const CommandRow> render_worker_commands;

}  // namespace app
