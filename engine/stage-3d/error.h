// Reasons why a cloud, or a layer in space, can't be drawn.
#pragma once

#include <string>
#include <string_view>
#include <variant>

#include "base/result.h"

namespace stage {

struct GpuResourceError;

struct ThreeDError {
    struct Detail {
        std::string text;
    };
    struct Invalid {
        std::string_view text;  // must be a literal
    };
    std::variant<Detail, Invalid> what;

    ThreeDError(Detail detail) : what(std::move(detail)) {}
    ThreeDError(Invalid invalid) : what(invalid) {}
    ThreeDError(const GpuResourceError& error);  // takes its text
};

// The text to show.
inline std::string fmt_three_d_error(const ThreeDError& error) {
    return std::visit([](const auto& why) { return std::string(why.text); }, error.what);
}

// Example: `return three_d_fail("…");`
inline std::unexpected<ThreeDError> three_d_fail(std::string_view literal) {
    return fail(ThreeDError(ThreeDError::Invalid{literal}));
}

}  // namespace stage
