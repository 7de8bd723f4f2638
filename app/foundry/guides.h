// How motion modules are written, as agents and models are told. The texts stand in `guides/`.
#pragma once

#include <string>
#include <string_view>

namespace app {

// All of it. Models write a new module into their answer; agents have tools for it.
std::string editor_module_contract_text(bool writes_answer);
// For a new module of one kind, into an answer: some kinds are never templates.
std::string module_synthesis_guide(std::string_view kind);

// Which of the two formats a module takes.
std::string_view module_formats_guide();
// For changes to code that is there.
std::string_view template_format_guide();
std::string_view code_js_contract();

}  // namespace app
