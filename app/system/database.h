// A connection to an SQLite file, used by one thread at a time, and the application's own file. Errors are
// SQLite's texts unless a sentence says otherwise.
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

// Why nothing can be saved.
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
    // Made when it is missing. Waits up to 5 s for others who write.
    static stage::Result<Database, std::string> open(const std::filesystem::path& path);
    // Makes no further file, which the usual way needs even to read. Nobody may write meanwhile: `fault` says
    // why nobody can, to those who try.
    static stage::Result<Database, std::string> open_unchanging(const std::filesystem::path& path,
                                                                std::string_view fault);

    // Several statements without values. The first that fails ends them.
    stage::Result<void, std::string> run(const std::string& statements);
    // One statement, with its values in the places of "?1", "?2", …
    stage::Result<std::vector<SqlRow>, std::string> query(std::string_view statement,
                                                          const std::vector<SqlValue>& values = {});
    // The same row by row, where all of them would take too much memory.
    stage::Result<void, std::string> each_row(std::string_view statement, const std::vector<SqlValue>& values,
                                              const std::function<void(SqlRow&)>& on_row);
    // The last failure came from others who hold the file.
    bool was_busy() const;
    // It came from a drive without room for another file.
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

// Undoes what came after it, unless it was committed.
class Transaction {
  public:
    // Takes the write lock at once: what is read from here on stays true.
    static stage::Result<Transaction, std::string> begin(Database& database);
    Transaction(Transaction&& other) : database_(std::exchange(other.database_, nullptr)) {}
    ~Transaction();
    stage::Result<void, std::string> commit();

  private:
    explicit Transaction(Database& database) : database_(&database) {}
    Database* database_;
};

// The one file of all features that keep rows.
stage::Result<std::filesystem::path, std::string> main_db_path();
// With foreign keys in force and all its tables as this version of the program knows them. A file of a later
// version stays as it is.
stage::Result<Database, std::string> open_main_db(const std::filesystem::path& path);
// At its own place. For one statement or two: nobody holds a connection while a program or a model works.
stage::Result<Database, std::string> open_main_db();
stage::Result<void, std::string> ensure_local_knowledge_tables(Database& database);

// What brings the tables from one version to the next; the first one begins with an empty file.
inline constexpr size_t main_db_version = 5;
extern const std::string_view main_db_steps[main_db_version];
// Tables that don't belong to a version.
extern const std::string_view local_knowledge_tables;

}  // namespace app
