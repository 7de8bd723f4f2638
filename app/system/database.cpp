#include "system/database.h"

#include <sqlite3.h>

#include <chrono>

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

constexpr auto max_wait = 5s;  // while others write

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

Result<Database, std::string> Database::open(const std::string& name, int flags) {
    Database database;
    sqlite3* connection = nullptr;
    const int code = sqlite3_open_v2(name.c_str(), &connection, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    database.connection_.reset(connection);
    if (code != SQLITE_OK) return fail(connection ? database.error_text() : sqlite3_errstr(code));
    sqlite3_extended_result_codes(connection, 1);
    // The program has none of its own. Those of others can run without end as soon as a list is read.
    for (const int kind : {SQLITE_DBCONFIG_ENABLE_VIEW, SQLITE_DBCONFIG_ENABLE_TRIGGER})
        sqlite3_db_config(connection, kind, 0, nullptr);
    sqlite3_busy_timeout(connection, int(std::chrono::milliseconds(max_wait).count()));
    return database;
}

Result<Database, std::string> Database::open(const std::filesystem::path& path) {
    return open(path.native(), SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
}

Result<Database, std::string> Database::open_unchanging(const std::filesystem::path& path,
                                                        std::string_view fault) {
    std::string name = "file:";
    for (unsigned char c : path.native()) {
        if (c == '%' || c == '?' || c == '#') {
            name += c == '%' ? "%25" : c == '?' ? "%3f" : "%23";
        } else {
            name += char(c);
        }
    }
    Database database = TRY(open(name + "?immutable=1", SQLITE_OPEN_READONLY | SQLITE_OPEN_URI));
    database.write_fault_ = fault;
    return database;
}

std::string Database::error_text() const {
    const int code = sqlite3_errcode(connection_.get()) & 0xff;
    if (code == SQLITE_READONLY) return std::string(write_fault_);
    return code == SQLITE_FULL ? std::string(no_room_text) : sqlite3_errmsg(connection_.get());
}

Result<void, std::string> Database::run(const std::string& statements) {
    if (sqlite3_exec(connection_.get(), statements.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK)
        return {};
    return fail(error_text());
}

Result<std::vector<SqlRow>, std::string> Database::query(std::string_view statement,
                                                         const std::vector<SqlValue>& values) {
    std::vector<SqlRow> rows;
    TRY(each_row(statement, values, [&](SqlRow& row) { rows.push_back(std::move(row)); }));
    return rows;
}

Result<void, std::string> Database::each_row(std::string_view statement, const std::vector<SqlValue>& values,
                                             const std::function<void(SqlRow&)>& on_row) {
    sqlite3_stmt* prepared = nullptr;
    const int code =
        sqlite3_prepare_v2(connection_.get(), statement.data(), int(statement.size()), &prepared, nullptr);
    const std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)> owner(prepared, sqlite3_finalize);
    if (code != SQLITE_OK) return fail(error_text());
    for (size_t i = 0; i < values.size(); ++i) bind(prepared, int(i) + 1, values[i]);
    SqlRow row;
    int step = 0;
    while ((step = sqlite3_step(prepared)) == SQLITE_ROW) {
        row.clear();
        for (int i = 0; i < sqlite3_column_count(prepared); ++i) row.push_back(column(prepared, i));
        on_row(row);
    }
    if (step != SQLITE_DONE) return fail(error_text());
    return {};
}

bool Database::was_busy() const {
    return (sqlite3_errcode(connection_.get()) & 0xff) == SQLITE_BUSY;
}

bool Database::was_full() const {
    const int code = sqlite3_extended_errcode(connection_.get());
    return code == SQLITE_FULL || code == SQLITE_IOERR_SHMSIZE;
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
