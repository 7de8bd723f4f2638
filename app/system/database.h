// An SQLite connection, which only one thread may use at a time, and the application's own database. Errors
// are SQLite's texts unless a comment says otherwise.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "base/result.h"

struct sqlite3;

namespace app {

// Shown if nothing can be saved because the drive is full.
inline constexpr std::string_view no_room_text = "디스크에 빈 공간이 없어요";
inline constexpr std::string_view no_writing_text = "데이터 폴더에 쓸 수 없어요";

struct SqlBlob {
    std::string bytes;
    bool operator==(const SqlBlob&) const = default;
};
using SqlValue = std::variant<std::monostate, int64_t, double, std::string, SqlBlob>;
using SqlRow = std::vector<SqlValue>;

class Database {
  public:
    // Creates the file if it is missing. Statements wait up to 5 s while others write.
    static stage::Result<Database, std::string> open(const std::filesystem::path& path);
    // Opens the file without creating any others next to it, which SQLite usually needs even for reading.
    // Nobody may write to it meanwhile. Attempts to write fail with the text `fault`.
    static stage::Result<Database, std::string> open_unchanging(const std::filesystem::path& path,
                                                                std::string_view fault);

    // Runs several statements without values, up to the first that fails.
    stage::Result<void, std::string> run(const std::string& statements);
    // Runs one statement. The values take the places of "?1", "?2" and so on.
    stage::Result<std::vector<SqlRow>, std::string> query(std::string_view statement,
                                                          const std::vector<SqlValue>& values = {});
    // Like query, but hands over one row at a time, for results that would take too much memory.
    stage::Result<void, std::string> each_row(std::string_view statement, const std::vector<SqlValue>& values,
                                              const std::function<void(SqlRow&)>& on_row);
    // Whether the last statement failed because others hold the file.
    bool was_busy() const;
    // Whether it failed because the drive has no room for another file.
    bool was_full() const;

  private:
    static stage::Result<Database, std::string> open(const std::string& name, int flags);
    std::string error_text() const;

    struct Close {
        void operator()(sqlite3* connection) const;
    };
    std::unique_ptr<sqlite3, Close> connection_;
    std::string_view write_fault_ = no_writing_text;
};

// Undoes all changes since it began unless it is committed.
class Transaction {
  public:
    // Takes the write lock immediately, so that whatever is read from here on stays true.
    static stage::Result<Transaction, std::string> begin(Database& database);
    Transaction(Transaction&& other) : database_(std::exchange(other.database_, nullptr)) {}
    ~Transaction();
    stage::Result<void, std::string> commit();

  private:
    explicit Transaction(Database& database) : database_(&database) {}
    Database* database_;
};

// The database that all features share.
stage::Result<std::filesystem::path, std::string> main_db_path();
// Brings all tables up to date and enforces foreign keys. Files of later versions aren't changed.
stage::Result<Database, std::string> open_main_db(const std::filesystem::path& path);
// Opens it at its usual place. Use the connection for one or two statements only, and never keep it open
// while a program or a model works.
stage::Result<Database, std::string> open_main_db();
stage::Result<void, std::string> ensure_local_knowledge_tables(Database& database);

// Each step brings the tables to the next version. The first one starts with an empty file.
inline constexpr size_t main_db_version = 5;
extern const std::string_view main_db_steps[main_db_version];
// Tables that aren't part of any version.
extern const std::string_view local_knowledge_tables;

}  // namespace app
