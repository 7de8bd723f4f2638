// Commands of the design page.
#pragma once

#include "design/store/error.h"

namespace app {

// Makes sure that a command which breaks off replies in the same form as any other failure.
template <auto function, detail::ArgName... names>
constexpr CommandRow design_row(std::string_view name, uint64_t max_upload = 0) {
    CommandRow made = row<function, names...>(name, Thread::Worker, pages, max_upload);
    made.run = [](const CommandRow& made, Caller& caller, Upload upload) -> Answer<PagePayload> {
        try {
            return row<function, names...>({}).run(made, caller, std::move(upload));
        } catch (const std::exception& error) {
            return stage::fail(Refusal(DesignError("worker", error.what())));
        }
    };
    return made;
}

}  // namespace app
