// Instructions for agents and models on how to write motion modules. The texts are in `guides/`.
#pragma once

#include <string>
#include <string_view>

namespace app {

// Returns all instructions. Models write a new module into their answer, while agents have tools for it.
std::string editor_module_contract_text(bool writes_answer);
// For a new module of one kind that is written into an answer. Some kinds are never templates.
std::string module_synthesis_guide(std::string_view kind);

// Explains which of the two formats to use.
std::string_view module_formats_guide();
// For changes to existing code.
std::string_view template_format_guide();
std::string_view code_js_contract();

}  // namespace app
