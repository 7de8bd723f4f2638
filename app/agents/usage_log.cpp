/*
 * Turns a JSON record into one row of the table claude_calls. A table of names and converters
 * picks each member from the record and makes a database value of it, and the values are then
 * bound to the numbered placeholders of a single INSERT. A database fault comes back as a text.
 */
#include "agents/usage_log.h"

#include "agents/question/answers.h"
#include "base/message.h"

namespace app {

using namespace stage;

namespace {

SqlValue as_text(const JsonValue& value) {
    return std::string(text_at(value, {}));
}
// Keeps "no error" apart from an empty error text: what isn't a string becomes NULL.
SqlValue as_text_or_null(const JsonValue& value) {
    return value.get<std::string>() ? as_text(value) : SqlValue();
}
SqlValue as_count(const JsonValue& value) {
    return whole_at(value, {});
}
SqlValue as_number(const JsonValue& value) {
    return value.number().value_or(0);
}
// Stored as 1 or 0.
SqlValue as_flag(const JsonValue& value) {
    return int64_t(flag_at(value, {}));
}

// The order must match the INSERT below, since values are bound by position: the first entry,
// "job", fills ?1 and so job_id, and the 18th, "created_at", fills ?18.
constexpr struct {
    std::string_view name;
    SqlValue (*convert)(const JsonValue&);
} columns[] = {
    {"job", as_text},           {"step", as_text},         {"label", as_text},        {"via", as_text},
    {"requested", as_text},     {"model", as_text},        {"input", as_count},       {"output", as_count},
    {"cache_read", as_count},   {"cache_write", as_count}, {"web_search", as_count},  {"web_fetch", as_count},
    {"cost", as_number},        {"turns", as_count},       {"duration_ms", as_count}, {"web", as_flag},
    {"error", as_text_or_null}, {"created_at", as_count},
};

}  // namespace

Result<void, std::string> log_ai_call(Database& database, const JsonValue& record) {
    std::vector<SqlValue> values;
    for (const auto& column : columns) values.push_back(column.convert(json_at(record, {column.name})));
    const auto done = database.query(
        "INSERT INTO claude_calls (job_id, step, label, via, requested, model, input, output, "
        "cache_read, cache_write, web_search, web_fetch, cost, turns, duration_ms, web, error, created_at) "
        "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17, ?18)",
        values);
    if (!done) return fail(fill("DB 오류: {}", done.error()));
    return {};
}

}  // namespace app
