/*
 * Turns motion and animation errors into debug text, choosing the form by the alternative that the
 * error holds. Some alternatives become records with named fields, others become holders around
 * one payload. Errors nest: an AnimError can hold a MotionError, and either can hold a KeyError.
 * The inner text is built first and then wrapped, with the same `pretty` setting at each level.
 * anim_error_cause walks the same nesting, but returns the inner error itself.
 */
#include "stage-anim/debug.h"

#include "base/match.h"
#include "base/message.h"
#include "base/text/debug_text.h"
#include "stage-core/value/debug.h"

namespace stage {
namespace {

// Fields take text that is already rendered, so this helper and the next two each fix the format
// of one type. Only `text` adds quotes.
DebugField number(std::string_view name, double value) {
    return {name, debug_number(value)};
}
DebugField count(std::string_view name, size_t value) {
    return {name, std::to_string(value)};
}
DebugField text(std::string_view name, std::string_view value) {
    return {name, quoted(value)};
}

}  // namespace

std::string debug_motion_error(const MotionError& error, bool pretty) {
    using E = MotionError;
    auto record = [&](std::string_view name, std::initializer_list<DebugField> fields) {
        return debug_record(name, fields, pretty);
    };
    // For messages only, since it quotes them. A nested error is debug text already and goes to
    // debug_holder without quotes.
    auto holder = [&](std::string_view name, std::string_view text) {
        return debug_holder(name, quoted(text), pretty);
    };
    return match(
        error.what,  //
        [&](const E::NotFinite& e) { return record("NotFinite", {text("what", e.what)}); },
        [&](const E::OutOfRange& e) {
            return record("OutOfRange", {text("what", e.what), number("value", e.value), number("min", e.min),
                                         number("max", e.max)});
        },
        [&](const E::WrongKind& e) {
            // The kind is the name of an enum value and not free text, so it is shown without
            // quotes.
            return record("WrongKind", {text("what", e.what), {"kind", std::string(fmt_value_kind(e.kind))}});
        },
        [&](const E::Invalid& e) { return holder("Invalid", e.text); },
        [&](const E::Cycle& e) { return holder("Cycle", e.text); },
        [&](const E::Limit& e) { return holder("Limit", e.text); },
        [&](const E::Expr& e) {
            return record("Expr", {count("at", e.at), text("message", e.message)});
        },
        [&](const KeyError& e) { return debug_holder("Key", debug_key_error(e, pretty), pretty); },
        [&](const E::Unsupported& e) { return holder("Unsupported", e.text); });
}

std::string debug_anim_error(const AnimError& error, bool pretty) {
    using E = AnimError;
    auto record = [&](std::string_view name, std::initializer_list<DebugField> fields) {
        return debug_record(name, fields, pretty);
    };
    return match(
        error.what,  //
        [&](const KeyError& e) { return debug_holder("Key", debug_key_error(e, pretty), pretty); },
        [&](const E::BadTime& e) { return debug_holder("BadTime", debug_number(e.time), pretty); },
        [&](const E::NotFinite& e) { return record("NotFinite", {number("time", e.time)}); },
        [&](const E::BadProp& e) { return debug_holder("BadProp", quoted(e.message), pretty); },
        [&](const E::NoKeys&) { return record("NoKeys", {}); },
        [&](const E::OutsideKeys& e) {
            return record("OutsideKeys",
                          {number("time", e.time), number("first", e.first), number("last", e.last)});
        },
        [&](const E::KeyExists& e) {
            return record("KeyExists", {number("time", e.time), count("index", e.index)});
        },
        [&](const E::NoSuchKey& e) {
            return record("NoSuchKey", {count("index", e.index), count("len", e.len)});
        },
        [&](const E::NotNumber& e) {
            return record("NotNumber", {{"kind", std::string(fmt_value_kind(e.kind))}});
        },
        [&](const E::OutOfLimit& e) {
            return record("OutOfLimit",
                          {text("what", e.what), number("value", e.value), number("limit", e.limit)});
        },
        [&](const MotionError& e) { return debug_holder("Motion", debug_motion_error(e, pretty), pretty); });
}

// The result points into `error` and is valid only while that error lives unchanged. Only a
// KeyError inside a MotionError is returned. One that the AnimError holds directly gives nullptr,
// as do the other alternatives.
const KeyError* anim_error_cause(const AnimError& error) {
    const MotionError* motion = std::get_if<MotionError>(&error.what);
    return motion ? std::get_if<KeyError>(&motion->what) : nullptr;
}

}  // namespace stage
