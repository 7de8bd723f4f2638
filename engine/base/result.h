// Errors are values: a function that can fail returns a Result, and TRY hands a failure on.
#pragma once

#include <expected>
#include <utility>

namespace stage {

template <class T, class E>
using Result = std::expected<T, E>;

// Makes an error of any Result whose error type can be built from `error`.
template <class E>
constexpr auto fail(E&& error) {
    return std::unexpected<std::decay_t<E>>(std::forward<E>(error));
}

}  // namespace stage

// `auto value = TRY(read(text));` is the value, or leaves the function with the error.
#define TRY(...)                                                              \
    ({                                                                        \
        auto&& try_result = (__VA_ARGS__);                                    \
        if (!try_result) return ::stage::fail(std::move(try_result).error()); \
        *std::move(try_result);                                               \
    })
