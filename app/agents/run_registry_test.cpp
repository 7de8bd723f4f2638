/*
 * Checks the registry against real shell processes, because what matters is whether a program
 * really ends. The tests cover an ID that is taken over by a later run, a registry that has been
 * closed, and a program that ignores the polite signal. Each starts its process through the same
 * helper, which returns only after the shell has printed a line, so no signal can arrive before
 * the shell is ready.
 */
#include "agents/run_registry.h"

#include <gtest/gtest.h>
#include <signal.h>

namespace app {
namespace {

using namespace stage;

ChildProcess start_sleeper(bool is_deaf = false) {
    ChildCommand command{.program = "sh", .output = true};
    // With exec, the sleep takes the place of the shell and gets the signal itself. In the deaf
    // case the shell ignores SIGTERM, and the programs it starts inherit that.
    command.add({"-c", is_deaf ? "trap '' TERM; echo; sleep 60; sleep 60" : "echo; exec sleep 60"});
    ChildProcess child = *start_child(command);
    std::string line;
    (void)child.read_line(line);  // from now on it ignores signals
    return child;
}

TEST(AgentRunRegistry, ARunThatTakesTheIdOfAnotherStopsItAndKeepsItsOwnEntry) {
    AgentRunRegistry runs;
    // An unknown ID counts as stopped.
    EXPECT_TRUE(runs.is_stopped("a", 0));
    const uint64_t first = runs.insert("a", ChatSurface::Stage);
    ChildProcess child = start_sleeper();
    EXPECT_TRUE(runs.set_child("a", first, child.handle()));
    EXPECT_FALSE(runs.is_stopped("a", first));

    const uint64_t second = runs.insert("a", ChatSurface::Stage);
    // The sleep would last 60 s, so ending within 5 s shows that the second insertion stopped it.
    EXPECT_TRUE(child.wait_group(std::chrono::seconds(5)));
    EXPECT_TRUE(runs.is_stopped("a", first));
    // From here the first run acts late, with its old serial: neither its removal nor its info may
    // reach the second run's entry.
    runs.remove("a", first);
    EXPECT_FALSE(runs.is_stopped("a", second));
    runs.set_info("a", first, "old");
    runs.set_info("a", second, "new");
    EXPECT_EQ(runs.session("a", ChatSurface::Stage), JsonValue("new"));
    EXPECT_EQ(runs.session("a", ChatSurface::Design), std::nullopt);
}

TEST(AgentRunRegistry, AStoppedRunGetsNoProgramAndNoTools) {
    AgentRunRegistry runs;
    const uint64_t serial = runs.insert("a", ChatSurface::Stage);
    runs.set_info("a", serial, "info");
    // No program is set yet, so this returns without waiting.
    runs.stop_agent_runs();
    ChildProcess child = start_sleeper();
    EXPECT_FALSE(runs.set_child("a", serial, child.handle()));
    // Stopping keeps the entry, so it can still be found here.
    EXPECT_EQ(runs.find("a")->child, nullptr);
    EXPECT_EQ(runs.session("a", ChatSurface::Stage), std::nullopt);
    EXPECT_TRUE(runs.is_stopped("b", runs.insert("b", ChatSurface::Stage)));
}

TEST(AgentRunRegistry, AProgramThatDoesNotListenIsEndedByForce) {
    AgentRunRegistry runs;
    ChildProcess child = start_sleeper(true);
    EXPECT_TRUE(runs.set_child("a", runs.insert("a", ChatSurface::Stage), child.handle()));
    // Nobody clears the handle in this test, so the whole wait of about a second passes before the
    // program is killed.
    runs.stop_agent_runs();
    EXPECT_TRUE(child.wait_group(std::chrono::seconds(5)));
    // Signal 9 shows that force ended it; SIGTERM would be 15.
    EXPECT_EQ(exit_status_text(child.wait()->status), "signal: 9 (SIGKILL)");
}

}  // namespace
}  // namespace app
