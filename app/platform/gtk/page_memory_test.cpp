/*
 * Starts real processes that bear the name of a page's process and hold a known amount of memory,
 * then checks which of them end_large_pages ends. They are children of the test, which is where it
 * searches.
 */
#include "platform/gtk/page_memory.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

namespace app {
namespace {

constexpr size_t mb = 1 << 20;

// Starts a process that looks like a page's and uses this much memory, and waits until it does.
pid_t start_page(const char* name, size_t size) {
    int ready[2];
    EXPECT_EQ(pipe(ready), 0);
    const pid_t page = fork();
    if (page == 0) {
        // The kernel keeps 15 characters, so "WebKitWebProcess" becomes the "WebKitWebProces" that
        // the search expects.
        prctl(PR_SET_NAME, name);
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        auto* memory = static_cast<char*>(std::malloc(size));
        // Memory only counts as used once it has been written.
        std::memset(memory, 1, size);
        _exit(write(ready[1], memory, 1) == 1 && pause());
    }
    char done;
    // Waits for the child's byte, which it sends after filling its memory.
    EXPECT_EQ(read(ready[0], &done, 1), 1);
    close(ready[0]), close(ready[1]);
    return page;
}

TEST(PageMemory, OnlyPagesThatTakeTooMuchAreEnded) {
    const pid_t small = start_page("WebKitWebProcess", 20 * mb),
                large = start_page("WebKitWebProcess", 300 * mb), other = start_page("Xvfb", 300 * mb);
    const uint64_t most = end_large_pages(200 * mb);
    // "Xvfb" uses more than the limit but must neither be ended nor counted.
    EXPECT_GT(most, 20 * mb);
    EXPECT_LT(most, 200 * mb);
    EXPECT_EQ(waitpid(large, nullptr, 0), large);
    for (const pid_t page : {small, other}) {
        // Zero means that the child still runs.
        EXPECT_EQ(waitpid(page, nullptr, WNOHANG), 0);
        kill(page, SIGKILL);
        waitpid(page, nullptr, 0);
    }
}

}  // namespace
}  // namespace app
