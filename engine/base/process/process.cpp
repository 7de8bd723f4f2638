/*
 * Runs other programs, exchanges data with them through pipes and ends them together with their
 * process group. `start_child` opens the pipes and spawns the program; from then on a helper
 * thread collects the error output and feeds a given input text, while the caller reads and writes
 * the rest. The caller's waiting goes through `wait_ready`, which also enforces the time and idle
 * limits. `wait` comes last: it closes the pipes, kills what is left of the group, reaps the child
 * and joins the helper. Dropping a process kills it first and then does the same.
 */
#include "base/process/process.h"

#include <fcntl.h>
#include <poll.h>
#include <pthread.h>
#include <signal.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <utility>

#include "base/message.h"
#include "base/process/environment.h"
#include "base/process/spawn.h"
#include "base/text/number_text.h"
#include "base/text/tail.h"

namespace stage {

namespace fs = std::filesystem;
using std::chrono::milliseconds;
using std::chrono::steady_clock;

void ChildHandle::signal(int signal) {
    std::lock_guard guard(lock_);
    // A negative id addresses the whole group. After the child has been reaped the id is 0, which
    // must not get here, since it would signal this program's own group.
    if (id_ > 0) ::kill(-id_, signal);
}

std::optional<steady_clock::time_point> ChildHandle::ended() {
    std::lock_guard guard(lock_);
    siginfo_t info = {};
    // WNOWAIT leaves the ended child unreaped, so its id can't be given to another process before
    // `wait` is done. With WNOHANG the call also succeeds while the child runs, and then `si_pid`
    // stays 0.
    if (!ended_ && (id_ == 0 || (::waitid(P_PID, id_t(id_), &info, WEXITED | WNOWAIT | WNOHANG) == 0 &&
                                 info.si_pid != 0))) {
        // This is the time when the end was first noticed, and later calls return the same one.
        ended_ = steady_clock::now();
    }
    return ended_;
}

void CancelToken::cancel() {
    std::lock_guard guard(lock_);
    // Set under the same lock that `add` takes: a child is either in the list and killed here, or
    // refused there.
    cancelled_ = true;
    for (const std::weak_ptr<ChildHandle>& child : children_) {
        if (auto running = child.lock()) running->signal(SIGKILL);
    }
    children_.clear();
}

bool CancelToken::add(const std::shared_ptr<ChildHandle>& child) {
    std::lock_guard guard(lock_);
    if (cancelled_) return false;
    // Handles of finished children are removed here, or a token used for many children would keep
    // growing.
    std::erase_if(children_, [](const std::weak_ptr<ChildHandle>& old) { return old.expired(); });
    children_.push_back(child);
    return true;
}

std::string exit_status_text(int status) {
    if (!WIFSIGNALED(status)) return fill("exit status: {}", WEXITSTATUS(status));
    // Null for signals without a name. A killed child gives "signal: 9 (SIGKILL)".
    const char* name = ::sigabbrev_np(WTERMSIG(status));
    return fill("signal: {}{}", WTERMSIG(status), name ? fill(" (SIG{})", name) : "");
}

namespace {

// How long processes that the child left behind may keep writing.
constexpr auto left_patience = milliseconds(500);

auto failure(int code) {
    return fail(std::error_code(code, std::generic_category()));
}

void close_end(int& fd) {
    if (fd >= 0) ::close(fd);
    // Marks the descriptor as closed, since a second close could hit a file that has got the same
    // number meanwhile.
    fd = -1;
}

// Hands over the descriptor: the former owner keeps -1 and won't close it.
int take(int& fd) {
    return std::exchange(fd, -1);
}

// If this program runs with a standard descriptor closed, a new file may get a number from 0 to 2.
// This moves it to 3 or above; a failed -1 passes through.
int above_standard(int fd) {
    if (fd < 0 || fd > 2) return fd;
    int higher = ::fcntl(fd, F_DUPFD_CLOEXEC, 3);
    ::close(fd);
    return higher;
}

// Both ends of a pipe. They lie above the standard descriptors and are closed in every other child: an end
// that a second child inherits would keep the first one's input open for ever.
struct Pipe {
    int read_end = -1, write_end = -1;

