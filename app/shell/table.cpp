// All named commands and tools of the program.
#include "agent_chat/commands.h"
#include "agents/commands.h"
#include "command/page_requests.h"
#include "design/film/commands.h"
#include "design/fonts/commands.h"
#include "design/handoff/commands.h"
#include "design/preview/commands.h"
#include "design/store/commands.h"
#include "editor_mcp/commands.h"
#include "editor_sound/commands.h"
#include "editor_speech/commands.h"
#include "html_movies/commands.h"
#include "html_movies/frames.h"
#include "html_movies/render.h"
#include "media/library.h"
#include "shell/app.h"
#include "shell/commands.h"
#include "stage_bridge/bridge.h"
#include "stage_mcp/tool_table.h"
#include "stage_studio/commands.h"
#include "stage_studio/render_queue.h"

namespace app {

const CommandTable& app_commands() {
    static const std::span<const CommandRow> lists[] = {
        shell_commands,          stage_viewer_commands,  stage_lab_commands,      stage_document_commands,
        stage_output_commands,   stage_sound_commands,   stage_media_commands,    stage_picture_commands,
        editor_media_commands,   sound_library_commands, sound_making_commands,   speech_commands,
        design_file_commands,    design_font_commands,   design_handoff_commands, pushed_film_commands,
        design_preview_commands, html_movie_commands,    html_render_commands,    html_frame_commands,
        page_reply_commands,     editor_mcp_commands,    agent_account_commands,  agent_chat_commands,
    };
    static const CommandTable table(lists);
    return table;
}

void manage_stage_tools(App& app) {
    static const std::span<const ToolRow> lists[] = {stage_document_tools, stage_render_tools};
    app.state.manage(std::make_shared<ToolTable>(lists));
}

}  // namespace app
