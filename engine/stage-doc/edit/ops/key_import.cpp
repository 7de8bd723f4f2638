// Imports keys from tables of times and values.
#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/edit/csv.h"
#include "stage-doc/edit/ops/ops.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

struct Row {
    double time = 0, value = 0;
};
// The two arrays run in parallel: the index of a name here selects the member to fill in
// column_members.
constexpr std::string_view columns[] = {"time", "value"};
constexpr double Row::*column_members[] = {&Row::time, &Row::value};

// These errors are the texts to show.

constexpr JsonMember row_members[] = {
    json_member<&Row::time>("time", Required),
    json_member<&Row::value>("value", Required),
};
constexpr JsonRecord row_record = {"Row", row_members};
constexpr JsonForm<Row> row_form = record_or_array_form<Row>(row_record);

// Scanning and reading both report an offset into the text on failure, which the helper turns into
// a place in the message.
Result<std::vector<Row>, std::string> read_json_rows(std::string_view data) {
    auto placed = [&](std::string_view message, size_t end) {
        return fail(message_at(message, json_place(data, end)));
    };
    auto tree = scan_json(data);
    if (!tree) return placed(tree.error().message, tree.error().end);
    auto rows = read_json(*tree, 0, JsonDialect::Command, list_of<row_form>);
    if (!rows) return placed(rows.error().message, rows.error().end);
    return *std::move(rows);
}

// Fields are matched by the header's names, so the columns may come in either order: under
// "value,time" the record "1,2" gives time 2 and value 1. Unknown, repeated and missing columns
// are refused.
Result<Row, std::string> read_csv_row(const CsvRecord& header, const CsvRecord& record) {
    Row row;
    bool seen[std::size(columns)] = {};
    for (size_t i = 0; i < header.fields.size(); ++i) {
        // When the name isn't found, the search returns the end of the array, so the index equals
        // the number of columns.
        size_t column = size_t(std::ranges::find(columns, header.fields[i]) - columns);
        if (column == std::size(columns)) return fail(unknown_field(header.fields[i], columns));
        if (seen[column]) return fail(duplicate_field(columns[column]));
        seen[column] = true;
        // Header and record are walked by the same index, so a record needs a field for each one
        // in the header.
        std::optional<double> number = parse_number(record.fields[i]);
        if (!number) return fail(fill("field {}: invalid float literal", i));
        row.*column_members[column] = *number;
    }
    for (size_t column = 0; column < std::size(columns); ++column) {
        if (!seen[column]) return fail(missing_field(columns[column]));
    }
    return row;
}

Result<std::vector<Row>, std::string> read_csv_rows(std::string_view data) {
    std::vector<CsvRecord> records = TRY(parse_csv(data));
    std::vector<Row> rows;
    for (const CsvRecord& record : records) {
        // Record 0 holds the column names and gives no row. front() is reached only inside the
        // loop, so an empty list of records does no harm and gives no rows.
        if (record.number == 0) continue;  // the header
        auto row = read_csv_row(records.front(), record);
        if (!row) {
            return fail(fill("CSV deserialize error: record {} (line: {}, byte: {}): {}", record.number,
                             record.line, record.byte, row.error()));
        }
        rows.push_back(*row);
    }
    return rows;
}

Result<std::vector<Key>, std::string> parse_key_rows(DataFormat format, std::string_view data) {
    while (data.starts_with("\ufeff")) data.remove_prefix(std::string_view("\ufeff").size());
    std::vector<Row> rows = TRY(format == DataFormat::Json ? read_json_rows(data) : read_csv_rows(data));
    // Without this an import with no rows would go on to SetChannel with an empty list and wipe
    // the channel.
    if (rows.empty()) return fail(std::string("키로 만들 행이 없다"));
    std::vector<Key> keys;
    for (const Row& row : rows) {
        // Rows must ascend by more than the tolerance; they aren't sorted here. The first row has
        // nothing to follow.
        bool follows = keys.empty() || row.time - keys.back().time > key_time_tolerance;
        // The magnitude test is negated so that NaN fails it as well.
        if (!is_document_time(row.time) || !(std::abs(row.value) <= max_magnitude) || !follows) {
            // Each earlier row has added one key, so the count plus one is this row's number: with
            // two keys made so far, the text names row 3.
            return fail(fill("데이터 {}번째 행의 시간 순서 또는 값이 잘못되었다", keys.size() + 1));
        }
        // The table has only times and values, so each key gets linear interpolation and broken
        // tangents.
        keys.push_back({row.time, row.value, interp::Linear(), Tangent::Broken});
    }
    return keys;
}

}  // namespace

template <>
EditResult run_command(CommandContext& context, const command::ImportKeys& command) {
    auto keys = parse_key_rows(command.format, command.data);
    if (!keys) return fail(edit_error::Invalid{command.path.target, std::move(keys).error()});
    // Handing over to SetChannel means that imported keys replace the whole channel and pass the
    // same checks of path, time and value as typed ones.
    return run_command(context, command::SetChannel{command.path, *std::move(keys)});
}

}  // namespace stage