    Pipe() = default;
    Pipe(const Pipe&) = delete;
    ~Pipe() {
        close_end(read_end);
        close_end(write_end);
    }
    bool open() {
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) < 0) return false;
        // Both ends are stored before either is checked, so the destructor closes one if moving
        // the other fails.
        read_end = above_standard(ends[0]);
        write_end = above_standard(ends[1]);
        return read_end >= 0 && write_end >= 0;
    }
};

std::vector<std::string> child_environment(const std::vector<ChildVariable>& changes) {
    std::vector<std::string> environment = environment_of_children();
    auto set = [&](std::string_view name, const std::optional<std::string>& value) {
        std::erase_if(environment, [&](const std::string& old) {
            // The "=" must follow directly, or changing PATH would also remove a variable such as
            // PATH_INFO.
            return old.starts_with(name) && old.size() > name.size() && old[name.size()] == '=';
        });
        if (value) environment.push_back(std::string(name) + "=" + *value);
    };
    // Applied in order, so the last change of a name counts. A change without a value removes the
    // variable.
    for (const ChildVariable& change : changes) set(change.name, change.value);
    return environment;
}

// Finds the program as a shell with that environment would.
std::string find_program(const std::string& program, const std::vector<std::string>& environment) {
    if (program.find('/') != program.npos) return program;
    std::string_view folders = "/usr/local/bin:/usr/bin:/bin";
    for (const std::string& variable : environment) {
        if (variable.starts_with("PATH=")) folders = std::string_view(variable).substr(5);
    }
    // The comparison includes the end, so that an empty part after a last colon counts too: "/a:"
    // yields "/a" and then the current folder.
    for (size_t begin = 0; begin <= folders.size();) {
        size_t end = std::min(folders.find(':', begin), folders.size());
        fs::path file = fs::path(folders.substr(begin, end - begin)) / program;
        std::error_code ignored;
        if (fs::is_regular_file(file, ignored) && ::access(file.c_str(), X_OK) == 0) {
            return fs::absolute(file, ignored);  // the child may run in another folder
        }
        begin = end + 1;
    }
    // `start_child` turns the empty result into ENOENT.
    return {};
}

}  // namespace

// Reads the error output and feeds the input while the program runs.
struct ChildProcess::Helper {
    int errors = -1, input = -1;
    // The only field that both threads use while the helper runs. The results are read after it
    // has been joined.
    std::atomic<bool> child_ended = false;
    std::string input_text;
    std::error_code input_error;
    size_t head_limit = 0;
    std::string head;
    TailText tail;
    size_t left = 65536;  // a pipe usually holds this much; more is from other processes

    explicit Helper(size_t tail_limit) : tail(tail_limit) {}
    ~Helper() {
        close_end(errors);
        close_end(input);
    }

    void run() {
        // Blocked in this thread only: writing to a child that has ended must not end the program.
        sigset_t sigpipe;
        ::sigemptyset(&sigpipe);
        ::sigaddset(&sigpipe, SIGPIPE);
        ::pthread_sigmask(SIG_BLOCK, &sigpipe, nullptr);
        std::string_view unfed = input_text;
        std::optional<steady_clock::time_point> ended;
        while (errors >= 0 || input >= 0) {
            // Closing the input tells the child that the text is complete.
            if (unfed.empty()) close_end(input);
            if (child_ended && !ended) ended = steady_clock::now();
            const bool is_left = ended && steady_clock::now() - *ended >= left_patience;
            // `poll` ignores negative descriptors, so an end that is already closed can stay in
            // the list.
            pollfd waiting[] = {{errors, POLLIN, 0}, {input, POLLOUT, 0}};
            // Wakes up at least every 500 ms to notice that the child has ended. Once the patience
            // is used up, it only fetches what is already there.
            const int ready = ::poll(waiting, 2, is_left ? 0 : int(left_patience.count()));
            // A process that the child left in another session may keep the error output open for ever.
            if (ended && (ready == 0 || left == 0)) return;
            if (ready <= 0) continue;
            // Any event counts, including a closed other end, which the read or write then
            // reports.
            if (waiting[0].revents) read_errors();
            if (waiting[1].revents) feed(unfed);
        }
    }
    void read_errors() {
        char bytes[4096];
        ssize_t got = ::read(errors, bytes, sizeof bytes);
        if (got < 0 && errno == EINTR) return;
        if (got <= 0) return close_end(errors);
        if (child_ended) left -= std::min(left, size_t(got));
        // The head takes only what still fits: with a limit of 100 and 90 bytes stored, 10 of 50
        // new ones. The tail gets them all.
        head.append(bytes, std::min(size_t(got), head_limit - head.size()));
        tail.append({bytes, size_t(got)});
    }
    void feed(std::string_view& unfed) {
        ssize_t written = ::write(input, unfed.data(), unfed.size());
        // The pipe doesn't block, so a write may take only a part; the rest waits for the next
        // turn.
        if (written >= 0) return unfed.remove_prefix(size_t(written));
        if (errno == EINTR || errno == EAGAIN) return;
        input_error = {errno, std::generic_category()};
        close_end(input);
    }
};

