// Joins what all folders contribute to the program: named commands, tools, and work at its start and end.
#include "agent_chat/commands.h"
#include "agents/commands.h"
#include "agents/run_registry.h"
#include "backend/commands.h"
#include "command/page_requests.h"
#include "design/film/commands.h"
#include "design/fonts/commands.h"
#include "design/handoff/commands.h"
#include "design/preview/commands.h"
#include "design/store/commands.h"
#include "editor_audio/commands.h"
#include "editor_mcp/commands.h"
#include "editor_mcp/server.h"
#include "editor_projects/commands.h"
#include "editor_render/commands.h"
#include "editor_render/queue.h"
#include "editor_render/registry.h"
#include "editor_sound/commands.h"
#include "editor_speech/commands.h"
#include "html_movies/commands.h"
#include "html_movies/frames.h"
#include "html_movies/render.h"
#include "media/cache.h"
#include "media/library.h"
#include "shell/app.h"
#include "shell/commands.h"
#include "stage_bridge/bridge.h"
#include "stage_mcp/tool_table.h"
#include "stage_session/recovery.h"
#include "stage_studio/commands.h"
#include "stage_studio/render_queue.h"
#include "system/tools.h"
#include "video_chat/commands.h"
#include "video_jobs/commands.h"
#include "video_jobs/run/requests.h"
#include "video_store/commands.h"
#include "video_store/library/job_list.h"

namespace app {

const CommandTable& app_commands() {
    static const std::span<const CommandRow> lists[] = {
        shell_commands,          stage_viewer_commands,  stage_lab_commands,      stage_document_commands,
        stage_output_commands,   stage_sound_commands,   stage_media_commands,    stage_picture_commands,
        editor_media_commands,   sound_library_commands, sound_making_commands,   speech_commands,
        design_file_commands,    design_font_commands,   design_handoff_commands, pushed_film_commands,
        design_preview_commands, html_movie_commands,    html_render_commands,    html_frame_commands,
        page_reply_commands,     editor_mcp_commands,    agent_account_commands,  agent_chat_commands,
        video_store_commands,    video_job_commands,     video_chat_commands,     editor_project_commands,
        brand_commands,          editor_audio_commands,  editor_render_commands,  render_worker_commands,
        template_commands,       backend_commands,
    };
    static const CommandTable table(lists);
    return table;
}

// Written here, since `system` doesn't know the program that uses it.
constexpr FolderLife system_life = {.quitting = [](App&) { end_library_tools(); }};

// In the order of the folders.
static const FolderLife* const lives[] = {
    &system_life,        &agents_life,       &media_life,        &editor_projects_life, &video_store_life,
    &stage_session_life, &stage_bridge_life, &stage_studio_life, &design_film_life,     &editor_render_life,
    &editor_audio_life,  &video_jobs_life,   &editor_mcp_life,
};
const std::span<const FolderLife* const> folder_lives = lives;

void manage_stage_tools(App& app) {
    std::vector<std::span<const ToolRow>> lists = stage_document_tools();
    lists.push_back(stage_render_tools);
    app.state.manage(std::make_shared<ToolTable>(lists));
}

}  // namespace app
