#include "system/database.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sched.h>
#include <sqlite3.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "base/message.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using stage::fill;

class MainDb : public testing::Test {
  protected:
    void SetUp() override {
        // Kept in memory, since these tests simulate killed programs rather than power cuts, and a disk would
        // take a minute to flush everything.
        const fs::path memory = "/dev/shm";
        std::string name = (fs::exists(memory) ? memory : fs::temp_directory_path()) / "database-test-XXXXXX";
        folder = mkdtemp(name.data());
        file = folder / "data" / "main.db";
    }
    void TearDown() override { fs::remove_all(folder); }

    // Adds a finished and an unfinished job, and a message that has no extra data.
    void make_version(size_t version) {
        fs::create_directories(file.parent_path());
        for (const auto& old : fs::directory_iterator(file.parent_path())) fs::remove(old);
        auto database = *Database::open(file);
        for (size_t i = 0; i < version; ++i) ASSERT_TRUE(database.run(std::string(main_db_steps[i])));
        ASSERT_TRUE(database.run(fill("PRAGMA user_version = {}", version)));
        if (version == 0) return;
        ASSERT_TRUE(database.run(std::string(local_knowledge_tables)));
        ASSERT_TRUE(database.run(
            "INSERT INTO video_jobs (id, source, done, created_at) VALUES ('old', '', 1, 1), ('new', '', 0, "
            "1);"
            "INSERT INTO video_transcript VALUES ('old', 0, 0, 1, 'hello');"
            "INSERT INTO local_chat (room, role, body, created_at) VALUES ('r', 'user', 'hello', 1);"));
    }

    // Lists the names and columns of all tables and the remaining rows.
    std::string describe() {
        auto database = open_main_db(file);
        if (!database) return database.error();
        std::string text;
        for (const char* query :
             {"PRAGMA user_version", "SELECT sql FROM sqlite_master WHERE sql NOT NULL ORDER BY name",
              "SELECT count(*) FROM video_jobs"}) {
            const auto rows = database->query(query);
            for (const SqlRow& row : *rows) {
                const auto* sql = std::get_if<std::string>(&row[0]);
                text += (sql ? *sql : std::to_string(std::get<int64_t>(row[0]))) + "\n";
            }
        }
        return text;
    }

    fs::path folder, file;
};

SqlValue ask(Database& database, std::string_view query) {
    return (*database.query(query)).at(0).at(0);
}

TEST_F(MainDb, BringsEachVersionUpToDateAndKeepsItsRows) {
    const std::string empty = describe();
    EXPECT_THAT(empty, testing::StartsWith("5\n"));
    for (size_t version = 1; version <= main_db_version; ++version) {
        SCOPED_TRACE(version);
        make_version(version);
        EXPECT_EQ(describe(), empty.substr(0, empty.size() - 2) + "2\n");
        Database database = *open_main_db(file);
        const bool was_marked = version < main_db_version;
        EXPECT_EQ(ask(database, "SELECT domain FROM video_jobs WHERE id = 'new'"),
                  SqlValue(was_marked ? "auto" : "fashion"));
        EXPECT_EQ(ask(database, "SELECT domain FROM video_jobs WHERE id = 'old'"), SqlValue("fashion"));
        EXPECT_EQ(ask(database, "SELECT extra FROM local_chat"), SqlValue("{}"));
        ASSERT_TRUE(database.query("DELETE FROM video_jobs WHERE id = ?1", {"old"}));
        EXPECT_EQ(ask(database, "SELECT count(*) FROM video_transcript"), SqlValue(int64_t(0)));
    }
}

TEST_F(MainDb, LeavesLaterVersionsAloneAndSaysWhatFailed) {
    make_version(1);
    ASSERT_TRUE(Database::open(file)->run("ALTER TABLE video_items ADD COLUMN box TEXT"));
    for (int attempt = 0; attempt < 2; ++attempt) {
        EXPECT_EQ(open_main_db(file).error(), "DB 표를 고치지 못했어요: duplicate column name: box");
    }
    Database database = *Database::open(file);
    EXPECT_EQ(ask(database, "PRAGMA user_version"), SqlValue(int64_t(1)));
    ASSERT_TRUE(database.run("PRAGMA user_version = 7"));
    EXPECT_THAT(describe(), testing::StartsWith("7\n"));
    EXPECT_THAT(open_main_db(folder).error(), testing::StartsWith("DB를 열지 못했어요: "));
}

// ---- Full drives