ChildResult<ChildProcess> start_child(const ChildCommand& command) {
    // Each pipe closes the ends that nobody has taken, so all the early returns below need no
    // cleanup.
    Pipe input, output, errors, nothing;
    // Opened for both directions, as it replaces the input as well as the output.
    nothing.read_end = above_standard(::open("/dev/null", O_RDWR | O_CLOEXEC));
    const bool has_input = command.input || command.input_text;
    if (nothing.read_end < 0 || !errors.open() || (has_input && !input.open()) ||
        (command.output && !output.open())) {
        return failure(errno);
    }
    ::fcntl(input.write_end, F_SETPIPE_SZ, data_pipe_size);
    ::fcntl(output.read_end, F_SETPIPE_SZ, data_pipe_size);
    ::fcntl(input.write_end, F_SETFL, O_NONBLOCK);

    ChildPlan plan;
    plan.environment = child_environment(command.environment);
    // Searches the PATH that the child will get, which the command may have changed.
    plan.program = find_program(command.program, plan.environment);
    plan.arguments = command.arguments;
    plan.folder = command.folder;
    plan.input = has_input ? input.read_end : nothing.read_end;
    plan.output = command.output ? output.write_end : nothing.read_end;
    plan.errors = errors.write_end;
    if (plan.program.empty()) return failure(ENOENT);
    if (command.cancel && command.cancel->cancelled()) return failure(ECANCELED);
    Result<pid_t, int> id = spawn(plan);
    if (!id) return failure(id.error());

    ChildProcess process;
    process.child_ = std::make_shared<ChildHandle>(*id);
    process.output_ = take(output.read_end);
    process.time_limit_ = command.time_limit;
    process.idle_limit_ = command.idle_limit;
    process.started_ = process.busy_at_ = steady_clock::now();
    // The helper must be filled completely before its thread starts, since the thread reads these
    // fields without a lock.
    process.helper_ = std::make_shared<ChildProcess::Helper>(command.error_tail);
    process.helper_->errors = take(errors.read_end);
    process.helper_->head_limit = command.error_head;
    if (command.input_text) process.helper_->input_text = *command.input_text;
    (command.input_text ? process.helper_->input : process.input_) = take(input.write_end);
    close_end(errors.write_end);  // otherwise the reader never sees the end
    close_end(input.read_end);    // the same for the writer
    try {
        // The thread shares ownership of the helper, so the process object can be moved while it
        // runs.
        process.helper_thread_ = std::thread([helper = process.helper_] { helper->run(); });
        ::pthread_setname_np(process.helper_thread_.native_handle(), "child errors");
    } catch (const std::system_error& error) {
        return fail(error.code());
    }
    if (command.guard) TRY(process.start_guard());
    // Catches a cancellation that came after the check before the spawn. As with the other
    // failures from here on, leaving the function destroys `process`, which kills and reaps the
    // child.
    if (command.cancel && !command.cancel->add(process.child_)) return failure(ECANCELED);
    return process;
}

