// Keys of an animated property, and the rules for a list of them.
#pragma once

#include <optional>
#include <span>

#include "base/lists/name_map.h"
#include "stage-core/value/value.h"

namespace stage {

enum class Ease : uint8_t { In, Out, InOut };
enum class Tangent : uint8_t { Broken, Aligned, Mirrored };

// How the value moves from one key to the next. The alternatives are in the order of their names in files.
namespace interp {
struct Hold {
    bool operator==(const Hold&) const = default;
};
struct Linear {
    bool operator==(const Linear&) const = default;
};
struct Smooth {
    bool operator==(const Smooth&) const = default;
};
struct Bezier {
    double x1, y1, x2, y2;
    bool operator==(const Bezier&) const = default;
};
struct ValueCurve {
    double x1, dv1, x2, dv2;
    bool operator==(const ValueCurve&) const = default;
};
struct Elastic {
    double amplitude, period;
    Ease ease;
    bool operator==(const Elastic&) const = default;
};
struct Spring {
    double mass, stiffness, damping, velocity;
    bool operator==(const Spring&) const = default;
};
struct SpringFit {
    double bounce;
    bool operator==(const SpringFit&) const = default;
};
}  // namespace interp
using Interp = std::variant<interp::Hold, interp::Linear, interp::Smooth, interp::Bezier, interp::ValueCurve,
                            interp::Elastic, interp::Spring, interp::SpringFit>;

struct Key {
    double time = 0;  // seconds
    PropValue value = {};
    Interp interp = {};  // to the next key
    Tangent tangent = Tangent::Broken;
    bool operator==(const Key&) const = default;
};

struct Channel {
    std::vector<Key> keys;  // sorted by time
    bool operator==(const Channel&) const = default;
};

using PropMap = NameMap<PropValue>;
using ChannelMap = NameMap<Channel>;

// An interpolation as written in files and commands: a type and the members that it needs.
struct InterpFields {
    std::string type;
    std::optional<double> x1 = {}, y1 = {}, x2 = {}, y2 = {}, dv1 = {}, dv2 = {}, amplitude = {}, period = {};
    std::optional<Ease> ease = {};
    std::optional<double> mass = {}, stiffness = {}, damping = {}, velocity = {}, bounce = {};
};
Result<Interp, std::string> interp_from_fields(const InterpFields& fields);
InterpFields interp_to_fields(const Interp& interp);

struct KeyError {
    struct BadTime {};
    struct NotAscending {
        double time, previous;
    };
    struct WrongKind {
        ValueKind expected, found;
    };
    struct BadValue {};
    struct BadInterp {
        std::string reason;
    };

    size_t index = 0;
    std::variant<BadTime, NotAscending, WrongKind, BadValue, BadInterp> what;
};
std::string fmt_key_error(const KeyError& error);

Result<void, std::string> check_interp_params(const Interp& interp, ValueKind channel_kind);
Result<void, KeyError> check_key_interps(std::span<const Key> keys, ValueKind channel_kind);

// Times closer together than this are the same.
constexpr double key_time_tolerance = 1e-6;
constexpr double max_key_time = 1e7;
std::optional<size_t> key_index_at_or_before(std::span<const Key> keys, double time);
std::optional<size_t> find_key_at_time(std::span<const Key> keys, double time);

}  // namespace stage
