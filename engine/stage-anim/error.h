// Errors of animated values: when sampling a channel, editing its keys or evaluating expressions.
#pragma once

#include <string>
#include <variant>

#include "stage-core/value/key.h"

namespace stage {

// AnimError has this type as one of its alternatives, so an error from parsing an expression can
// travel on as an AnimError with its details kept.
struct MotionError {
    struct NotFinite {
        std::string what;
    };
    struct OutOfRange {
        std::string what;
        double value, min, max;
    };
    struct WrongKind {
        std::string what;
        ValueKind kind;
    };
    // The text is printed with nothing added, so it has to be a whole message, while the texts of
    // Cycle, Limit and Unsupported get an introduction in front.
    struct Invalid {
        std::string text;
    };
    struct Cycle {
        std::string text;
    };
    struct Limit {
        std::string text;
    };
    struct Expr {
        // Counted from 0: in "1 + 1e" the incomplete number is at 4.
        size_t at;  // byte position in the expression's text
        std::string message;
    };
    struct Unsupported {
        std::string text;
    };

    using What =
        std::variant<NotFinite, OutOfRange, WrongKind, Invalid, Cycle, Limit, Expr, KeyError, Unsupported>;
    What what;
};
std::string fmt_motion_error(const MotionError& error);

struct AnimError {
    struct BadTime {
        double time;
    };
    struct NotFinite {
        double time;
    };
    struct BadProp {
        std::string message;
    };
    struct NoKeys {};
    struct OutsideKeys {
        double time, first, last;
    };
    struct KeyExists {
        double time;
        size_t index;
    };
    struct NoSuchKey {
        size_t index, len;
    };
    struct NotNumber {
        ValueKind kind;
    };
    struct OutOfLimit {
        std::string_view what;  // must be a literal
        double value, limit;
    };

    using What = std::variant<KeyError, BadTime, NotFinite, BadProp, NoKeys, OutsideKeys, KeyExists,
                              NoSuchKey, NotNumber, OutOfLimit, MotionError>;
    What what;

    // These constructors convert implicitly, so a KeyError or a MotionError can be stored where an
    // AnimError is expected.
    AnimError(What what) : what(std::move(what)) {}
    AnimError(KeyError error) : what(std::move(error)) {}
    AnimError(MotionError error) : what(std::move(error)) {}
};
std::string fmt_anim_error(const AnimError& error);

// Like fail(), for the simple alternatives: `return refuse(AnimError::BadTime{time});`
inline std::unexpected<AnimError> refuse(AnimError::What what) {
    // The parameter is the variant because going from an alternative to AnimError takes two
    // user-defined conversions, and the language applies just one implicitly.
    return fail(AnimError(std::move(what)));
}

}  // namespace stage
