// All named commands of the program.
#include "shell/app.h"
#include "shell/commands.h"
#include "stage_bridge/bridge.h"
#include "stage_mcp/tool_table.h"

namespace app {

const CommandTable& app_commands() {
    static const std::span<const CommandRow> lists[] = {
        shell_commands,
        stage_viewer_commands,
        stage_document_commands,
    };
    static const CommandTable table(lists);
    return table;
}

}  // namespace app
