// Converts rows to JSON objects and back, using the same table of columns.
#pragma once

#include <span>

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

enum class ColumnKind : uint8_t {
    Text,
    OptionalText,  // the member is missing if the column is NULL
    TextOrNull,
    Whole,
    Number,
    List,        // JSON text; [] if it can't be read
    Object,      // JSON text; {} if it can't be read
    ListOrNull,  // JSON text; null if it can't be read
};
struct JsonColumn {
    std::string_view name;  // of the column and the member
    ColumnKind kind = ColumnKind::Text;
};
using JsonColumns = std::span<const JsonColumn>;

// Returns the columns' names as in "a, b, c".
std::string column_list(JsonColumns columns);

// Reads the values from `first` on. Fails only if a column can't have such a value.
VideoAnswer<stage::JsonValue::Object> read_json_row(JsonColumns columns, const SqlRow& row, size_t first = 0);
// Runs "SELECT columns", followed by `rest`, and returns all rows.
VideoAnswer<std::vector<stage::JsonValue>> read_json_rows(Database& database, JsonColumns columns,
                                                          std::string_view rest,
                                                          const std::vector<SqlValue>& values = {});

// Returns the value to be stored. Missing and invalid members become NULL, 0 or the text null.
SqlValue column_value(ColumnKind kind, const stage::JsonValue& member);
// `values` are for the columns `names`, which come before those of the object.
VideoAnswer<void> insert_json_row(Database& database, std::string_view table, std::string_view names,
                                  std::vector<SqlValue> values, JsonColumns columns,
                                  const stage::JsonValue& object, std::string_view on_conflict = {});

}  // namespace app
