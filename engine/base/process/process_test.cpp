/*
 * Runs real shell commands and checks what the parent gets back: output, kept errors, exit status
 * or error code. Whole runs go through run_child or run_child_lines; tests that talk with a child
 * or watch it use start_child and a ChildProcess. Many commands would last far longer than a test
 * may take, so a kill, limit or closed pipe that fails shows as lost time.
 */
#include "base/process/process.h"

#include "base/process/environment.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

namespace stage {
namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;
using testing::ElementsAre;

ChildCommand shell(std::string text) {
    return {"sh", {"-c", std::move(text)}};
}

TEST(Process, KeepsTheEndOfItsErrorsInOrder) {
    auto run =
        run_child(shell("i=0; while [ $i -lt 10000 ]; do printf '%09d ' $i >&2; i=$((i+1)); done; exit 3"));
    EXPECT_EQ(exit_status_text(run->exit.status), "exit status: 3");
    // Each number takes 10 bytes, so of 100000 bytes only the last 16384, the default
    // `error_tail`, are kept.
    EXPECT_TRUE(run->exit.error_text.ends_with("000009998 000009999 "));
    EXPECT_EQ(run->exit.error_text.size(), 16384);
}

TEST(Process, FeedsItsInputWhileItsOutputsAreRead) {
    // More than any pipe holds, through input, output and errors at once.
    ChildCommand command = shell("tee /dev/stderr");
    // tee blocks as soon as one of its outputs is full, so feeding all the input before reading,
    // or reading one output to its end first, would hang.
    command.input_text.emplace(3'000'000, 'x');
    command.error_head = 4'000'000;
    auto run = run_child(command);
    EXPECT_TRUE(run->output == *command.input_text && run->exit.error_head == *command.input_text);
    EXPECT_FALSE(run->exit.input_error);
    EXPECT_EQ(run_child(command, 10)->output, "xxxxxxxxxx");

    command = shell("exit 0");
    command.input_text.emplace(3'000'000, 'x');
    EXPECT_EQ(run_child(command)->exit.input_error, std::errc::broken_pipe);
}

TEST(Process, HasTheFolderAndEnvironmentThatWereAsked) {
    ::setenv("STAGE_TEST_GONE", "x", 1);
    const OwnVariable own("STAGE_TEST_OWN", "x");
    // `${NAME-word}` gives the word only if the variable is unset; an empty value would show as an
    // empty line. The final printf writes no line end, yet its text must arrive as a line.
    ChildCommand command =
        shell("pwd; echo $STAGE_TEST_NEW; echo ${STAGE_TEST_GONE-gone}; printf ${STAGE_TEST_OWN-end}");
    command.folder = "/usr";
    command.environment = {{"STAGE_TEST_NEW", "old"}, {"STAGE_TEST_NEW", "new"}, {"STAGE_TEST_GONE", {}}};
    std::vector<std::string> lines;
    EXPECT_TRUE(run_child_lines(command, [&](std::string_view line) { lines.emplace_back(line); }));
    EXPECT_THAT(lines, ElementsAre("/usr", "new", "gone", "end"));

    // `sh` is in neither folder, so the start itself fails, with an error instead of an exit
    // status.
    command.environment = {{"PATH", "/no/such:/etc"}};
    EXPECT_EQ(run_child(command).error(), std::errc::no_such_file_or_directory);
}

TEST(Process, TalksInLines) {
    // For `one` the child writes `one\r\none`: a complete line, and a rest that counts as a line
    // only when the output closes. The sleep keeps the child alive after that, so End comes before
    // ended() is true.
    ChildCommand command =
        shell("while read line; do printf \"$line\\r\\n$line\"; done; exec >&-; sleep 1000");
    command.input = command.output = true;
    ChildProcess process = *start_child(command);
    std::string line;
    EXPECT_EQ(process.read_line(line, 10ms), ChildLine::Later);
    EXPECT_TRUE(*process.write("one\n"));
    EXPECT_EQ(process.read_line(line), ChildLine::Read);
    EXPECT_EQ(line, "one");
    EXPECT_EQ(process.read_line(line, 10ms), ChildLine::Later);
    process.close_input();
    EXPECT_EQ(process.read_line(line), ChildLine::Read);
    EXPECT_EQ(line, "one");
    EXPECT_EQ(process.read_line(line), ChildLine::End);
    EXPECT_FALSE(process.ended());
    EXPECT_FALSE(process.wait_group(0ms));
    process.handle()->signal(SIGTERM);
    EXPECT_TRUE(process.wait_group(10s));
    EXPECT_EQ(exit_status_text(process.wait()->status), "signal: 15 (SIGTERM)");
}

TEST(Process, WritingToADeadChildIsNoSignal) {
    ChildCommand command = shell("exit 1");
    command.input = true;
    ChildProcess process = *start_child(command);
    // 3000000 bytes don't fit into the pipe, so the write must meet its closed end. An unhandled
    // SIGPIPE would end the test program here.
    EXPECT_FALSE(*process.write(std::string(3'000'000, 'x')));
}

// The shell waits for a grandchild: both must be ended, or the error output would stay open for ever.
constexpr const char* sleeper = "echo $$ ; sleep 1000; echo never";

TEST(Process, EndsWithItsOwnerItsTokenOrItsLimits) {
    ChildCommand command = shell(sleeper);
    command.output = true;
    auto begin = steady_clock::now();
    { ChildProcess dropped = *start_child(command); }

    command.cancel = std::make_shared<CancelToken>();
    std::thread canceller([&, cancel = command.cancel] {
        ::usleep(50000);
        cancel->cancel();
    });
    EXPECT_EQ(exit_status_text(run_child(command)->exit.status), "signal: 9 (SIGKILL)");
    canceller.join();
    EXPECT_EQ(run_child(command).error(), std::errc::operation_canceled);

    // A cancelled token stays cancelled, so the next runs would fail before their limits could
    // apply.
    command.cancel = nullptr;
    command.time_limit = 50ms;
    EXPECT_TRUE(run_child(command)->exit.timed_out);
    command.time_limit = 0ms;
    command.idle_limit = 50ms;
    EXPECT_TRUE(run_child(command)->exit.timed_out);

    command = shell("yes");  // never stops writing
    command.time_limit = 50ms;
    // 2^40 bytes are out of reach in 50 ms, so only the time limit can end this child, whose
    // output hardly ever lets a read wait.
    EXPECT_TRUE(run_child(command, size_t(1) << 40)->exit.timed_out);

    // Doesn't wait for a process that was left in another session.
    EXPECT_TRUE(start_child(shell("setsid sleep 15 & exit 0"))->wait()->succeeded());
    EXPECT_LT(steady_clock::now() - begin, 10s);
}

TEST(Process, AnswersThoughOthersHoldItsPipes) {
    // 75 pauses of 0.2 seconds make 15 seconds in which the error output is never silent for long.
    const char* murmurs = "setsid sh -c 'for i in $(seq 75); do echo >&2; sleep 0.2; done'";
    for (const char* others : {"sleep 15", "setsid sleep 15", "setsid yes", "setsid yes >&2", murmurs}) {
        const auto begin = steady_clock::now();
        ChildCommand command = shell("echo answer; " + std::string(others) + " & exit 0");
        command.time_limit = 10s;
        const auto run = run_child(command);
        EXPECT_TRUE(run->output.starts_with("answer\n")) << others;
        EXPECT_TRUE(run->exit.succeeded() && !run->exit.timed_out) << others;

        command.output = true;
        ChildProcess process = *start_child(command);
        std::string line;
        while (*process.read_line(line, 10ms) != ChildLine::End) {
        }
        // Less than the 15 seconds of the sleepers and the time limit of 10, so neither can have
        // ended the reading.
        EXPECT_LT(steady_clock::now() - begin, 8s) << others;
    }
}

TEST(Process, WorksWhileItsOwnChildrenDo) {
    // Only a grandchild is busy, while the shell waits for more than five idle limits.
    // `--foreground` keeps timeout from making its own process group.
    ChildCommand command = shell("timeout --foreground 1.7 sh -c 'while :; do :; done'; echo done");
    command.idle_limit = 300ms;
    EXPECT_EQ(run_child(command)->output, "done\n");
}

// When a program crashes, its children end too, even if another thread started them; guarded children take
// along everything that they started.
class Crash : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Process, Crash, testing::Bool());