// If this program crashes, the kernel ends only the child itself. A shell in the child's group then sees the
// pipe close that nobody else holds, and ends the whole group.
ChildResult<void> ChildProcess::start_guard() {
    Pipe input;
    const int nothing = above_standard(::open("/dev/null", O_RDWR | O_CLOEXEC));
    if (nothing < 0 || !input.open()) {
        if (nothing >= 0) ::close(nothing);
        return failure(errno);
    }
    // The shell blocks in `read` until the pipe closes, and `kill -KILL 0` then hits its own
    // group, which is the child's. The ignored signals would otherwise end the guard too early.
    const ChildPlan plan{.program = "/bin/sh",
                         .arguments = {"-c", "trap '' HUP INT TERM; read end; kill -KILL 0"},
                         .environment = {},
                         .folder = "/",
                         .input = input.read_end,
                         .output = nothing,
                         .errors = nothing,
                         .group = child_->id_};
    const Result<pid_t, int> id = spawn(plan);
    ::close(nothing);
    if (!id) return failure(id.error());
    guard_ = *id;
    // Kept open until `wait`; the kernel closes it if this program dies.
    guard_input_ = take(input.write_end);
    return {};
}

ChildProcess::ChildProcess(ChildProcess&& other) noexcept {
    *this = std::move(other);
}

ChildProcess& ChildProcess::operator=(ChildProcess&& other) noexcept {
    if (this == &other) return *this;
    // Ends the child held so far and joins its helper, since assigning to a thread that is still
    // joinable would terminate the program.
    drop();
    child_ = std::move(other.child_);
    input_ = take(other.input_);
    output_ = take(other.output_);
    left_ = other.left_;
    guard_ = std::exchange(other.guard_, 0);
    guard_input_ = take(other.guard_input_);
    lines_ = std::move(other.lines_);
    lines_begin_ = other.lines_begin_;
    helper_ = std::move(other.helper_);
    helper_thread_ = std::move(other.helper_thread_);
    time_limit_ = other.time_limit_;
    idle_limit_ = other.idle_limit_;
    started_ = other.started_;
    busy_at_ = other.busy_at_;
    busy_ = other.busy_;
    timed_out_ = other.timed_out_;
    return *this;
}

ChildProcess::~ChildProcess() {
    drop();
}

void ChildProcess::kill() {
    if (child_) child_->signal(SIGKILL);
}

void ChildProcess::drop() {
    // True for a process that has been moved from or waited for, so destroying it does nothing.
    if (!child_) return;
    kill();
    (void)wait();
}

void ChildProcess::close_input() {
    close_end(input_);
}

void ChildProcess::close_output() {
    close_end(output_);
}

namespace {

// The running processes of a group.
std::vector<pid_t> group_members(pid_t group) {
    std::vector<pid_t> members;
    std::error_code error;
    for (fs::directory_iterator entries("/proc", error), end; !error && entries != end;
         entries.increment(error)) {
        std::optional<int64_t> id = parse_integer(entries->path().filename().native());
        // Processes may end during the search; `getpgid` then returns -1, which matches no group.
        if (!id || ::getpgid(pid_t(*id)) != group) continue;
        std::string text;
        std::getline(std::ifstream(entries->path() / "stat"), text);
        // The state follows the name in parentheses, and the name may itself contain ") ", so the
        // last one counts: "12 (a) b) S" gives S. Zombies (Z) have already ended and are left out.
        size_t state = text.rfind(") ");
        if (state != text.npos && text.substr(state + 2, 1) != "Z") members.push_back(pid_t(*id));
    }
    return members;
}

int64_t processor_time(pid_t process) {
    clockid_t clock;
    timespec time = {};
    if (::clock_getcpuclockid(process, &clock) != 0 || ::clock_gettime(clock, &time) != 0) return 0;
    // In milliseconds: 2 s and 500000000 ns make 2500.
    return int64_t(time.tv_sec) * 1000 + time.tv_nsec / 1000000;
}

}  // namespace

bool ChildProcess::is_left() const {
    const auto ended = child_->ended();
    return ended && steady_clock::now() - *ended >= left_patience;
}

bool ChildProcess::is_late() const {
    // A limit of 0 means none.
    return time_limit_ > milliseconds(0) && steady_clock::now() - started_ >= time_limit_;
}

