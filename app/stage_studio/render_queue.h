// The exports since the program's start. Tools and pages can add new ones and read the status of the last
// ones.
#pragma once

#include <deque>

#include "command/life.h"
#include "stage_output/output.h"
#include "stage_session/tool.h"

namespace app {

// Each program has one, which is created when it is first needed.
class RenderQueue {
  public:
    struct Entry {
        std::shared_ptr<StageOutputStatus> status;
        std::shared_ptr<stage::CancelToken> cancel;
    };

    // Gives the job a number, adds it to the list, and starts it. There can be at most four at once.
    ToolResult<stage::JsonValue> add(App& app, std::shared_ptr<StageOutputJob> job);
    std::optional<Entry> find(uint64_t job_id);
    stage::JsonValue list();
    bool is_active();
    // Called when the program quits.
    void cancel_all();

  private:
    void prepare_waiting(App& app);

    std::mutex lock_;  // must be locked before the lock of a status
    std::deque<Entry> jobs_;
    // One job at a time is prepared while another is being drawn, because all of them need the same web view.
    std::deque<std::shared_ptr<StageOutputJob>> unprepared_;
    bool preparing_ = false;
};
std::shared_ptr<RenderQueue> render_queue(App& app);

// Starts an export of the open film. Without a folder, the file goes to the film's own folder for exports.
ToolResult<stage::JsonValue> stage_render(App& app, const StageSession& session, const stage::JsonValue& args,
                                          std::optional<std::filesystem::path> folder = {});

// Checks that all files of a film exist and have the right type.
ToolResult<void> check_project_files(const std::filesystem::path& projects, const stage::Project& project);

// stage_render, stage_render_status, stage_render_cancel
extern const std::span<const ToolRow> stage_render_tools;

extern const FolderLife stage_studio_life;

}  // namespace app