TEST_P(Crash, TakesChildrenAlong) {
    // Prints the ID of the sleep if guarded, otherwise that of the shell itself.
    ChildCommand command = shell(GetParam() ? "sleep 1000 & echo $!; wait" : sleeper);
    command.guard = GetParam();
    command.output = true;
    int ids[2];
    ASSERT_EQ(pipe(ids), 0);
    pid_t parent = fork();
    if (parent == 0) {
        ChildProcess process = *start_child(command);
        uint8_t line[32];
        size_t size = *process.read(line);
        (void)!write(ids[1], line, size);
        // SIGKILL runs no destructors, so ~ChildProcess can't be what ends the child.
        raise(SIGKILL);
    }
    char line[32] = {};
    ASSERT_GT(read(ids[0], line, sizeof line - 1), 0);
    close(ids[0]);
    close(ids[1]);
    waitpid(parent, nullptr, 0);
    pid_t child = atoi(line);
    // Signal 0 only asks whether the ID exists. A zombie's still does, so this gives up after 500
    // times 10 ms.
    for (int i = 0; i < 500 && kill(child, 0) == 0; ++i) usleep(10000);
    // Its new parent may not have reaped it yet.
    std::string state;
    std::getline(std::ifstream("/proc/" + std::to_string(child) + "/stat"), state);
    // Empty if the process is gone from /proc; Z after the name in parentheses marks a zombie,
    // which has ended too.
    EXPECT_TRUE(state.empty() || state.find(") Z") != state.npos) << state;
}

}  // namespace
}  // namespace stage
