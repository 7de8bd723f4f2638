// Opens the application's database and brings its tables up to date.
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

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

// Returns the version found. SQLite refuses at once while others create or close the file, so this tries
// again. If they only lock it, each attempt has already waited.
Result<int64_t, std::string> begin_connection(Database& database, std::string_view first = {}) {
    const auto last = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    for (;;) {
        const Done done = database.run(
            fill("{}PRAGMA journal_mode=WAL; PRAGMA busy_timeout=5000; PRAGMA foreign_keys=ON;", first));
        const auto version = done ? read_version(database) : fail(done.error());
        if (version || !database.was_busy() || std::chrono::steady_clock::now() >= last) return version;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

// Another program may have done this step meanwhile, so the version is read again under the lock.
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

// Returns why no file can be created next to this one, or an empty text.
std::string_view write_fault(const fs::path& path, const Database& database) {
    const fs::path folder = path.has_parent_path() ? path.parent_path() : ".";
    if (::access(folder.c_str(), W_OK) != 0) return no_writing_text;
    constexpr uint64_t needed = 65536;
    struct statvfs drive;
    const bool has_no_room =
        ::statvfs(folder.c_str(), &drive) == 0 && uint64_t(drive.f_bavail) * drive.f_frsize < needed;
    return has_no_room || database.was_full() ? no_room_text : std::string_view();
}

struct Opened {
    Database database;
    int64_t version;
};

// SQLite wants new files even for reading. On a full or read-only drive this opens the database without them.
Result<Opened, std::string> open_and_begin(const fs::path& path) {
    Database usual = TRY(Database::open(path));
    const auto version = begin_connection(usual);
    if (version) return Opened{std::move(usual), *version};
    const std::string_view fault = write_fault(path, usual);
    if (fault.empty()) return fail(version.error());
    usual = Database();  // releases locks that the next attempt needs

    // If the second file holds changes, only SQLite's usual way reads them correctly: without other users,
    // and in memory.
    std::error_code none;
    const auto waiting = fs::file_size(path.native() + "-wal", none);
    const bool has_changes = !none && waiting > 0;
    Database other = TRY(has_changes ? Database::open(path) : Database::open_unchanging(path, fault));
    const int64_t found = TRY(begin_connection(other, has_changes ? "PRAGMA locking_mode=EXCLUSIVE; " : ""));
    return Opened{std::move(other), found};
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
    if (path.has_parent_path()) TRY(make_private_folder(path.parent_path()));
    // Only this user may read it, and SQLite gives its other files the same permissions. The file isn't
    // opened here, because closing it would release all locks that this program holds on it.
    ::mknod(path.c_str(), S_IFREG | 0600, 0);
    make_private(path);
    auto opened = open_and_begin(path);
    if (!opened) return fail(fill("DB를 열지 못했어요: {}", opened.error()));
    Database& database = opened->database;
    for (size_t version = 1; version <= main_db_version; ++version) {
        if (int64_t(version) <= opened->version) continue;
        if (const Done done = take_step(database, version); !done) {
            return fail(fill(version == 1 ? "DB 표를 만들지 못했어요: {}" : "DB 표를 고치지 못했어요: {}",
                             done.error()));
        }
    }
    TRY(ensure_local_knowledge_tables(database));
    return std::move(database);
}

Result<Database, std::string> open_main_db() {
    return open_main_db(TRY(main_db_path()));
}

}  // namespace app
