#include "stage_mcp/tools/arguments.h"

#include "base/message.h"
#include "base/text/number_text.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr uint64_t max_page = 100;

ToolResult<uint64_t> read_count(const JsonValue::Object& args, std::string_view key, uint64_t fallback) {
    const JsonValue* value = args.get(key);
    if (!value) return fallback;
    if (auto number = whole_number(value)) return *number;
    return fail(shape_error(fill("{}에는 0 이상의 정수를 적으세요.", key)));
}

}  // namespace

void read_written_revision(JsonValue::Object& args) {
    JsonValue* revision = args.get("base_revision");
    const auto* text = revision ? revision->get<std::string>() : nullptr;
    const auto number = text ? parse_integer(*text) : std::nullopt;
    if (number && *number >= 0) *revision = *number;
}

ToolResult<Paging> read_paging(const JsonValue::Object& args) {
    Paging paging;
    paging.offset = TRY(read_count(args, "offset", 0));
    paging.limit = TRY(read_count(args, "limit", max_page));
    if (paging.limit >= 1 && paging.limit <= max_page) return paging;
    return fail(shape_error(fill("limit은 1~{}입니다.", max_page)));
}

JsonValue next_offset(uint64_t end, uint64_t total) {
    return end < total ? JsonValue(end) : JsonValue();
}

JsonValue with_reply_header(JsonValue::Object result, const DocumentSnapshot& snapshot) {
    auto text_or_null = [](const std::string* text) { return text ? JsonValue(*text) : JsonValue(); };
    const std::string file = snapshot.file ? snapshot.file->filename().native() : "";
    result["revision"] = snapshot.revision;
    result["path"] = text_or_null(!file.empty() && is_utf8(file) ? &file : nullptr);
    result["dirty"] = snapshot.dirty;
    result["undo"] = text_or_null(snapshot.undo_label());
    result["redo"] = text_or_null(snapshot.redo_label());
    if (result.contains("document")) {
        JsonValue::Array labels(snapshot.history.begin(), snapshot.history.end());
        result["history"] = JsonValue::Object{{"labels", std::move(labels)}, {"index", snapshot.undo_count}};
    }
    return result;
}

ToolResult<double> read_time(const JsonValue* value, double fallback) {
    if (!value) return fallback;
    const std::optional<double> time = value->number();
    if (time && *time >= 0 && *time <= 86400) return *time;
    return fail(shape_error("시각은 0~86400초입니다."));
}

}  // namespace app
