#include "base/process/spawn.h"

#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <condition_variable>
#include <deque>
#include <future>
#include <mutex>
#include <system_error>
#include <thread>

namespace stage {
namespace {

// Runs in the child, in memory that it shares with the parent: makes only system calls and changes nothing.
[[noreturn]] void become(const ChildPlan& plan, char* const* arguments, char* const* environment,
                         pid_t parent, volatile int* error) {
    // The parent's handlers must not run here. If SIGPIPE stayed ignored, a child would go on writing for
    // ever.
    struct sigaction usual = {};
    usual.sa_handler = SIG_DFL;
    for (int signal = 1; signal < NSIG; ++signal) ::sigaction(signal, &usual, nullptr);
    sigset_t none;
    ::sigemptyset(&none);
    ::pthread_sigmask(SIG_SETMASK, &none, nullptr);

    bool ready = ::setpgid(0, plan.group) == 0;
    if (plan.group == 0) ::prctl(PR_SET_PDEATHSIG, SIGKILL);
    ready = ready && ::getppid() == parent && ::dup2(plan.input, 0) >= 0 && ::dup2(plan.output, 1) >= 0 &&
            ::dup2(plan.errors, 2) >= 0 && (plan.folder.empty() || ::chdir(plan.folder.c_str()) == 0);
    if (ready) ::execve(arguments[0], arguments, environment);
    *error = errno;
    ::_exit(127);
}

// Uses vfork: copying the page tables of a large program takes longer than starting most programs.
[[gnu::noinline]] pid_t fork_and_become(const ChildPlan& plan, char* const* arguments,
                                        char* const* environment, pid_t parent, volatile int* error) {
    pid_t child = ::vfork();
    if (child == 0) become(plan, arguments, environment, parent, error);
    return child;
}

std::vector<char*> pointers(const std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (const std::string& text : texts) pointers.push_back(const_cast<char*>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

Result<pid_t, int> start_here(const ChildPlan& plan) {
    std::vector<char*> arguments = pointers(plan.arguments);
    arguments.insert(arguments.begin(), const_cast<char*>(plan.program.c_str()));
    const std::vector<char*> environment = pointers(plan.environment);
    volatile int error = 0;
    pid_t child = fork_and_become(plan, arguments.data(), environment.data(), ::getpid(), &error);
    if (child < 0) return fail(errno);
    if (error == 0) return child;
    while (::waitpid(child, nullptr, 0) < 0 && errno == EINTR) {
    }
    return fail(int(error));
}

// The kernel kills a child when the thread that started it ends, not when the program does. So one thread
// that never ends starts them all.
class Starter {
  public:
    // Never destroyed, since its thread outlives all static objects. After a fork the new process needs a
    // thread of its own.
    static Starter& get() {
        static std::mutex lock;
        static Starter* starter = nullptr;
        std::lock_guard guard(lock);
        if (!starter || starter->owner_ != ::getpid()) starter = new Starter;
        return *starter;
    }

    Starter() {
        std::thread thread([this] { run(); });
        ::pthread_setname_np(thread.native_handle(), "child starter");
        thread.detach();
    }

    Result<pid_t, int> start(const ChildPlan& plan) {
        Request request{&plan, {}};
        std::future<Result<pid_t, int>> answer = request.answer.get_future();
        {
            std::lock_guard guard(lock_);
            requests_.push_back(&request);
        }
        wake_.notify_one();
        return answer.get();
    }

  private:
    struct Request {
        const ChildPlan* plan;
        std::promise<Result<pid_t, int>> answer;
    };

    void run() {
        sigset_t all;
        ::sigfillset(&all);
        ::pthread_sigmask(SIG_SETMASK, &all, nullptr);
        for (;;) {
            std::unique_lock guard(lock_);
            wake_.wait(guard, [&] { return !requests_.empty(); });
            // The promise is moved here, since the waiting side may be gone before set_value returns.
            Request request = std::move(*requests_.front());
            requests_.pop_front();
            guard.unlock();
            request.answer.set_value(start_here(*request.plan));
        }
    }

    pid_t owner_ = ::getpid();
    std::mutex lock_;
    std::condition_variable wake_;
    std::deque<Request*> requests_;
};

}  // namespace

Result<pid_t, int> spawn(const ChildPlan& plan) {
    try {
        return Starter::get().start(plan);
    } catch (const std::system_error& error) {  // no thread could be started
        return fail(error.code().value());
    }
}

}  // namespace stage
