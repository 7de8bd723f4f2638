// Rows as JSON objects and back, by one table of columns for both.
#pragma once

#include <span>

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

enum class ColumnKind : uint8_t {
    Text,
    OptionalText,  // the member is missing where the column is NULL
    TextOrNull,
    Whole,
    Number,
    List,        // JSON text; [] when it can't be read
    Object,      // the same; {}
    ListOrNull,  // the same; null
};
struct JsonColumn {
    std::string_view name;  // of column and member
    ColumnKind kind = ColumnKind::Text;
};
using JsonColumns = std::span<const JsonColumn>;

// "a, b, c"
std::string column_list(JsonColumns columns);

// From the row's value at `first` on. Only a value that the column's kind can't hold fails.
VideoAnswer<stage::JsonValue::Object> read_json_row(JsonColumns columns, const SqlRow& row, size_t first = 0);
// All rows of "SELECT columns" with `rest` behind it.
VideoAnswer<std::vector<stage::JsonValue>> read_json_rows(Database& database, JsonColumns columns,
                                                          std::string_view rest,
                                                          const std::vector<SqlValue>& values = {});

// What a member of another kind, or none, is stored as: nothing, 0, or null as text.
SqlValue column_value(ColumnKind kind, const stage::JsonValue& member);
// `values` stand before the object's own, in the columns `names`.
VideoAnswer<void> insert_json_row(Database& database, std::string_view table, std::string_view names,
                                  std::vector<SqlValue> values, JsonColumns columns,
                                  const stage::JsonValue& object, std::string_view on_conflict = {});

}  // namespace app
