/*
 * Hands agents the written rules for modules as plain text, whatever the arguments say.
 */
#include "editor_mcp/tools/tools.h"
#include "foundry/guides.h"

namespace app {

EditorToolReply get_module_contract(App&, const stage::JsonValue&) {
    return EditorToolResult{.content = {editor_module_contract_text(false)},
                            .summary = "모듈 쓰는 규칙 읽기"};
}

}  // namespace app
