// Opens the application's file and brings its tables up to date.
#include <chrono>
#include <thread>

#include "base/message.h"
#include "system/database.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

using Done = Result<void, std::string>;

Result<int64_t, std::string> read_version(Database& database) {
    return std::get<int64_t>(TRY(database.query("PRAGMA user_version"))[0][0]);
}

// Gives the version found. While others make the file or leave it, SQLite refuses at once instead of waiting;
// where they just hold it, each try has waited already.
Result<int64_t, std::string> begin_connection(Database& database) {
    const auto last = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    for (;;) {
        const Done done =
            database.run("PRAGMA journal_mode=WAL; PRAGMA busy_timeout=5000; PRAGMA foreign_keys=ON;");
        const auto version = done ? read_version(database) : fail(done.error());
        if (version || !database.was_busy() || std::chrono::steady_clock::now() >= last) return version;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

// Another program may have done the same step since the version was read: it counts only under the lock.
Done take_step(Database& database, size_t version) {
    Transaction transaction = TRY(Transaction::begin(database));
    if (TRY(read_version(database)) >= int64_t(version)) return {};
    TRY(database.run(std::string(main_db_steps[version - 1])));
    TRY(database.run(fill("PRAGMA user_version = {}", version)));
    return transaction.commit();
}

Result<bool, std::string> has_extra(Database& database) {
    return !TRY(database.query("SELECT 1 FROM pragma_table_info('local_chat') WHERE name = 'extra'")).empty();
}

Done add_local_tables(Database& database) {
    TRY(database.run(std::string(local_knowledge_tables)));
    if (TRY(has_extra(database))) return {};
    Transaction transaction = TRY(Transaction::begin(database));
    if (TRY(has_extra(database))) return {};
    TRY(database.run("ALTER TABLE local_chat ADD COLUMN extra TEXT NOT NULL DEFAULT '{}'"));
    return transaction.commit();
}

}  // namespace

Result<fs::path, std::string> main_db_path() {
    return TRY(app_data_dir()) / "mivex.db";
}

Done ensure_local_knowledge_tables(Database& database) {
    const Done done = add_local_tables(database);
    return done ? done : fail(fill("DB 오류: {}", done.error()));
}

Result<Database, std::string> open_main_db(const fs::path& path) {
    std::error_code error;
    if (path.has_parent_path()) fs::create_directories(path.parent_path(), error);
    if (error) return fail(error.message());
    auto database = Database::open(path);
    if (!database) return fail(fill("DB를 열지 못했어요: {}", database.error()));
    const int64_t found = TRY(begin_connection(*database));
    for (size_t version = 1; version <= main_db_version; ++version) {
        if (int64_t(version) <= found) continue;
        if (const Done done = take_step(*database, version); !done) {
            return fail(fill(version == 1 ? "DB 표를 만들지 못했어요: {}" : "DB 표를 고치지 못했어요: {}",
                             done.error()));
        }
    }
    TRY(ensure_local_knowledge_tables(*database));
    return database;
}

}  // namespace app
