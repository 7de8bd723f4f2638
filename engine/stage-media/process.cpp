#include "stage-media/process.h"

#include <fcntl.h>
#include <poll.h>
#include <pthread.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <system_error>
#include <utility>

#include "base/message.h"
#include "base/unicode.h"
#include "stage-media/spawn.h"
#include "stage-media/tail.h"

namespace stage {

using std::chrono::seconds;
using std::chrono::steady_clock;

// A signal goes out only while the child isn't reaped: afterwards its ID may belong to a stranger.
struct ChildHandle {
    std::mutex lock;
    pid_t id = 0;  // 0 once it is reaped

    void kill() {
        std::lock_guard guard(lock);
        if (id > 0) ::kill(-id, SIGKILL);
    }
};

void CancelToken::cancel() {
    std::lock_guard guard(lock_);
    cancelled_ = true;
    for (const std::weak_ptr<ChildHandle>& child : children_) {
        if (auto running = child.lock()) running->kill();
    }
    children_.clear();
}

bool CancelToken::add(const std::shared_ptr<ChildHandle>& child) {
    std::lock_guard guard(lock_);
    if (cancelled_) return false;
    std::erase_if(children_, [](const std::weak_ptr<ChildHandle>& old) { return old.expired(); });
    children_.push_back(child);
    return true;
}

FfmpegCommand make_ffmpeg_command(const Ffmpeg& ffmpeg) {
    FfmpegCommand command;
    command.ffmpeg = ffmpeg;
    command.arguments = {"-hide_banner", "-nostdin", "-nostats", "-xerror"};
    return command;
}

std::string exit_status_text(int status) {
    if (!WIFSIGNALED(status)) return fill("exit status: {}", WEXITSTATUS(status));
    const char* name = ::sigabbrev_np(WTERMSIG(status));
    return fill("signal: {}{}", WTERMSIG(status), name ? fill(" (SIG{})", name) : "");
}

struct FfmpegProcess::ErrorOutput {
    int fd = -1;
    size_t head_limit = 0;
    std::string head;
    TailText tail{16384};

    ~ErrorOutput() {
        if (fd >= 0) ::close(fd);
    }
    void read_all() {
        char bytes[4096];
        for (;;) {
            ssize_t got = ::read(fd, bytes, sizeof bytes);
            if (got < 0 && errno == EINTR) continue;
            if (got <= 0) return;
            head.append(bytes, std::min(size_t(got), head_limit - head.size()));
            tail.append({bytes, size_t(got)});
        }
    }
};

namespace {

// Both ends of a pipe, above the standard descriptors and closed in every other child: an end that a second
// ffmpeg inherits would keep the first one's input open for ever.
struct Pipe {
    int read_end = -1, write_end = -1;

    Pipe() = default;
    Pipe(const Pipe&) = delete;
    ~Pipe() {
        close(read_end);
        close(write_end);
    }
    static void close(int& fd) {
        if (fd >= 0) ::close(fd);
        fd = -1;
    }
    bool open() {
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) < 0) return false;
        read_end = above_standard(ends[0]);
        write_end = above_standard(ends[1]);
        return read_end >= 0 && write_end >= 0;
    }
    static int above_standard(int fd) {
        if (fd < 0 || fd > 2) return fd;
        int higher = ::fcntl(fd, F_DUPFD_CLOEXEC, 3);
        ::close(fd);
        return higher;
    }
};

int take(int& fd) {
    return std::exchange(fd, -1);
}

}  // namespace

MediaResult<FfmpegProcess> spawn_ffmpeg(const FfmpegCommand& command) {
    Pipe input, output, errors, nothing;
    nothing.read_end = Pipe::above_standard(::open("/dev/null", O_RDWR | O_CLOEXEC));
    if (nothing.read_end < 0 || !errors.open() || (command.input && !input.open()) ||
        (command.output && !output.open())) {
        return io_error(errno);
    }
    ::fcntl(input.write_end, F_SETPIPE_SZ, data_pipe_size);
    ::fcntl(output.read_end, F_SETPIPE_SZ, data_pipe_size);
    ::fcntl(input.write_end, F_SETFL, O_NONBLOCK);

    ChildPlan plan;
    plan.arguments.push_back(command.ffmpeg.program);
    plan.arguments.insert(plan.arguments.end(), command.arguments.begin(), command.arguments.end());
    plan.folder = command.folder;
    plan.input = command.input ? input.read_end : nothing.read_end;
    plan.output = command.output ? output.write_end : nothing.read_end;
    plan.errors = errors.write_end;
    if (command.ffmpeg.cancel && command.ffmpeg.cancel->cancelled()) return io_error(ECANCELED);
    Result<pid_t, int> id = start_child(plan);
    if (!id) return io_error(id.error());

    FfmpegProcess process;
    process.child_ = std::make_shared<ChildHandle>();
    process.child_->id = *id;
    process.input_ = take(input.write_end);
    process.output_ = take(output.read_end);
    process.patience_ = command.patience;
    process.time_limit_ = command.time_limit;
    process.started_ = process.busy_at_ = steady_clock::now();
    process.errors_ = std::make_shared<FfmpegProcess::ErrorOutput>();
    process.errors_->fd = take(errors.read_end);
    process.errors_->head_limit = command.error_head;
    Pipe::close(errors.write_end);  // else the reader never sees the end
    try {
        process.error_reader_ = std::thread([errors = process.errors_] { errors->read_all(); });
        ::pthread_setname_np(process.error_reader_.native_handle(), "FFmpeg stderr");
    } catch (const std::system_error& error) {
        return io_error(error.code().value());
    }
    if (command.ffmpeg.cancel && !command.ffmpeg.cancel->add(process.child_)) return io_error(ECANCELED);
    return process;
}

