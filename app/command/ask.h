// Calls a command as a page does and waits for its answer. For tests.
#pragma once

#include <future>

#include "command/command.h"

namespace app {

// Returns JSON, or the bytes as they are. A refusal is returned as "refused " and its JSON.
inline std::string ask_command(App& app, std::span<const CommandRow> rows, PageRequest request) {
    const std::span<const CommandRow> lists[] = {rows};
    const CommandTable table(lists);  // the answer may read its rows
    std::promise<std::string> promise;
    request.answer = [&](Answer<PagePayload> answer) {
        const PageBytes* bytes = answer ? std::get_if<PageBytes>(&*answer) : nullptr;
        promise.set_value(!answer ? "refused " + answer.error().json
                          : bytes ? bytes->head
                                  : std::get<std::string>(*answer));
    };
    table.handle(app, std::move(request));
    return promise.get_future().get();
}
inline std::string ask_command(App& app, std::span<const CommandRow> rows, std::string name,
                               std::string args) {
    return ask_command(app, rows,
                       {.name = std::move(name), .window = "main", .upload = {.bytes = std::move(args)}});
}

}  // namespace app
