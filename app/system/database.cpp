#include "system/database.h"

#include <sqlite3.h>

#include <chrono>

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

constexpr auto max_wait = 5s;  // for others who write

std::string error_text(sqlite3* connection) {
    return sqlite3_errmsg(connection);
}

void bind(sqlite3_stmt* statement, int place, const SqlValue& value) {
    if (const auto* whole = std::get_if<int64_t>(&value)) {
        sqlite3_bind_int64(statement, place, *whole);
    } else if (const auto* number = std::get_if<double>(&value)) {
        sqlite3_bind_double(statement, place, *number);
    } else if (const auto* text = std::get_if<std::string>(&value)) {
        sqlite3_bind_text64(statement, place, text->data(), text->size(), SQLITE_STATIC, SQLITE_UTF8);
    } else if (const auto* blob = std::get_if<SqlBlob>(&value)) {
        sqlite3_bind_blob64(statement, place, blob->bytes.data(), blob->bytes.size(), SQLITE_STATIC);
    }
}

SqlValue column(sqlite3_stmt* statement, int place) {
    const auto bytes = [&](const void* data) {
        return std::string(static_cast<const char*>(data), size_t(sqlite3_column_bytes(statement, place)));
    };
    switch (sqlite3_column_type(statement, place)) {
        case SQLITE_INTEGER:
            return sqlite3_column_int64(statement, place);
        case SQLITE_FLOAT:
            return sqlite3_column_double(statement, place);
        case SQLITE_TEXT:
            return bytes(sqlite3_column_text(statement, place));
        case SQLITE_BLOB: {
            const void* data = sqlite3_column_blob(statement, place);
            return data ? SqlBlob{bytes(data)} : SqlBlob();
        }
        default:
            return std::monostate();
    }
}

}  // namespace

void Database::Close::operator()(sqlite3* connection) const {
    sqlite3_close_v2(connection);
}

Result<Database, std::string> Database::open(const std::filesystem::path& path) {
    Database database;
    sqlite3* connection = nullptr;
    const int code = sqlite3_open_v2(
        path.c_str(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
    database.connection_.reset(connection);
    if (code != SQLITE_OK)
        return fail(std::string(connection ? error_text(connection) : sqlite3_errstr(code)));
    sqlite3_extended_result_codes(connection, 1);
    sqlite3_busy_timeout(connection, int(std::chrono::milliseconds(max_wait).count()));
    return database;
}

Result<void, std::string> Database::run(const std::string& statements) {
    if (sqlite3_exec(connection_.get(), statements.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK)
        return {};
    return fail(error_text(connection_.get()));
}

Result<std::vector<SqlRow>, std::string> Database::query(std::string_view statement,
                                                         const std::vector<SqlValue>& values) {
    sqlite3_stmt* prepared = nullptr;
    const int code =
        sqlite3_prepare_v2(connection_.get(), statement.data(), int(statement.size()), &prepared, nullptr);
    const std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)> owner(prepared, sqlite3_finalize);
    if (code != SQLITE_OK) return fail(error_text(connection_.get()));
    for (size_t i = 0; i < values.size(); ++i) bind(prepared, int(i) + 1, values[i]);
    std::vector<SqlRow> rows;
    int step = 0;
    while ((step = sqlite3_step(prepared)) == SQLITE_ROW) {
        SqlRow& row = rows.emplace_back();
        for (int i = 0; i < sqlite3_column_count(prepared); ++i) row.push_back(column(prepared, i));
    }
    if (step != SQLITE_DONE) return fail(error_text(connection_.get()));
    return rows;
}

bool Database::was_busy() const {
    return (sqlite3_errcode(connection_.get()) & 0xff) == SQLITE_BUSY;
}

Result<Transaction, std::string> Transaction::begin(Database& database) {
    TRY(database.run("BEGIN IMMEDIATE"));
    return Transaction(database);
}

Transaction::~Transaction() {
    if (database_) (void)database_->run("ROLLBACK");
}

Result<void, std::string> Transaction::commit() {
    TRY(database_->run("COMMIT"));
    database_ = nullptr;
    return {};
}

}  // namespace app
