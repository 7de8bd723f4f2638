// ffmpeg as a child process. A child never outlives its FfmpegProcess, nor this program.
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
#include <thread>
#include <vector>

#include "stage-media/error.h"

namespace stage {

struct ChildHandle;  // one child's process ID, guarded so that a signal never reaches a stranger

// Ends running work from another thread: every child that was started with it is killed, and no further one
// starts. The work then fails with the error of its killed child; ask `cancelled` before showing that.
class CancelToken {
  public:
    void cancel();
    bool cancelled() const { return cancelled_; }
    // For spawn_ffmpeg. False when already cancelled.
    bool add(const std::shared_ptr<ChildHandle>& child);

  private:
    std::atomic<bool> cancelled_ = false;
    std::mutex lock_;
    std::vector<std::weak_ptr<ChildHandle>> children_;
};

// What every operation needs that runs ffmpeg: the program, and who may stop it.
struct Ffmpeg {
    std::filesystem::path program;  // as found by locate_ffmpeg
    std::shared_ptr<CancelToken> cancel = nullptr;
};

// Finds a working ffmpeg: the given path alone, else the one named by STAGE_FFMPEG, else the first in PATH.
MediaResult<std::filesystem::path> locate_ffmpeg(const std::optional<std::filesystem::path>& path = {});

struct FfmpegCommand {
    Ffmpeg ffmpeg;
    std::vector<std::string> arguments;
    bool input = false;            // standard input is a pipe, else nothing
    bool output = false;           // standard output is a pipe, else nothing
    std::filesystem::path folder;  // where it runs; empty: here
    size_t error_head = 0;  // how many bytes of error output to keep from its beginning, beside its tail
    // A child that uses no processor time for so long, while we wait for it, hangs on a dead drive and is
    // killed.
    std::chrono::seconds patience{300};
    std::chrono::seconds time_limit{0};  // for the whole run; 0: none

    FfmpegCommand& add(std::initializer_list<std::string_view> more) {
        arguments.insert(arguments.end(), more.begin(), more.end());
        return *this;
    }
};

// With the arguments that every run of ffmpeg begins with.
FfmpegCommand make_ffmpeg_command(const Ffmpeg& ffmpeg);

// How a child ended.
struct ExitReport {
    int status = 0;          // as waitpid gives it
    std::string error_head;  // the first bytes of its error output, as many as were asked for
    std::string error_text;  // the last 16384 bytes
    bool succeeded() const { return status == 0; }
};
// "exit status: 1", "signal: 9 (SIGKILL)"
std::string exit_status_text(int status);

// Frames are megabytes: with the usual 64 KB a pipe costs a tenth of an export.
constexpr int data_pipe_size = 1 << 20;

// One running child. Letting go of it kills and reaps the child.
class FfmpegProcess {
  public:
    FfmpegProcess(FfmpegProcess&&) noexcept;
    FfmpegProcess& operator=(FfmpegProcess&&) noexcept;
    ~FfmpegProcess();

    // Reads what is there, at least one byte; 0 at the end.
    MediaResult<size_t> read(std::span<uint8_t> bytes);
    // Reads until `bytes` is full or the output ends, and tells how much that was.
    MediaResult<size_t> read_full(std::span<uint8_t> bytes);
    // False when the child no longer takes input.
    MediaResult<bool> write(std::span<const uint8_t> bytes);
    // The same without copying them: they mustn't change before the child has read them, which it has once
    // `data_pipe_size` further bytes are written, or when it has ended.
    MediaResult<bool> lend(std::span<const uint8_t> bytes);
    bool has_input() const { return input_ >= 0; }
    void close_input();
    void close_output();

    // Ends the child at once. The only call that another thread may make.
    void kill();
    // Closes the pipes and waits for the end.
    MediaResult<ExitReport> wait();

  private:
    friend MediaResult<FfmpegProcess> spawn_ffmpeg(const FfmpegCommand& command);
    struct ErrorOutput;

    FfmpegProcess() = default;
    void drop();
    using WriteSome = ssize_t (*)(int fd, std::span<const uint8_t> bytes);
    MediaResult<bool> write_all(std::span<const uint8_t> bytes, WriteSome write_some);
    void wait_ready(int fd, short events);
    bool hangs();

    std::shared_ptr<ChildHandle> child_;
    int input_ = -1, output_ = -1;
    std::shared_ptr<ErrorOutput> errors_;
    std::thread error_reader_;
    std::chrono::seconds patience_{}, time_limit_{};
    std::chrono::steady_clock::time_point started_{}, busy_at_{};
    int64_t busy_ = 0;  // its processor time at `busy_at_`, when it was last seen to grow
};

MediaResult<FfmpegProcess> spawn_ffmpeg(const FfmpegCommand& command);

// Waits for the end; a failure quotes the last words of ffmpeg.
MediaResult<void> finish_ffmpeg(FfmpegProcess process);

// Runs a command to its end and hands over its output line by line, without the line ends.
MediaResult<ExitReport> run_ffmpeg_lines(const FfmpegCommand& command,
                                         const std::function<void(std::string_view)>& on_line);
// Runs a command to its end and collects its output, at most `limit` bytes: beyond them it is stopped.
struct CollectedRun {
    ExitReport report;
    std::string output;
};
MediaResult<CollectedRun> run_ffmpeg(const FfmpegCommand& command, size_t limit = SIZE_MAX);

}  // namespace stage
