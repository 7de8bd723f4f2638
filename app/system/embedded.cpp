#include "system/embedded.h"

#include <cstdio>
#include <cstdlib>

#include "base/json/fault.h"
#include "base/message.h"

namespace app {

using namespace stage;

JsonValue embedded_json(std::string_view text, std::source_location reader) {
    auto value = parse_json(text);
    if (value) return *std::move(value);
    const std::string fault = message_at(value.error().message, json_place(text, value.error().end));
    std::fputs(stage::fill("{}: its JSON: {}\n", reader.file_name(), fault).c_str(), stderr);
    std::abort();
}

}  // namespace app
