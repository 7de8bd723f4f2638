/*
 * Checks the keys and curves that animate a module's values and stores them, either in the
 * module's `default_params` or in the `params` of one clip. Both ways go through `read_curves`,
 * which checks each channel against the schema and each key through
 * `validate_motion_channel_keys`. Everything is checked before anything is written, so a refused
 * call leaves its target as it was. The remaining functions separate the values that belong to a
 * clip itself from those of its module, for when a clip is reset or replaced.
 */
#include "composition/motion.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <set>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "composition/values.h"

namespace app {

using namespace stage;

namespace {

using Array = JsonValue::Array;
using Object = JsonValue::Object;

constexpr std::string_view module_curves = "__mivexMotion", clip_curves = "__mivexStudio";
// `is_own` goes by this list: a mark that is missing here would survive a reset and would not be
// carried over to a new form of the clip.
constexpr std::string_view marks[] = {clip_curves, module_curves, "__mivexSolo", "__mivexBlock"};
constexpr std::string_view eases[] = {"hold", "linear", "smooth"};

// Returns the value as a `T`. A value of another type is replaced by an empty `T`, so its old
// content is lost.
template <class T>
T& made(JsonValue& value) {
    if (!value.get<T>()) value = T();
    return *value.get<T>();
}

// ---- Keys

struct KeyValue {
    JsonValue value = 0, data = {};  // as a number, and in its own form if that isn't a number
};

// Returns nothing if the value doesn't fit the field's type, range or options.
std::optional<KeyValue> read_key_value(const JsonValue& field, const JsonValue& value) {
    const std::string_view type = text_at(field, {"field_type"});
    const auto* text = value.get<std::string>();
    if (type == "number") {
        const auto number = read_param_number(value), least = json_at(field, {"min"}).number(),
                   most = json_at(field, {"max"}).number();
        // An empty optional is less than any number. A missing minimum therefore refuses nothing
        // by itself, but a missing maximum would refuse everything without the extra check.
        if (!number || !std::isfinite(*number) || number < least || (most && number > most)) return {};
        return KeyValue{*number};
    }
    if (type == "color") {
        uint32_t color = 0;
        if (!text || text->size() != 7 || text->front() != '#') return {};
        const char* end = text->data() + text->size();
        // Parsing has to reach the end, so all six characters must be hexadecimal digits.
        // "#00FF7f" becomes 65407, while "#-0FF7f" stops at the sign, which unsigned numbers don't
        // accept.
        if (std::from_chars(text->data() + 1, end, color, 16).ptr != end) return {};
        return KeyValue{color, value};
    }
    if (type == "boolean") {
        const bool is_on = value == JsonValue(true) || value == JsonValue("true");
        if (!is_on && value != JsonValue(false) && value != JsonValue("false")) return {};
        return KeyValue{int(is_on), is_on};
    }
    const Array& options = list_at(field, {"options"});
    // Types without a branch above take any text. Only a select is bound to its options.
    if (!text || (type == "select" && std::ranges::find(options, value) == options.end())) return {};
    return KeyValue{0, value};
}

// ---- Curves

SceneAnswer<Array> read_points(const JsonValue& field, std::string_view id, const JsonValue& channel) {
    const auto* given = json_at<Array>(channel, {"points"});
    if (!given) return fail(fill("{}의 points는 배열이어야 해요", id));
    Array points;
    // Lies below the smallest valid time, so that a first key at 0 passes. Later keys must come
    // strictly after the one before.
    double last = -1;
    for (const JsonValue& point : *given) {
        points.push_back(TRY(validate_motion_channel_keys(field, point)));
        const double time = *json_at(points.back(), {"time"}).number();
        if (time <= last) return fail(fill("{}의 키 시간을 중복 없이 오름차순으로 적어 주세요", id));
        last = time;
    }
    return points;
}

// Turns channels into curves in the same order, or fails at the first bad one. Fields without a
// channel are no error here; only `validate_motion_channels` asks for all of them.
SceneAnswer<Array> read_curves(const Array& fields, const JsonValue& channels) {
    const auto* list = channels.get<Array>();
    if (!list) return fail("motion_channels는 배열이어야 해요");
    Array curves;
    std::set<std::string_view> seen;
    for (const JsonValue& channel : *list) {
        const std::string_view id = text_at(channel, {"key"});
        const std::string_view group = trim_white_space(text_at(channel, {"group"}));
        if (is_all_white_space(id) || group.empty()) {
            return fail(fill("{}의 속성 이름과 요소 그룹을 지정해 주세요", id));
        }
        const auto field = std::ranges::find(
            fields, JsonValue(id),
            [](const JsonValue& field) -> const JsonValue& { return json_at(field, {"key"}); });
        if (field == fields.end())
            return fail(fill("motion_channels의 {} 속성이 params_schema에 없어요", id));
        // These names are refused even if the schema declares them. Names with "__" at the start
        // could otherwise clash with the editor's marks.
        if (!seen.insert(id).second || id.starts_with("__") || id == "prototype" || id == "constructor") {
            return fail(fill("중복되거나 사용할 수 없는 모션 키예요: {}", id));
        }
        Array points = TRY(read_points(*field, id, channel));
        curves.push_back(Object{{"id", id},
                                {"group", group},
                                {"kind", "param"},
                                {"dataType", json_at(*field, {"field_type"})},
                                {"points", std::move(points)}});
    }
    return curves;
}

// ---- Values that belong to the clip

bool is_own(std::string_view name) {
    return is_element_value(name) || std::ranges::find(marks, name) != std::end(marks);
}

}  // namespace

// Such a name consists of "el_", a "d" or "g" with the number of the element, "__" and the property.
bool is_element_value(std::string_view name) {
    // For "el_d3__color", "d3__color" is left after the prefix. The number itself isn't checked,
    // so "el_d__color" counts as well, but "el_x1__color" doesn't.
    if (!name.starts_with("el_")) return false;
    name.remove_prefix(3);
    return (name.starts_with('d') || name.starts_with('g')) && name.contains("__");
}

SceneAnswer<JsonValue> validate_motion_channel_keys(const JsonValue& field, const JsonValue& key) {
    const std::string_view id = text_at(field, {"key"}), type = text_at(field, {"field_type"});
    const auto time = json_at(key, {"time"}).number();
    if (!time || *time < 0 || !std::isfinite(*time)) {
        return fail(fill("{}: 키의 time은 0 이상의 초 단위 숫자여야 해요", id));
    }
    std::string_view ease = text_at(key, {"ease"});
    if (std::ranges::find(eases, ease) == std::end(eases))
        return fail(fill("{} 키의 ease를 확인해 주세요\nease 에 쓸 수 있는 것: {}", id, join(eases, " · ")));
    // Only numbers and colors have values in between, so other types jump from key to key. The
    // given ease was checked before, so a wrong one is refused for these types too.
    if (type != "number" && type != "color") ease = "hold";
    const auto value = read_key_value(field, json_at(key, {"value"}));
    if (!value) {
        return fail(fill("{} · {}초 키의 값이 {} 형식 또는 범위에 맞지 않아요", id, *time, type));
    }
    Object stored = {{"time", *time}, {"ease", ease}, {"value", value->value}};
    // The value of a number is complete in itself. For other types `data` keeps what was given,
    // since texts and choices would otherwise be lost behind the value 0.
    if (type != "number") stored["data"] = value->data;
    return stored;
}

SceneAnswer<void> validate_motion_channels(Object& module, const JsonValue& channels) {
    const JsonValue* schema = module.get("params_schema");
    if (channels.get<Array>() && (!schema || !schema->get<Array>())) return fail("params_schema가 없어요");
    const Array fields = schema && schema->get<Array>() ? *schema->get<Array>() : Array();
    Array curves = TRY(read_curves(fields, channels));
    // Every value needs a curve, also one that doesn't move: that one has an empty list of points.
    for (const JsonValue& field : fields) {
        const std::string_view key = text_at(field, {"key"});
        if (std::ranges::none_of(curves,
                                 [&](const JsonValue& curve) { return text_at(curve, {"id"}) == key; })) {
            return fail(fill(
                "motion_channels에 {} 속성이 빠졌어요. 정적인 값은 points를 빈 배열로 적어 주세요", key));
        }
    }
    // Replaces all earlier curves of the module but keeps its other defaults.
    made<Object>(module["default_params"])[module_curves] =
        Object{{"version", 1}, {"curves", std::move(curves)}};
    return {};
}

SceneAnswer<void> normalize_node_motion_channels(JsonValue& params, const JsonValue& channels,
                                                 const JsonValue* module) {
    // Null or an empty list means that there is nothing to store, so no module is needed and
    // existing curves stay.
    if (channels.get<std::nullptr_t>() || channels == JsonValue(Array())) return {};
    if (!module) return fail("속성을 편집할 모듈이 없어요");
    Array curves = TRY(read_curves(list_at(*module, {"params_schema"}), channels));
    Object& own = made<Object>(made<Object>(params)[clip_curves]);
    Array& merged = made<Array>(own["curves"]);
    for (JsonValue& curve : curves) {
        // Only curves of the kind "param" give way. Others with the same id stay, as do curves of
        // values that no channel names. The new curves go to the end of the list.
        std::erase_if(merged, [&](const JsonValue& old) {
            return text_at(old, {"kind"}) == "param" && json_at(old, {"id"}) == json_at(curve, {"id"});
        });
        merged.push_back(std::move(curve));
    }
    own["version"] = 1;
    return {};
}

bool has_value_keys(const JsonValue& params, const JsonValue& module, std::string_view key) {
    // A clip may have its own copy of the module's curves in its `params`. It then counts instead
    // of the module's defaults, even for values that it has no curve for.
    const JsonValue* moving = json_at(params, {module_curves}).get<Object>()
                                  ? &json_at(params, {module_curves})
                                  : &json_at(module, {"default_params", module_curves});
    for (const JsonValue* set : {&json_at(params, {clip_curves}), moving}) {
        for (const JsonValue& curve : list_at(*set, {"curves"})) {
            // The first curve for the value decides. A clip's curve without points therefore hides
            // the keys of the module.
            if (text_at(curve, {"kind"}) == "param" && text_at(curve, {"id"}) == key)
                return !list_at(curve, {"points"}).empty();
        }
    }
    return false;
}

// Values that aren't the clip's own stay untouched, and ordinary defaults such as a speed are not
// filled in. Without a module, the own values are just removed.
void reset_node_override_params(JsonValue& params, const JsonValue* module) {
    Object kept;
    for (auto& [name, value] : made<Object>(params)) {
        if (!is_own(name)) kept.insert_or_assign(name, std::move(value));
    }
    const auto* defaults = module ? json_at<Object>(*module, {"default_params"}) : nullptr;
    for (const auto& [name, value] : defaults ? *defaults : Object()) {
        if (is_own(name)) kept.insert_or_assign(name, value);
    }
    params = std::move(kept);
}

// Own values of the old clip win over those of the new one, and all its other values stay. Missing
// `params` are created only if there is something to carry over.
void carry_over_node_overrides(Object& clip, const JsonValue& old) {
    if (json_at(clip, {"module_id"}) != json_at(old, {"module_id"})) return;
    const auto* params = json_at<Object>(old, {"params"});
    for (const auto& [name, value] : params ? *params : Object()) {
        if (is_own(name)) made<Object>(clip["params"]).insert_or_assign(name, value);
    }
}

}  // namespace app
