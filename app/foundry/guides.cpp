/*
 * Puts embedded guide texts together into instructions for writing modules. Sections are joined
 * without a separator, so each text has to bring its own line feeds. The full contract holds both
 * formats, while module_synthesis_guide shortens it for kinds that are always written as code.
 */
#include "foundry/guides.h"

#include <algorithm>

#include "base/message.h"
#include "system/embedded.h"

EMBEDDED_FILE(guide_formats, "foundry/guides/formats.md")
EMBEDDED_FILE(guide_tool_use, "foundry/guides/tool_use.md")
EMBEDDED_FILE(guide_answer, "foundry/guides/answer.md")
EMBEDDED_FILE(guide_template, "foundry/guides/template.md")
EMBEDDED_FILE(guide_code_js, "foundry/guides/code_js.md")
EMBEDDED_FILE(guide_params, "foundry/guides/params.md")
EMBEDDED_FILE(guide_motion, "foundry/guides/motion.md")

namespace app {

namespace {

// For these kinds the template sections are left out of the guide.
constexpr std::string_view code_only_kinds[] = {"three-3d", "vfx-shader", "transition", "camera"};

std::string joined(std::initializer_list<std::string_view> sections) {
    std::string text;
    for (std::string_view section : sections) text += section;
    return text;
}

}  // namespace

std::string_view module_formats_guide() {
    return embedded::guide_formats();
}
std::string_view template_format_guide() {
    return embedded::guide_template();
}
std::string_view code_js_contract() {
    return embedded::guide_code_js();
}

std::string editor_module_contract_text(bool writes_answer) {
    // Only the second section depends on the reader. Everything from the template section on is
    // the same for both, and a test compares it.
    return joined(
        {embedded::guide_formats(), writes_answer ? embedded::guide_answer() : embedded::guide_tool_use(),
         template_format_guide(), code_js_contract(), embedded::guide_params(), embedded::guide_motion()});
}

std::string module_synthesis_guide(std::string_view kind) {
    // The comparison is exact, so an unknown kind or one in other letter case gets the full
    // contract with both formats.
    if (!std::ranges::count(code_only_kinds, kind)) return editor_module_contract_text(true);
    return joined({stage::fill("\n- `kind = {}` 는 언제나 `code_js` 형식으로 쓴다.\n", kind),
                   embedded::guide_answer(), code_js_contract(), embedded::guide_params(),
                   embedded::guide_motion()});
}

}  // namespace app
