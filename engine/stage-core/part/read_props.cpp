/*
 * Copies a part's properties into variables of the caller. The type of each target pointer selects
 * the reader, and TRY hands the first error straight back. Vectors are not stored as such but put
 * together from one number per axis.
 */
#include "stage-core/part/read_props.h"

#include "base/match.h"

namespace stage {

namespace {

using Done = Result<void, PartPropError>;

Done read_axes(const PartNode& part, std::string_view name, std::initializer_list<double*> axes) {
    std::string path = std::string(name) + ".x";
    for (double* axis : axes) {
        *axis = TRY(part_prop_number(part, path));
        // Steps the last letter from x to y to z, so the axes must be passed in that order, three
        // at most.
        ++path.back();
    }
    return {};
}

// Converts explicitly, since a double may go to a float and a text view into a string of its own.
// On an error the target stays untouched.
template <class T, class Value>
Done put(T* to, Result<Value, PartPropError> value) {
    *to = T(TRY(std::move(value)));
    return {};
}

}  // namespace

Result<Point, PartPropError> read_vec2_prop(const PartNode& part, std::string_view name) {
    Point point;
    TRY(read_axes(part, name, {&point.x, &point.y}));
    return point;
}

Result<Vec3, PartPropError> read_prop_vector(const PartNode& part, std::string_view name) {
    Vec3 vector;
    TRY(read_axes(part, name, {&vector.x, &vector.y, &vector.z}));
    return vector;
}

Result<void, PartPropError> read_part_props(const PartNode& part, std::initializer_list<PropTarget> props) {
    // After an error, earlier targets already have their new values and later ones keep the old.
    for (const PropTarget& prop : props) {
        TRY(match(
            prop.to, [&](double* to) { return put(to, part_prop_number(part, prop.name)); },
            [&](float* to) { return put(to, part_prop_number(part, prop.name)); },
            [&](uint32_t* to) { return put(to, part_prop_count(part, prop.name)); },
            [&](bool* to) { return put(to, part_prop_bool(part, prop.name)); },
            [&](Rgba* to) { return put(to, part_prop_color(part, prop.name)); },
            [&](std::string* to) { return put(to, part_prop_text(part, prop.name)); },
            [&](Point* to) { return put(to, read_vec2_prop(part, prop.name)); },
            [&](Vec3* to) { return put(to, read_prop_vector(part, prop.name)); }));
    }
    return {};
}

}  // namespace stage