// Measures processor time rather than elapsed time: a long film may take minutes to reach its first wanted
// frame. Counts the whole group, as some programs let others do the work.
bool ChildProcess::is_idle() {
    if (idle_limit_ <= milliseconds(0)) return false;
    int64_t busy = 0;
    for (pid_t member : group_members(child_->id_)) busy += processor_time(member);
    const steady_clock::time_point now = steady_clock::now();
    // Idle means that the sum has stayed the same for longer than the limit. The first unchanged
    // sum therefore isn't enough, and any change starts the time again.
    if (busy == busy_) return now - busy_at_ > idle_limit_;
    busy_ = busy;  // a drop means that one of them has ended, which is progress too
    busy_at_ = now;
    return false;
}

void ChildProcess::end_late() {
    // Stops `wait_ready` from checking the limits again, so the child is killed for them only
    // once.
    timed_out_ = true;
    child_->signal(SIGKILL);
}

// Returns true when the descriptor is ready or its other end is closed; a child that hangs is killed here,
// which closes it. Returns false when `wait` has passed, or when only other processes still hold the other
// end.
bool ChildProcess::wait_ready(int fd, short events, std::optional<milliseconds> wait) {
    const steady_clock::time_point begin = steady_clock::now();
    // Only time spent waiting here counts as idle. While the caller did something else, the child
    // may have been held up by a full or empty pipe.
    if (idle_limit_ > milliseconds(0)) busy_at_ = begin;  // without it two threads may wait here
    pollfd waiting = {fd, events, 0};
    for (;;) {
        // Determined before polling, so that data which is already there is still found once
        // before giving up.
        const bool left = is_left(), may_hang = !timed_out_ && !child_->ended();
        if (may_hang && is_late()) {
            end_late();
            continue;
        }
        const steady_clock::time_point now = steady_clock::now();
        // Wakes up every 500 ms at the latest to look at the child again. If 200 ms of the time
        // limit remain, it waits only for those.
        auto turn = left ? milliseconds(0) : left_patience;
        // Rounded up, since a rest of 0.3 ms would otherwise become 0 and make the loop spin.
        if (wait) turn = std::min(turn, std::chrono::ceil<milliseconds>(begin + *wait - now));
        if (may_hang && time_limit_ > milliseconds(0)) {
            turn = std::min(turn, std::chrono::ceil<milliseconds>(started_ + time_limit_ - now));
        }
        // A negative time would make `poll` wait for ever.
        if (::poll(&waiting, 1, std::max(0, int(turn.count()))) > 0) return true;
        if (left || (wait && steady_clock::now() - begin >= *wait)) return false;
        if (may_hang && is_idle()) end_late();
    }
}

// Returns 0 at the end of the output, when it is closed, and when only other processes still hold
// it.
ChildResult<size_t> ChildProcess::read(std::span<uint8_t> bytes) {
    if (output_ < 0 || bytes.empty()) return size_t(0);
    for (;;) {
        // Asked before reading: only bytes read after the child had ended use up `left_`, which
        // limits how much other processes may add.
        const bool ended = child_->ended().has_value();
        if (left_ == 0 || !wait_ready(output_, POLLIN)) return size_t(0);
        ssize_t got = ::read(output_, bytes.data(), bytes.size());
        if (got >= 0 && ended) left_ -= std::min(left_, size_t(got));
        if (got >= 0) return size_t(got);
        if (errno != EINTR) return failure(errno);
    }
}

ChildResult<size_t> ChildProcess::read_full(std::span<uint8_t> bytes) {
    size_t size = 0;
    // Ends early only when `read` returns 0, so fewer bytes than requested mean that the output is
    // over.
    while (size < bytes.size()) {
        size_t got = TRY(read(bytes.subspan(size)));
        if (got == 0) break;
        size += got;
        // ffmpeg writes in pieces of 32 KB. Waking up for each one costs more than reading it.
        constexpr size_t piece = 32768;
        // Sleeps only after a small read with more than 128 KB still missing, so that the next
        // read finds several pieces at once.
        if (got <= 2 * piece && bytes.size() - size > 4 * piece) ::usleep(100);
    }
    return size;
}

