// Any program as a child process. A child never outlives its ChildProcess, nor this program.
//
//     ChildCommand command{"git"};
//     command.add({"log", "--oneline"});
//     ChildRun run = TRY(run_child(command, 1 << 20));
//     if (!run.exit.succeeded()) …
#pragma once

#include <sys/types.h>

#include <atomic>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <system_error>
#include <thread>
#include <vector>

#include "base/result.h"

namespace stage {

template <class T>
using ChildResult = Result<T, std::error_code>;

// A child with all that it started. Any thread may signal them, at any time: once the child is reaped nothing
// is sent, since its ID may then belong to a stranger.
class ChildHandle {
  public:
    explicit ChildHandle(pid_t id) : id_(id) {}
    void signal(int signal);
    // Since when the child itself was seen to have ended; none while it runs.
    std::optional<std::chrono::steady_clock::time_point> ended();

  private:
    friend class ChildProcess;
    std::mutex lock_;
    pid_t id_;  // 0 once it is reaped
    std::optional<std::chrono::steady_clock::time_point> ended_;
};

// Ends running work from another thread: every child that was started with it is killed, and no further one
// starts. The work then fails with the error of its killed child; ask `cancelled` before showing that.
class CancelToken {
  public:
    void cancel();
    bool cancelled() const { return cancelled_; }
    // For start_child. False when already cancelled.
    bool add(const std::shared_ptr<ChildHandle>& child);

  private:
    std::atomic<bool> cancelled_ = false;
    std::mutex lock_;
    std::vector<std::weak_ptr<ChildHandle>> children_;
};

struct ChildVariable {
    std::string name;
    std::optional<std::string> value;  // none: the child doesn't have it
};

struct ChildCommand {
    std::string program;  // a path, or a name that is looked for in the child's PATH
    std::vector<std::string> arguments = {};
    std::vector<ChildVariable> environment = {};  // what differs from ours; the last one of a name counts
    std::filesystem::path folder = {};            // where it runs; empty: here

    bool input = false;   // standard input is a pipe, else nothing
    bool output = false;  // standard output is a pipe, else nothing
    // In place of `input`: fed to standard input while outputs are read, then that is closed.
    std::optional<std::string> input_text = {};
    size_t error_head = 0;  // how many bytes of error output to keep from its beginning
    size_t error_tail = 16384;

    // Both kill the child, while we wait for it; 0: no limit.
    std::chrono::milliseconds time_limit{0};  // for the whole run
    std::chrono::milliseconds idle_limit{0};  // without it or its own children using any processor time
    std::shared_ptr<CancelToken> cancel = nullptr;
    // What the child starts dies with this program too, even when that crashes. Costs a small program of its
    // own.
    bool guard = false;

    ChildCommand& add(std::initializer_list<std::string_view> more) {
        arguments.insert(arguments.end(), more.begin(), more.end());
        return *this;
    }
};

// How a child ended.
struct ChildExit {
    int status = 0;               // as waitpid gives it
    bool timed_out = false;       // killed by one of its limits
    std::error_code input_error;  // why `input_text` wasn't taken whole
    std::string error_head;  // the first and the last bytes of its error output, as many as were asked for
    std::string error_text;
    bool succeeded() const { return status == 0; }
};
// "exit status: 1", "signal: 9 (SIGKILL)"
std::string exit_status_text(int status);

// Frames are megabytes: with the usual 64 KB a pipe costs a tenth of an export.
constexpr int data_pipe_size = 1 << 20;

enum class ChildLine : uint8_t { Read, Later, End };

// One running child. Letting go of it kills and reaps the child. What the child leaves running may hold its
// pipes for ever, so soon after its own end they count as closed.
class ChildProcess {
  public:
    ChildProcess(ChildProcess&&) noexcept;
    ChildProcess& operator=(ChildProcess&&) noexcept;
    ~ChildProcess();

    // Reads what is there, at least one byte; 0 at the end.
    ChildResult<size_t> read(std::span<uint8_t> bytes);
    // Reads until `bytes` is full or the output ends, and tells how much that was.
    ChildResult<size_t> read_full(std::span<uint8_t> bytes);
    // The next line of the output, without its end; `Later` when none came in time. A line of more than
    // `max_child_line` bytes comes in pieces. Not to be mixed with the other two.
    ChildResult<ChildLine> read_line(std::string& line, std::optional<std::chrono::milliseconds> wait = {});

    // False when the child no longer takes input.
    ChildResult<bool> write(std::span<const uint8_t> bytes);
    ChildResult<bool> write(std::string_view text);
    // The same without copying them: they mustn't change before the child has read them, which it has once
    // `data_pipe_size` further bytes are written, or when it has ended.
    ChildResult<bool> lend(std::span<const uint8_t> bytes);
    bool has_input() const { return input_ >= 0; }
    void close_input();
    void close_output();

    // Ends the child at once. Another thread may do it as well, while this one reads or writes.
    void kill();
    std::shared_ptr<ChildHandle> handle() const { return child_; }
    // Whether the child itself has ended.
    bool ended() const;
    // Waits until the child and all that it started have ended; false when the time is over.
    bool wait_group(std::chrono::milliseconds limit) const;
    // Closes the pipes, waits for the child's end and ends what it left running.
    ChildResult<ChildExit> wait();

  private:
    friend ChildResult<ChildProcess> start_child(const ChildCommand& command);
    struct Helper;

    ChildProcess() = default;
    void drop();
    using WriteSome = ssize_t (*)(int fd, std::span<const uint8_t> bytes);
    ChildResult<bool> write_all(std::span<const uint8_t> bytes, WriteSome write_some);
    bool wait_ready(int fd, short events, std::optional<std::chrono::milliseconds> wait = {});
    bool is_left() const;
    bool is_late() const;
    bool is_idle();
    void end_late();
    ChildResult<void> start_guard();

    std::shared_ptr<ChildHandle> child_;
    int input_ = -1, output_ = -1;
    size_t left_ =
        data_pipe_size;  // how much to read once the child itself has ended: more comes from others
    pid_t guard_ = 0;
    int guard_input_ = -1;
    std::string lines_;  // read, but not yet given as lines
    size_t lines_begin_ = 0;
    std::shared_ptr<Helper> helper_;  // reads the error output and feeds `input_text`
    std::thread helper_thread_;
    std::chrono::milliseconds time_limit_{}, idle_limit_{};
    std::chrono::steady_clock::time_point started_{}, busy_at_{};
    int64_t busy_ = 0;  // its processor time at `busy_at_`, when it was last seen to grow
    bool timed_out_ = false;
};

constexpr size_t max_child_line = 64 << 20;     // a picture as text fits
constexpr size_t max_child_output = 256 << 20;  // unless a caller says otherwise

ChildResult<ChildProcess> start_child(const ChildCommand& command);

// Runs a command to its end and hands over its output line by line, without the line ends.
ChildResult<ChildExit> run_child_lines(ChildCommand command,
                                       const std::function<void(std::string_view)>& on_line);
// Runs a command to its end and collects its output, at most `limit` bytes: beyond them it is stopped.
struct ChildRun {
    ChildExit exit;
    std::string output;
};
ChildResult<ChildRun> run_child(ChildCommand command, size_t limit = max_child_output);

}  // namespace stage