FfmpegProcess::FfmpegProcess(FfmpegProcess&& other) noexcept {
    *this = std::move(other);
}

FfmpegProcess& FfmpegProcess::operator=(FfmpegProcess&& other) noexcept {
    if (this == &other) return *this;
    drop();
    child_ = std::move(other.child_);
    input_ = take(other.input_);
    output_ = take(other.output_);
    errors_ = std::move(other.errors_);
    error_reader_ = std::move(other.error_reader_);
    patience_ = other.patience_;
    time_limit_ = other.time_limit_;
    started_ = other.started_;
    busy_at_ = other.busy_at_;
    busy_ = other.busy_;
    return *this;
}

FfmpegProcess::~FfmpegProcess() {
    drop();
}

void FfmpegProcess::kill() {
    if (child_) child_->kill();
}

void FfmpegProcess::drop() {
    if (!child_) return;
    kill();
    (void)wait();
}

void FfmpegProcess::close_input() {
    Pipe::close(input_);
}

void FfmpegProcess::close_output() {
    Pipe::close(output_);
}

// Time spent working counts, not time passed: a long film may take minutes to reach its first wanted frame.
bool FfmpegProcess::hangs() {
    steady_clock::time_point now = steady_clock::now();
    if (time_limit_ > seconds(0) && now - started_ > time_limit_) return true;
    clockid_t clock;
    timespec time = {};
    if (::clock_getcpuclockid(child_->id, &clock) != 0 || ::clock_gettime(clock, &time) != 0) return false;
    int64_t busy = int64_t(time.tv_sec) * 1000 + time.tv_nsec / 1000000;
    if (busy == busy_) return now - busy_at_ > patience_;
    busy_ = busy;
    busy_at_ = now;
    return false;
}

// Returns when the descriptor is ready, or its other end closed: at the latest when a child that hangs is
// killed here.
void FfmpegProcess::wait_ready(int fd, short events) {
    busy_at_ = steady_clock::now();
    pollfd waiting = {fd, events, 0};
    while (::poll(&waiting, 1, 500) <= 0) {
        if (hangs()) child_->kill();
    }
}

MediaResult<size_t> FfmpegProcess::read(std::span<uint8_t> bytes) {
    if (output_ < 0 || bytes.empty()) return size_t(0);
    for (;;) {
        wait_ready(output_, POLLIN);
        ssize_t got = ::read(output_, bytes.data(), bytes.size());
        if (got >= 0) return size_t(got);
        if (errno != EINTR) return io_error(errno);
    }
}

MediaResult<size_t> FfmpegProcess::read_full(std::span<uint8_t> bytes) {
    size_t size = 0;
    while (size < bytes.size()) {
        size_t got = TRY(read(bytes.subspan(size)));
        if (got == 0) break;
        size += got;
        // ffmpeg writes pieces of 32 KB. Waking up for each of them costs more than what they hold.
        constexpr size_t piece = 32768;
        if (got <= 2 * piece && bytes.size() - size > 4 * piece) ::usleep(100);
    }
    return size;
}

namespace {

// Writing to a child that has ended raises SIGPIPE, which would end this program too. Its handling belongs to
// the application, so the signal is held back and taken away here.
class HeldSigpipe {
  public:
    HeldSigpipe() {
        ::sigemptyset(&sigpipe_);
        ::sigaddset(&sigpipe_, SIGPIPE);
        sigset_t pending;
        ::sigpending(&pending);
        was_pending_ = ::sigismember(&pending, SIGPIPE);
        ::pthread_sigmask(SIG_BLOCK, &sigpipe_, &before_);
    }
    ~HeldSigpipe() {
        timespec now = {};
        if (!was_pending_) ::sigtimedwait(&sigpipe_, nullptr, &now);
        ::pthread_sigmask(SIG_SETMASK, &before_, nullptr);
    }
    HeldSigpipe(const HeldSigpipe&) = delete;

