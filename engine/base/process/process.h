// Runs any program as a child process, which never outlives its ChildProcess or this program.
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

// A child and everything that it started. Any thread may signal them at any time. After the child has been
// reaped nothing is sent, since its ID may belong to another process by then.
class ChildHandle {
  public:
    explicit ChildHandle(pid_t id) : id_(id) {}
    void signal(int signal);
    // When the child itself was first seen to have ended, or nothing while it is running.
    std::optional<std::chrono::steady_clock::time_point> ended();

  private:
    friend class ChildProcess;
    std::mutex lock_;
    pid_t id_;  // 0 after it has been reaped
    std::optional<std::chrono::steady_clock::time_point> ended_;
};

// Ends work that is running in another thread: every child that was started with this token is killed, and no
// more can be started. The work then fails with the error of its killed child, so check `cancelled` before
// reporting that error.
class CancelToken {
  public:
    void cancel();
    bool cancelled() const { return cancelled_; }
    // Called by start_child. Returns false if already cancelled.
    bool add(const std::shared_ptr<ChildHandle>& child);

  private:
    std::atomic<bool> cancelled_ = false;
    std::mutex lock_;
    std::vector<std::weak_ptr<ChildHandle>> children_;
};

struct ChildVariable {
    std::string name;
    std::optional<std::string> value;  // unset if the child shouldn't get it
};

struct ChildCommand {
    std::string program;  // a path, or a name to be found in the child's PATH
    std::vector<std::string> arguments = {};
    std::vector<ChildVariable> environment = {};  // changes to our own; the last one with a name counts
    std::filesystem::path folder = {};            // where it runs; empty: in our own folder

    bool input = false;   // make standard input a pipe; otherwise it is empty
    bool output = false;  // make standard output a pipe; otherwise it is discarded
    // Replaces `input`: this text is written to standard input while the outputs are read, then the input is
    // closed.
    std::optional<std::string> input_text = {};
    size_t error_head = 0;  // how many bytes to keep from the start of the error output
    size_t error_tail = 16384;

    // These kill the child while we wait for it; 0 means no limit.
    std::chrono::milliseconds time_limit{0};  // for the whole run
    std::chrono::milliseconds idle_limit{0};  // without using any processor time, including its own children
    std::shared_ptr<CancelToken> cancel = nullptr;
    // Ends everything that the child starts when this program ends, even if it crashes. Takes an extra small
    // process.
    bool guard = false;

    ChildCommand& add(std::initializer_list<std::string_view> more) {
        arguments.insert(arguments.end(), more.begin(), more.end());
        return *this;
    }
};

// How a child ended.
struct ChildExit {
    int status = 0;               // as returned by waitpid
    bool timed_out = false;       // killed by one of the time limits
    std::error_code input_error;  // why not all of `input_text` was accepted
    std::string error_head;       // the first and last bytes of the error output, as many as requested
    std::string error_text;
    bool succeeded() const { return status == 0; }
};
// Returns "exit status: 1", "signal: 9 (SIGKILL)" and so on.
std::string exit_status_text(int status);

// Frames take megabytes: the usual 64 KB would make an export a tenth slower.
constexpr int data_pipe_size = 1 << 20;

enum class ChildLine : uint8_t { Read, Later, End };

// A running child. Destroying this object kills and reaps the child. Processes that the child leaves behind
// may hold its pipes open for ever, so soon after its end the pipes count as closed.
class ChildProcess {
  public:
    ChildProcess(ChildProcess&&) noexcept;
    ChildProcess& operator=(ChildProcess&&) noexcept;
    ~ChildProcess();

    // Reads what is available, but at least one byte. Returns 0 at the end.
    ChildResult<size_t> read(std::span<uint8_t> bytes);
    // Reads until `bytes` is full or the output ends, and returns how much was read.
    ChildResult<size_t> read_full(std::span<uint8_t> bytes);
    // Reads the next line of the output, without its end. Returns `Later` if none arrives in time. Lines
    // longer than `max_child_line` bytes arrive in pieces. Can't be mixed with the two functions above.
    ChildResult<ChildLine> read_line(std::string& line, std::optional<std::chrono::milliseconds> wait = {});

    // Returns false if the child doesn't accept input any more.
    ChildResult<bool> write(std::span<const uint8_t> bytes);
    ChildResult<bool> write(std::string_view text);
    // Like write, but without copying the bytes, which mustn't change until the child has read them. It has
    // when `data_pipe_size` more bytes have been written, or when it has ended.
    ChildResult<bool> lend(std::span<const uint8_t> bytes);
    bool has_input() const { return input_ >= 0; }
    void close_input();
    void close_output();

    // Ends the child immediately. Another thread may call this while we read or write.
    void kill();
    std::shared_ptr<ChildHandle> handle() const { return child_; }
    // Whether the child itself has ended.
    bool ended() const;
    // Waits until the child and everything that it started have ended. Returns false if the time runs out
    // first.
    bool wait_group(std::chrono::milliseconds limit) const;
    // Closes the pipes, waits for the child to end, and ends what it left running.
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
    size_t left_ = data_pipe_size;  // how much to read after the child's end; more comes from others
    pid_t guard_ = 0;
    int guard_input_ = -1;
    std::string lines_;  // read, but not returned yet
    size_t lines_begin_ = 0;
    std::shared_ptr<Helper> helper_;  // reads the error output and feeds `input_text`
    std::thread helper_thread_;
    std::chrono::milliseconds time_limit_{}, idle_limit_{};
    std::chrono::steady_clock::time_point started_{}, busy_at_{};
    int64_t busy_ = 0;  // the processor time used when it last grew, at `busy_at_`
    bool timed_out_ = false;
};

constexpr size_t max_child_line = 64 << 20;     // large enough for a picture as text
constexpr size_t max_child_output = 256 << 20;  // unless the caller says otherwise

ChildResult<ChildProcess> start_child(const ChildCommand& command);

// Runs a command until it ends, and passes its output on line by line, without line ends.
ChildResult<ChildExit> run_child_lines(ChildCommand command,
                                       const std::function<void(std::string_view)>& on_line);
// Runs a command until it ends and collects its output. Stops the command if there are more than `limit`
// bytes.
struct ChildRun {
    ChildExit exit;
    std::string output;
};
ChildResult<ChildRun> run_child(ChildCommand command, size_t limit = max_child_output);

}  // namespace stage
