/*
 * Turns tool answers and errors into text and shortens what exceeds max_reply_bytes. An error is
 * rebuilt from its main members. An answer first gets its labels cut if its row asks for that. If
 * it is still too long, an answer with changes loses their list, and one without them becomes an
 * error whose hint says how to ask for less.
 */
#include "stage_session/reply.h"

#include <array>

#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

std::string stage_error_reply_text(const ToolError& error) {
    std::string text = error.text();
    if (text.size() <= max_reply_bytes) return text;
    const JsonValue* hint = error.json.get("hint");
    const std::string* told = hint ? hint->get<std::string>() : nullptr;
    const std::string_view code = error.detail("code");
    // Details other than the code, message, hint and index are dropped here. An error without a
    // code gets "invalid".
    ToolError shorter =
        tool_error(code.empty() ? "invalid" : code, truncate_chars(error.detail("message"), 1024),
                   told ? *told : "stage_summary로 상태를 확인하세요.");
    shorter.json["truncated"] = true;
    if (const JsonValue* index = error.json.get("index")) shorter.json["index"] = *index;
    return shorter.text();
}

namespace {

// In the order of TooLong.
constexpr std::array<std::string_view, 3> too_long_hints = {
    "stage_summary로 나누어 읽고 레이어 또는 부품 ID로 stage_get을 호출하세요. 긴 키는 include_keys=false 후 "
    "stage_keys로 구간을 지정하세요.",
    "limit을 줄이고 next_offset으로 이어 읽으세요.",
    "stage_help는 op로, stage_props는 kind로 좁히세요. 부품은 limit을 줄이거나 part_kind를 지정하세요.",
};

// The reply must contain "changes", because the result of get is used without a test. Other
// missing members become null.
JsonValue::Object without_changes(const JsonValue::Object& reply) {
    auto member = [&](std::string_view name) {
        const JsonValue* found = reply.get(name);
        return found ? *found : JsonValue();
    };
    const auto* changes = reply.get("changes")->get<JsonValue::Array>();
    return {{"revision", member("revision")},
            {"path", member("path")},
            {"dirty", member("dirty")},
            {"change_count", changes ? JsonValue(changes->size()) : JsonValue()},
            {"truncated", true},
            {"hint", "적용했습니다. stage_summary 후 레이어 ID로 stage_get을 호출하세요."}};
}

}  // namespace

ToolResult<std::string> stage_reply_text(const ToolRow& row, JsonValue value) {
    auto* object = value.get<JsonValue::Object>();
    for (std::string_view name : {"undo", "redo"}) {
        JsonValue* label = object && row.cuts_labels ? object->get(name) : nullptr;
        const std::string* text = label ? label->get<std::string>() : nullptr;
        // The new string is complete before the assignment replaces the one that `text` points
        // into.
        if (text) *label = std::string(truncate_chars(*text, 128));
    }
    std::string text = json_text(value);
    if (text.size() <= max_reply_bytes) return text;
    // Changes come from a request that has already been applied, so the answer is shortened and
    // not turned into an error.
    if (object && object->contains("changes")) return json_text(without_changes(*object));
    return fail(tool_error("response_too_large", fill("결과가 {}바이트를 초과했습니다.", max_reply_bytes),
                           too_long_hints[size_t(row.too_long)]));
}

}  // namespace app
