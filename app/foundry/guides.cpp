#include "foundry/guides.h"

#include "system/embedded.h"

EMBEDDED_FILE(guide_formats, "foundry/guides/formats.md")
EMBEDDED_FILE(guide_tool_use, "foundry/guides/tool_use.md")
EMBEDDED_FILE(guide_answer, "foundry/guides/answer.md")
EMBEDDED_FILE(guide_template, "foundry/guides/template.md")
EMBEDDED_FILE(guide_code_js, "foundry/guides/code_js.md")
EMBEDDED_FILE(guide_params, "foundry/guides/params.md")
EMBEDDED_FILE(guide_motion, "foundry/guides/motion.md")

namespace app {

std::string editor_module_contract_text(bool writes_answer) {
    std::string text;
    for (std::string_view section :
         {embedded::guide_formats(), writes_answer ? embedded::guide_answer() : embedded::guide_tool_use(),
          embedded::guide_template(), embedded::guide_code_js(), embedded::guide_params(),
          embedded::guide_motion()}) {
        text += section;
    }
    return text;
}

}  // namespace app