  private:
    sigset_t sigpipe_, before_;
    bool was_pending_;
};

}  // namespace

MediaResult<bool> FfmpegProcess::write(std::span<const uint8_t> bytes) {
    return write_all(bytes, [](int fd, auto bytes) { return ::write(fd, bytes.data(), bytes.size()); });
}

MediaResult<bool> FfmpegProcess::lend(std::span<const uint8_t> bytes) {
    return write_all(bytes, [](int fd, auto bytes) {
        const iovec pages{const_cast<uint8_t*>(bytes.data()), bytes.size()};
        const ssize_t lent = ::vmsplice(fd, &pages, 1, SPLICE_F_NONBLOCK);
        const bool refused = lent < 0 && errno != EAGAIN && errno != EINTR && errno != EPIPE;
        return refused ? ::write(fd, bytes.data(), bytes.size()) : lent;
    });
}

MediaResult<bool> FfmpegProcess::write_all(std::span<const uint8_t> bytes, WriteSome write_some) {
    HeldSigpipe held;
    while (!bytes.empty()) {
        if (input_ < 0) return false;
        wait_ready(input_, POLLOUT);
        ssize_t written = write_some(input_, bytes);
        if (written >= 0) {
            bytes = bytes.subspan(size_t(written));
        } else if (errno == EPIPE) {
            return false;
        } else if (errno != EINTR && errno != EAGAIN) {
            return io_error(errno);
        }
    }
    return true;
}

MediaResult<ExitReport> FfmpegProcess::wait() {
    close_input();
    close_output();
    if (int exited = int(::syscall(SYS_pidfd_open, child_->id, 0)); exited >= 0) {
        wait_ready(exited, POLLIN);
        ::close(exited);
    }
    siginfo_t info;
    while (::waitid(P_PID, id_t(child_->id), &info, WEXITED | WNOWAIT) < 0 && errno == EINTR) {
    }
    child_->kill();  // what a wrapper script left running would keep the error output open

    ExitReport report;
    int error = 0;
    {
        std::lock_guard guard(child_->lock);
        while (::waitpid(child_->id, &report.status, 0) < 0) {
            if (errno == EINTR) continue;
            error = errno;
            break;
        }
        child_->id = 0;
    }
    if (error_reader_.joinable()) {
        error_reader_.join();
        report.error_head = std::move(errors_->head);
        report.error_text = errors_->tail.text();
    }
    errors_.reset();
    child_.reset();
    if (error) return io_error(error);
    return report;
}

MediaResult<void> finish_ffmpeg(FfmpegProcess process) {
    ExitReport report = TRY(process.wait());
    if (report.succeeded()) return {};
    return process_failure(
        fill("{}: {}", exit_status_text(report.status), trim_white_space(to_utf8(report.error_text))));
}

MediaResult<CollectedRun> run_ffmpeg(const FfmpegCommand& command, size_t limit) {
    FfmpegCommand piped = command;
    piped.output = true;
    FfmpegProcess process = TRY(spawn_ffmpeg(piped));
    CollectedRun run;
    uint8_t bytes[65536];
    while (run.output.size() < limit) {
        size_t got = TRY(process.read(bytes));
        if (got == 0) break;
        run.output.append(reinterpret_cast<char*>(bytes), std::min(got, limit - run.output.size()));
    }
    run.report = TRY(process.wait());
    return run;
}

MediaResult<ExitReport> run_ffmpeg_lines(const FfmpegCommand& command,
                                         const std::function<void(std::string_view)>& on_line) {
    FfmpegCommand piped = command;
    piped.output = true;
    FfmpegProcess process = TRY(spawn_ffmpeg(piped));
    std::string text;
    uint8_t bytes[65536];
    for (;;) {
        size_t got = TRY(process.read(bytes));
        if (got == 0) break;
        text.append(reinterpret_cast<char*>(bytes), got);
        size_t begin = 0;
        for (size_t end; (end = text.find('\n', begin)) != text.npos; begin = end + 1) {
            std::string_view line(text.data() + begin, end - begin);
            if (line.ends_with('\r')) line.remove_suffix(1);
            on_line(line);
        }
        text.erase(0, begin);
    }
    if (!text.empty()) on_line(text);
    return process.wait();
}

}  // namespace stage