ChildResult<ChildLine> ChildProcess::read_line(std::string& line, std::optional<milliseconds> wait) {
    auto give = [&](size_t size, size_t end_size) {
        // For "ab\r\n" the size is 3 and the end 1: the line becomes "ab" and the beginning moves
        // by 4. Without a newline, a final "\r" is kept.
        line.assign(lines_, lines_begin_, size);
        if (end_size && line.ends_with('\r')) line.pop_back();
        lines_begin_ += size + end_size;
        return ChildLine::Read;
    };
    const std::optional<steady_clock::time_point> until =
        wait ? std::optional(steady_clock::now() + *wait) : std::nullopt;
    // Bytes that have been searched once aren't searched again when more of a long line arrives.
    for (size_t searched = lines_begin_;;) {
        if (size_t end = lines_.find('\n', searched); end != lines_.npos) return give(end - lines_begin_, 1);
        // Lines already given are removed only when no complete one is left, so many short lines
        // cost a single move.
        lines_.erase(0, lines_begin_);
        lines_begin_ = 0;
        searched = lines_.size();
        // A line that never ends is given in pieces, so the buffer can't grow without limit.
        if (searched >= max_child_line) return give(max_child_line, 0);
        if (until) {
            auto left = std::chrono::ceil<milliseconds>(*until - steady_clock::now());
            if (output_ >= 0 && !wait_ready(output_, POLLIN, std::max(left, milliseconds(0))) && !is_left()) {
                // The unfinished line stays in the buffer for the next call.
                return ChildLine::Later;
            }
        }
        uint8_t bytes[65536];
        size_t got = TRY(read(bytes));
        // A last line without a newline is still given, and the call after it returns `End`.
        if (got == 0) return lines_.empty() ? ChildLine::End : give(lines_.size(), 0);
        lines_.append(reinterpret_cast<char*>(bytes), got);
    }
}

namespace {

// Writing to a child that has ended raises SIGPIPE, which would end this program too. How to handle that
// signal is up to the application, so it is held back and discarded here.
class HeldSigpipe {
  public:
    HeldSigpipe() {
        ::sigemptyset(&sigpipe_);
        ::sigaddset(&sigpipe_, SIGPIPE);
        sigset_t pending;
        ::sigpending(&pending);
        // A signal that was already waiting isn't ours, so the destructor leaves it alone.
        was_pending_ = ::sigismember(&pending, SIGPIPE);
        ::pthread_sigmask(SIG_BLOCK, &sigpipe_, &before_);
    }
    ~HeldSigpipe() {
        timespec now = {};
        // Must happen before the old mask returns, or the signal would be delivered after all. The
        // time of zero makes this return at once if there is none.
        if (!was_pending_) ::sigtimedwait(&sigpipe_, nullptr, &now);
        ::pthread_sigmask(SIG_SETMASK, &before_, nullptr);
    }
    HeldSigpipe(const HeldSigpipe&) = delete;

  private:
    sigset_t sigpipe_, before_;
    bool was_pending_;
};

}  // namespace

ChildResult<bool> ChildProcess::write(std::span<const uint8_t> bytes) {
    return write_all(bytes, [](int fd, auto bytes) { return ::write(fd, bytes.data(), bytes.size()); });
}

ChildResult<bool> ChildProcess::write(std::string_view text) {
    return write(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()));
}

// Passes the pages themselves to the pipe instead of copying them, so the bytes must stay
// unchanged until the child has read them.
ChildResult<bool> ChildProcess::lend(std::span<const uint8_t> bytes) {
    return write_all(bytes, [](int fd, auto bytes) {
        const iovec pages{const_cast<uint8_t*>(bytes.data()), bytes.size()};
        const ssize_t lent = ::vmsplice(fd, &pages, 1, SPLICE_F_NONBLOCK);
        // Where the system can't lend the pages, an ordinary write does the work. The other three
        // errors are left to `write_all`.
        const bool refused = lent < 0 && errno != EAGAIN && errno != EINTR && errno != EPIPE;
        return refused ? ::write(fd, bytes.data(), bytes.size()) : lent;
    });
}

