// Errors are values: a function that can fail returns a Result, and TRY passes errors on to the caller.
#pragma once

#include <expected>
#include <utility>

namespace stage {

template <class T, class E>
using Result = std::expected<T, E>;

// Returns a failure that converts to any Result whose error type can be built from `error`.
template <class E>
constexpr auto fail(E&& error) {
    return std::unexpected<std::decay_t<E>>(std::forward<E>(error));
}

}  // namespace stage

// `auto value = TRY(read(text));` sets the value, or returns the error from the surrounding function.
#define TRY(...)                                                              \
    ({                                                                        \
        auto&& try_result = (__VA_ARGS__);                                    \
        if (!try_result) return ::stage::fail(std::move(try_result).error()); \
        *std::move(try_result);                                               \
    })
