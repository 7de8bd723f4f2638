// For tests: asks a command as a page does, and waits for its answer.
#pragma once

#include <future>

#include "command/command.h"

namespace app {

// JSON, or bytes as they are; a refusal stands behind "refused ".
inline std::string ask_command(App& app, std::span<const CommandRow> rows, PageRequest request) {
    const std::span<const CommandRow> lists[] = {rows};
    const CommandTable table(lists);  // its rows are read until the answer has come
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
