/*
 * Converts between two ways to tell a clip's place: bounds in per cent of the picture, and a
 * `transform` whose offsets are pixels from the picture's middle. with_seen_bounds goes from the
 * transform to bounds, for readers; settle_bounds goes from bounds to a transform, for edits.
 * Slots and modules apply their transforms differently, so both functions look at the `module_id`
 * first. They work on copies and leave the composition as it is.
 */
#include "composition/slots.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/text/unicode.h"
#include "composition/editor_scene.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

namespace {

constexpr std::string_view slot_module = "wireframe-slot-box";

double number_at(const JsonValue& value, JsonPath path, double otherwise = 0) {
    return json_at(value, path).number().value_or(otherwise);
}

// In per cent of the picture.
struct Bounds {
    double x, y, width, height;
};
// Each side is filled in on its own: {"xPct": 20} keeps the usual y, width and height.
Bounds read_bounds(const JsonValue& value, const Bounds& usual = {0, 0, 100, 100}) {
    return {number_at(value, {"xPct"}, usual.x), number_at(value, {"yPct"}, usual.y),
            number_at(value, {"wPct"}, usual.width), number_at(value, {"hPct"}, usual.height)};
}
Object write_bounds(const Bounds& at) {
    return {{"xPct", at.x}, {"yPct", at.y}, {"wPct", at.width}, {"hPct", at.height}};
}

struct Size {
    double width, height;
};

// Returns where a slot is seen. Users may have moved it, which only its `transform` tells.
Bounds bounds_of_slot(const JsonValue& slot, const Size& picture) {
    // A slot's `params` come first, then its `gizmo_bounds`, then the full picture.
    const Bounds own = read_bounds(json_at(slot, {"params"}), read_bounds(json_at(slot, {"gizmo_bounds"})));
    const JsonValue& moved = json_at(slot, {"transform"});
    const double wide = number_at(moved, {"scaleX"}, 1), high = number_at(moved, {"scaleY"}, 1);
    // Scaling goes about the picture's middle, at 50 per cent, and the offset is added after it.
    // With x 20, width 40, scaleX 0.5 and an offset of 108 pixels in 1080, the left side is at 50
    // - 15 + 10 = 45 and the width is 20.
    return {50 + (own.x - 50) * wide + number_at(moved, {"x"}) / picture.width * 100,
            50 + (own.y - 50) * high + number_at(moved, {"y"}) / picture.height * 100, own.width * wide,
            own.height * high};
}

// The same for a module, whose `transform` was made from its bounds.
Bounds bounds_of_module(const JsonValue& clip, const Size& picture) {
    const Bounds own = read_bounds(json_at(clip, {"gizmo_bounds"}));
    const JsonValue& moved = json_at(clip, {"transform"});
    // Without `widthPct` the transform doesn't tell the size, so the stored bounds are used.
    if (!json_at(moved, {"widthPct"}).number()) return own;
    const double width = number_at(moved, {"widthPct"}) * number_at(moved, {"scaleX"}, 1),
                 height = number_at(moved, {"heightPct"}, own.height) * number_at(moved, {"scaleY"}, 1);
    // The offset places the module's middle, so half of its scaled size is taken off.
    return {50 + number_at(moved, {"x"}) / picture.width * 100 - width / 2,
            50 + number_at(moved, {"y"}) / picture.height * 100 - height / 2, width, height};
}

Size picture_size(const JsonValue& composition) {
    return {number_at(composition, {"width"}, 1080), number_at(composition, {"height"}, 1920)};
}

// Returns the `transform` of a clip that fills the bounds.
Object transform_in(const Bounds& at, const Size& picture) {
    // The inverse of bounds_of_module. With x 10 and width 40 in 1080 pixels, the middle is at 30
    // per cent and the offset is -216. Read back, that is 50 - 20 - 20 = 10.
    return {{"x", (at.x + at.width / 2 - 50) / 100 * picture.width},
            {"y", (at.y + at.height / 2 - 50) / 100 * picture.height},
            {"widthPct", at.width},
            {"heightPct", at.height},
            {"scaleX", 1},
            {"scaleY", 1}};
}

// Members that the caller gave win; the object is made if there is none.
void add_missing(JsonValue& args, std::string_view name, const Object& members) {
    Object& given = made_member<Object>(args, name);
    for (const auto& [member, value] : members) {
        if (!given.contains(member)) given[member] = value;
    }
}

}  // namespace

JsonValue with_seen_bounds(const JsonValue& composition, JsonValue clip) {
    const JsonValue& own = json_at(clip, {"gizmo_bounds"});
    if (!own.get<Object>()) return clip;
    const Size picture = picture_size(composition);
    const bool is_slot = text_at(clip, {"module_id"}) == slot_module;
    Object seen = write_bounds(is_slot ? bounds_of_slot(clip, picture) : bounds_of_module(clip, picture));
    const Object known = write_bounds(read_bounds(own));
    // Both objects come from write_bounds, so their members line up. The tolerance keeps rounding
    // on the way through pixels from looking like a move.
    const bool moved = !std::ranges::equal(seen, known, [](const auto& a, const auto& b) {
        return std::abs(*a.second.number() - *b.second.number()) < 0.01;
    });
    if (!moved) return clip;
    for (auto& [name, value] : seen) value = std::round(*value.number() * 100) / 100;
    made_member<Object>(clip, "gizmo_bounds") = std::move(seen);
    return clip;
}

JsonValue settle_bounds(const JsonValue& composition, JsonValue args) {
    const std::string_view id = trim_white_space(text_at(args, {"track_id"}));
    const JsonValue* known = find_by_id(list_at(composition, {"tracks"}), id);
    // Stays null for a new clip. It is then no slot, and its missing bounds are those of the full
    // picture.
    const JsonValue clip = known ? *known : JsonValue();
    const bool was_slot = text_at(clip, {"module_id"}) == slot_module,
               is_slot = text_at(args, {"module_id"}, text_at(clip, {"module_id"})) == slot_module;
    // A copy, because `args` is changed below.
    const JsonValue given = json_at(args, {"gizmo_bounds"});
    if (is_slot) {
        // bounds_of_slot reads `params` first, so the new bounds must be there too.
        if (const auto* bounds = given.get<Object>()) add_missing(args, "params", *bounds);
        return args;
    }
    if (!given.get<Object>() && !was_slot) return args;

    const Size picture = picture_size(composition);
    // Sides that the edit leaves out are taken from where the clip is seen now, so a moved clip
    // doesn't jump back.
    const Bounds bounds =
        read_bounds(given, was_slot ? bounds_of_slot(clip, picture) : bounds_of_module(clip, picture));
    made_member<Object>(args, "gizmo_bounds") = write_bounds(bounds);
    add_missing(args, "transform", transform_in(bounds, picture));
    if (!was_slot) return args;
    // patch_clip clears old values only if the edit has `params`, so an empty object is made where
    // there is none. Otherwise the slot's values would stay with the module.
    add_missing(args, "params", {});
    Object& members = *args.get<Object>();
    members["replace_params"] = true;  // a module has other values
    // Slots are usually called "[WF] …".
    const std::string_view label = text_at(clip, {"label"}), title = text_at(clip, {"params", "slotTitle"});
    // "[WF] Hook" over the title "Hook" becomes "Hook". A label that doesn't end with the title
    // was chosen by someone and stays.
    const bool is_usual = !title.empty() && label.starts_with('[') && label.ends_with(title);
    if (is_usual && !members.contains("label")) members["label"] = title;
    return args;
}

}  // namespace app
