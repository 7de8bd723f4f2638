// The exports of this run of the program: a list of the last ones, which tools and pages add to and watch.
#pragma once

#include <deque>

#include "command/life.h"
#include "stage_output/output.h"
#include "stage_session/tool.h"

namespace app {

// One for each program, made when it is first asked for.
class RenderQueue {
  public:
    struct Entry {
        std::shared_ptr<StageOutputStatus> status;
        std::shared_ptr<stage::CancelToken> cancel;
    };

    // Gives the job its number and place and hands it on. At most four at once.
    ToolResult<stage::JsonValue> add(App& app, std::shared_ptr<StageOutputJob> job);
    std::optional<Entry> find(uint64_t job_id);
    stage::JsonValue list();
    // For a program that quits.
    void cancel_all();

  private:
    void prepare_waiting(App& app);

    std::mutex lock_;  // then that of one status at a time
    std::deque<Entry> jobs_;
    // One is prepared at a time, beside an export that is drawn: what they need comes out of one web view.
    std::deque<std::shared_ptr<StageOutputJob>> unprepared_;
    bool preparing_ = false;
};
std::shared_ptr<RenderQueue> render_queue(App& app);

// Queues an export of the open film. Without a folder it goes to that of the film.
ToolResult<stage::JsonValue> stage_render(App& app, const StageSession& session, const stage::JsonValue& args,
                                          std::optional<std::filesystem::path> folder = {});

// Whether all files that a film names are there, and of their kind.
ToolResult<void> check_project_files(const std::filesystem::path& projects, const stage::Project& project);

// stage_render, stage_render_status, stage_render_cancel
extern const std::span<const ToolRow> stage_render_tools;

extern const FolderLife stage_studio_life;

}  // namespace app
