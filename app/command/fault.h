// Why something failed: a sentence for users, and a code if pages do more than showing it.
#pragma once

#include "base/json/value.h"
#include "command/command.h"

namespace app {

struct Fault {
    std::string text;
    std::string_view code = {};

    Fault(std::string text, std::string_view code = {}) : text(std::move(text)), code(code) {}
    bool operator==(const Fault&) const = default;
    operator Refusal() const {
        if (code.empty()) return Refusal(text);
        const stage::JsonValue::Object both{{"code", std::string(code)}, {"message", text}};
        return Refusal::object(stage::json_text(stage::JsonValue(both)));
    }
};

}  // namespace app
