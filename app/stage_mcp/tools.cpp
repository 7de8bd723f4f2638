#include "stage_mcp/tool_table.h"

namespace app {

std::vector<std::span<const ToolRow>> stage_document_tools() {
    return {stage_read_tools,  stage_key_tools,  stage_help_tools,    stage_guide_tools,  stage_check_tools,
            stage_asset_tools, stage_view_tools, stage_session_tools, stage_compose_tools};
}

}  // namespace app
