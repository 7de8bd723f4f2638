/*
 * Converts single values between SQLite and JSON, and builds the SELECT and INSERT statements
 * around them. Reading is strict about types: a value that doesn't fit its column's kind fails the
 * whole row, and with it the whole query. Broken JSON text is milder and only yields a substitute.
 * Writing accepts anything and replaces what doesn't fit.
 */
#include "video_store/json_rows.h"

#include <cmath>

#include "base/json/member.h"
#include "base/message.h"

namespace app {

using namespace stage;

namespace {

template <class T>
std::optional<JsonValue> plain(const SqlValue& value) {
    T read{};
    return read_value(value, read) ? std::optional(JsonValue(std::move(read))) : std::nullopt;
}

// Nothing means that the column holds no text at all, which the caller reports as an error.
// `otherwise` is only for text that isn't JSON.
std::optional<JsonValue> parsed(const SqlValue& value, JsonValue otherwise) {
    const auto* text = std::get_if<std::string>(&value);
    if (!text) return std::nullopt;
    auto json = parse_json(*text);
    return json ? *std::move(json) : std::move(otherwise);
}

// Returns nothing for a value of the wrong type. A JSON null is a proper result and must not be
// confused with that.
std::optional<JsonValue> read_column(ColumnKind kind, const SqlValue& value) {
    const bool is_null = std::holds_alternative<std::monostate>(value);
    switch (kind) {
        case ColumnKind::Text:
            return plain<std::string>(value);
        case ColumnKind::OptionalText:
        case ColumnKind::TextOrNull:
            return is_null ? JsonValue() : plain<std::string>(value);
        case ColumnKind::Whole:
            return plain<int64_t>(value);
        case ColumnKind::Number: {
            double number = 0;
            if (!read_value(value, number)) return std::nullopt;
            // SQLite can store infinity, but JSON has no number for it.
            return std::isfinite(number) ? JsonValue(number) : JsonValue();
        }
        case ColumnKind::List:
            return parsed(value, JsonValue::Array());
        case ColumnKind::Object:
            return parsed(value, JsonValue::Object());
        case ColumnKind::ListOrNull:
            return is_null ? JsonValue() : parsed(value, nullptr);
    }
    return std::nullopt;
}

}  // namespace

// The names go into the SQL unquoted, so they must be plain column names from the program itself.
std::string column_list(JsonColumns columns) {
    std::string list;
    for (const JsonColumn& column : columns) {
        if (!list.empty()) list += ", ";
        list += column.name;
    }
    return list;
}

// The row must have at least `first` + `columns.size()` values. An error names the position in the
// row: with `first` 2, a wrong sixth column is reported as 7, counted from 0.
VideoAnswer<JsonValue::Object> read_json_row(JsonColumns columns, const SqlRow& row, size_t first) {
    JsonValue::Object object;
    object.reserve(columns.size());
    for (size_t i = 0; i < columns.size(); ++i) {
        auto value = read_column(columns[i].kind, row[first + i]);
        if (!value) return fail(wrong_column(first + i));
        if (columns[i].kind == ColumnKind::OptionalText && *value == JsonValue()) continue;
        object[columns[i].name] = *std::move(value);
    }
    return object;
}

VideoAnswer<std::vector<JsonValue>> read_json_rows(Database& database, JsonColumns columns,
                                                   std::string_view rest,
                                                   const std::vector<SqlValue>& values) {
    std::vector<JsonValue> objects;
    const std::string statement = fill("SELECT {} {}", column_list(columns), rest);
    for (const SqlRow& row : TRY(query_videos(database, statement, values))) {
        objects.push_back(TRY(read_json_row(columns, row)));
    }
    return objects;
}

SqlValue column_value(ColumnKind kind, const JsonValue& member) {
    const auto* text = member.get<std::string>();
    switch (kind) {
        case ColumnKind::Text:
            return text ? *text : std::string();
        case ColumnKind::OptionalText:
        case ColumnKind::TextOrNull:
            return text ? SqlValue(*text) : SqlValue();
        case ColumnKind::Whole:
            return whole_at(member, {});
        case ColumnKind::Number:
            return member.number().value_or(0);
        case ColumnKind::ListOrNull:
            return member.get<JsonValue::Array>() ? SqlValue(json_text(member)) : SqlValue();
        case ColumnKind::List:
        case ColumnKind::Object:
            break;
    }
    // A missing member is null here, so the column gets the text null and not an SQL NULL, which
    // couldn't be read back as a list.
    return json_text(member);
}

VideoAnswer<void> insert_json_row(Database& database, std::string_view table, std::string_view names,
                                  std::vector<SqlValue> values, JsonColumns columns, const JsonValue& object,
                                  std::string_view on_conflict) {
    for (const JsonColumn& column : columns) {
        values.push_back(column_value(column.kind, json_at(object, {column.name})));
    }
    // At least one value is needed, as ?1 is always there. An ID, an index and three columns give
    // "?1, ?2, ?3, ?4, ?5".
    std::string places = "?1";
    for (size_t i = 2; i <= values.size(); ++i) places += fill(", ?{}", i);
    // The values given by the caller come first, so `names` must stand before the object's
    // columns. Without names the comma is left out as well.
    TRY(query_videos(database,
                     fill("INSERT INTO {} ({}{}{}) VALUES ({}) {}", table, names, names.empty() ? "" : ", ",
                          column_list(columns), places, on_conflict),
                     values));
    return {};
}

}  // namespace app