// Runs the test on a small drive of its own. Returns 77 if this machine doesn't allow that.
int on_small_drive(const fs::path& folder, const std::function<bool()>& run) {
    const std::string user = fill("0 {} 1", getuid()), group = fill("0 {} 1", getgid());
    const pid_t child = fork();
    if (child == 0) {
        const bool is_apart = unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0;
        std::ofstream("/proc/self/setgroups") << "deny";
        std::ofstream("/proc/self/uid_map") << user;
        std::ofstream("/proc/self/gid_map") << group;
        if (!is_apart || mount("none", folder.c_str(), "tmpfs", 0, "size=4m") != 0) {
            _exit(77);
        }
        _exit(run() ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}

bool reads_but_says(const fs::path& file, std::string_view fault, int64_t messages = 1) {
    auto database = open_main_db(file);
    if (!database) return std::fputs((database.error() + "\n").c_str(), stderr), false;
    EXPECT_EQ(ask(*database, "SELECT count(*) FROM local_chat"), SqlValue(messages));
    const auto saved = database->run("UPDATE local_chat SET body = hex(zeroblob(100000))");
    EXPECT_EQ(saved ? "saved" : saved.error(), fault);
    return !testing::Test::HasFailure();
}

TEST_F(MainDb, IsReadWhereNothingCanBeWritten) {
    fs::create_directories(file.parent_path());
    const auto fill_drive = [&] {
        const int all = ::open((file.parent_path() / "all").c_str(), O_CREAT | O_WRONLY, 0600);
        const std::string piece(4096, 'x');
        while (::write(all, piece.data(), piece.size()) > 0) continue;
        ::close(all);
    };
    const int status = on_small_drive(file.parent_path(), [&] {
        make_version(main_db_version);
        (void)open_main_db(file);
        fill_drive();
        if (!reads_but_says(file, no_room_text)) return false;

        fs::remove(file.parent_path() / "all");
        if (mount("none", file.parent_path().c_str(), "", MS_REMOUNT | MS_RDONLY, "") != 0) return false;
        if (!reads_but_says(file, no_writing_text)) return false;

        // A program that is killed leaves its changes in a second file.
        if (mount("none", file.parent_path().c_str(), "", MS_REMOUNT, "") != 0) return false;
        const pid_t killed = fork();
        if (killed == 0) {
            auto database = open_main_db(file);
            (void)database->run(
                "INSERT INTO local_chat (room, role, body, created_at) VALUES ('r', '', '', 2)");
            raise(SIGKILL);
        }
        waitpid(killed, nullptr, 0);
        fs::remove(file.native() + "-shm");
        fill_drive();
        return reads_but_says(file, no_room_text, 2);
    });
    if (status == 77) GTEST_SKIP() << "no drive of its own here";
    EXPECT_EQ(status, 0);
}

TEST_F(MainDb, RunsNothingThatOthersPutIntoIt) {
    constexpr std::string_view endless =
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT i AS id FROM n";
    Database database = *open_main_db(file);
    ASSERT_TRUE(database.run(fill("CREATE VIEW many AS {}", endless)));
    ASSERT_TRUE(
        database.run(fill("CREATE TRIGGER never AFTER INSERT ON video_jobs BEGIN "
                          "INSERT INTO video_tags SELECT id, id FROM many; END")));
    EXPECT_FALSE(database.query("SELECT max(id) FROM many"));
    const auto added = database.run("INSERT INTO video_jobs (id, source, created_at) VALUES ('a', '', 1)");
    EXPECT_TRUE(added) << added.error();
}

TEST_F(MainDb, IsOfItsUserAlone) {
    make_version(main_db_version);
    fs::permissions(file, fs::perms(0644));
    (void)open_main_db(file);
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));
    fs::remove_all(file.parent_path());
    (void)open_main_db(file);
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));
    EXPECT_EQ(fs::status(file.parent_path()).permissions(), fs::perms(0700));
}

// ---- Other programs

// The child exits with 0 if it could open the file.
pid_t open_in_child(const fs::path& file, int start = -1) {
    const pid_t child = fork();
    if (child != 0) return child;
    char begin;
    if (start >= 0) (void)!read(start, &begin, 1);
    const auto database = open_main_db(file);
    if (!database) std::fputs((database.error() + "\n").c_str(), stderr);
    _exit(database ? 0 : 1);
}

TEST_F(MainDb, ManyProgramsMayOpenANewFileAtOnce) {
    const std::string alone = describe();
    for (int round = 0; round < 10; ++round) {
        fs::remove_all(file.parent_path());
        int start[2];
        ASSERT_EQ(pipe(start), 0);
        std::vector<pid_t> children;
        for (int i = 0; i < 6; ++i) children.push_back(open_in_child(file, start[0]));
        ASSERT_EQ(write(start[1], "start!", 6), 6);
        for (const pid_t child : children) {
            int status = 0;
            waitpid(child, &status, 0);
            EXPECT_EQ(status, 0) << "round " << round;
        }
        close(start[0]), close(start[1]);
        ASSERT_EQ(describe(), alone);
    }
}

int statements_left = 0;

int end_at_statement(unsigned, void*, void*, void*) {
    if (statements_left-- == 0) raise(SIGKILL);
    return 0;
}

// SQLite calls this for every new connection.
int watch_statements(sqlite3* connection, char**, const void*) {
    return sqlite3_trace_v2(connection, SQLITE_TRACE_STMT, end_at_statement, nullptr);
}

TEST_F(MainDb, SurvivesAProgramThatEndsAtAnyStatement) {
    for (const size_t version : {0, 1, 4}) {
        make_version(version);
        const std::string whole = describe();
        for (int last = 0;; ++last) {
            make_version(version);
            const pid_t child = fork();
            if (child == 0) {
                statements_left = last;
                sqlite3_auto_extension(reinterpret_cast<void (*)()>(watch_statements));
                _exit(open_main_db(file) ? 0 : 1);
            }
            int status = 0;
            waitpid(child, &status, 0);
            ASSERT_EQ(describe(), whole) << "version " << version << ", statement " << last;
            if (WIFEXITED(status)) {
                EXPECT_EQ(status, 0);
                EXPECT_GT(last, 10);
                break;
            }
        }
    }
}

}  // namespace
}  // namespace app