// Returns true once all bytes are in the pipe and false if the child no longer takes them. After a
// time-out the pipe is closed, so that also ends in false.
ChildResult<bool> ChildProcess::write_all(std::span<const uint8_t> bytes, WriteSome write_some) {
    HeldSigpipe held;
    while (!bytes.empty()) {
        if (input_ < 0) return false;
        if (!wait_ready(input_, POLLOUT)) return false;
        ssize_t written = write_some(input_, bytes);
        if (written >= 0) {
            // Of 100000 bytes a pipe may take 65536; the next turn offers the other 34464.
            bytes = bytes.subspan(size_t(written));
        } else if (errno == EPIPE) {
            return false;
        } else if (errno != EINTR && errno != EAGAIN) {
            return failure(errno);
        }
    }
    return true;
}

bool ChildProcess::ended() const {
    return !child_ || child_->ended();
}

// Waits for the child and the rest of its group, except for the guard, which runs until `wait`.
// Call it before `wait`, which gives up `child_`.
bool ChildProcess::wait_group(milliseconds limit) const {
    const steady_clock::time_point until = steady_clock::now() + limit;
    const auto runs = [&] {
        return std::ranges::any_of(group_members(child_->id_), [&](pid_t id) { return id != guard_; });
    };
    while (!ended() || runs()) {
        if (steady_clock::now() >= until) return false;
        ::usleep(30000);
    }
    return true;
}

ChildResult<ChildExit> ChildProcess::wait() {
    // A child that waits for input sees its end now, and one that still writes output gets SIGPIPE
    // instead of blocking for ever.
    close_input();
    close_output();
    // This descriptor becomes readable when the child ends, so `wait_ready` can apply the limits
    // here too.
    if (int exited = int(::syscall(SYS_pidfd_open, child_->id_, 0)); exited >= 0) {
        wait_ready(exited, POLLIN);
        ::close(exited);
    }
    siginfo_t info;
    // Leaves the child unreaped, so that its id still names the group for the signal below.
    while (::waitid(P_PID, id_t(child_->id_), &info, WEXITED | WNOWAIT) < 0 && errno == EINTR) {
    }
    child_->signal(SIGKILL);  // processes left by a wrapper script would keep the error output open

    if (guard_ > 0) {
        // The guard belongs to the group that was just killed, so this doesn't wait for its pipe
        // to close.
        while (::waitpid(guard_, nullptr, 0) < 0 && errno == EINTR) {
        }
        close_end(guard_input_);
        guard_ = 0;
    }

    ChildExit exit;
    exit.timed_out = timed_out_;
    int error = 0;
    {
        // Reaping and clearing the id happen under one lock, so a cancellation from another thread
        // can't signal an id that the system has already reused.
        std::lock_guard guard(child_->lock_);
        while (::waitpid(child_->id_, &exit.status, 0) < 0) {
            if (errno == EINTR) continue;
            error = errno;
            break;
        }
        child_->id_ = 0;
    }
    if (helper_thread_.joinable()) {
        // Starts the helper's last 500 ms. Its results may be read only after the join.
        helper_->child_ended = true;
        helper_thread_.join();
        exit.error_head = std::move(helper_->head);
        exit.error_text = helper_->tail.text();
        exit.input_error = helper_->input_error;
    }
    helper_.reset();
    child_.reset();
    // Reported only now, when everything has been released.
    if (error) return failure(error);
    return exit;
}

ChildResult<ChildRun> run_child(ChildCommand command, size_t limit) {
    command.output = true;
    ChildProcess process = TRY(start_child(command));
    ChildRun run;
    uint8_t bytes[65536];
    while (run.output.size() < limit) {
        size_t got = TRY(process.read(bytes));
        if (got == 0) break;
        // With a limit of 100000 and 65536 bytes stored, only 34464 more are taken. `wait` then
        // closes the output, so a child that goes on writing may end by SIGPIPE.
        run.output.append(reinterpret_cast<char*>(bytes), std::min(got, limit - run.output.size()));
    }
    run.exit = TRY(process.wait());
    return run;
}

ChildResult<ChildExit> run_child_lines(ChildCommand command,
                                       const std::function<void(std::string_view)>& on_line) {
    command.output = true;
    ChildProcess process = TRY(start_child(command));
    // Reused for each line, so the view that `on_line` gets is valid only during the call.
    std::string line;
    while (TRY(process.read_line(line)) != ChildLine::End) on_line(line);
    return process.wait();
}

}  // namespace stage
