// How motion modules are written, as agents and models are told. The texts stand in `guides/`.
#pragma once

#include <string>
#include <string_view>

namespace app {

// All of it. Models write a new module into their answer; agents have tools for it.
std::string editor_module_contract_text(bool writes_answer);

}  // namespace app
