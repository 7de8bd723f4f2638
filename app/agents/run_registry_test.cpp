#include "agents/run_registry.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace app {
namespace {

pid_t start_sleeper(bool is_deaf = false) {
    if (is_deaf) signal(SIGTERM, SIG_IGN);
    const pid_t pid = fork();
    signal(SIGTERM, is_deaf && pid == 0 ? SIG_IGN : SIG_DFL);
    if (pid == 0) {
        setpgid(0, 0);
        for (;;) pause();
    }
    setpgid(pid, pid);
    return pid;
}
bool was_ended(pid_t pid, int by = SIGTERM) {
    int status = 0;
    return waitpid(pid, &status, 0) == pid && WIFSIGNALED(status) && WTERMSIG(status) == by;
}

TEST(AgentRunRegistry, ARunThatTakesTheIdOfAnotherStopsItAndKeepsItsOwnEntry) {
    AgentRunRegistry runs;
    EXPECT_TRUE(runs.is_stopped("a"));
    const uint64_t first = runs.insert("a", ChatSurface::Stage);
    const pid_t pid = start_sleeper();
    EXPECT_TRUE(runs.set_pid("a", first, pid));

    const uint64_t second = runs.insert("a", ChatSurface::Stage);
    EXPECT_TRUE(was_ended(pid));
    runs.remove("a", first);
    EXPECT_FALSE(runs.is_stopped("a"));
    runs.set_info("a", first, "old");
    runs.set_info("a", second, "new");
    EXPECT_EQ(runs.session("a", ChatSurface::Stage), stage::JsonValue("new"));
    EXPECT_EQ(runs.session("a", ChatSurface::Design), std::nullopt);
}

TEST(AgentRunRegistry, AStoppedRunGetsNoProgramAndNoTools) {
    AgentRunRegistry runs;
    const uint64_t serial = runs.insert("a", ChatSurface::Stage);
    runs.set_info("a", serial, "info");
    runs.stop_agent_runs();
    EXPECT_FALSE(runs.set_pid("a", serial, 1234567));
    EXPECT_EQ(runs.find("a")->pid, std::nullopt);
    EXPECT_EQ(runs.session("a", ChatSurface::Stage), std::nullopt);
}

TEST(AgentRunRegistry, AProgramThatDoesNotListenIsEndedByForce) {
    AgentRunRegistry runs;
    const pid_t pid = start_sleeper(true);
    EXPECT_TRUE(runs.set_pid("a", runs.insert("a", ChatSurface::Stage), pid));
    runs.stop_agent_runs();
    EXPECT_TRUE(was_ended(pid, SIGKILL));
}

}  // namespace
}  // namespace app
