// The engine's error type. All errors of the libraries below end up here, with a text for users.
#pragma once

#include <concepts>
#include <string>
#include <variant>
#include <vector>

#include "stage-3d/error.h"
#include "stage-anim/error.h"
#include "stage-core/pixels.h"
#include "stage-fx/error.h"
#include "stage-gpu/objects.h"
#include "stage-media/error.h"
#include "stage-paint/draw_list.h"
#include "stage-shape/error.h"
#include "stage-sim/error.h"
#include "stage-text/source.h"

namespace stage {

// Converts from the errors of other libraries, so that TRY can pass them on.
struct EngineError {
    struct Invalid {
        std::string text;  // the complete message
    };
    struct Encoding {
        std::string text;  // from the PNG encoder
    };
    struct Png {
        SystemError error;  // when writing a PNG file
    };

    using What = std::variant<ThreeDError, EffectError, SimError, ShapeError, Invalid, AnimError, Encoding,
                              PaintError, GpuResourceError, MediaError, TextError, FrameSizeError, Png>;
    What what;

    template <class Error>
    requires std::constructible_from<What, Error> EngineError(Error error) : what(std::move(error)) {}
};

// The text for users.
std::string fmt_engine_error(const EngineError& error);

// Example: `return invalid("…");`
inline std::unexpected<EngineError> invalid(std::string text) {
    return fail(EngineError(EngineError::Invalid{std::move(text)}));
}

}  // namespace stage
