/*
 * Checks that loops cover each index once, finish when nested, respect a thread's share and pass
 * on exceptions. Most tests run with a limit of 1, 2 and 8 threads, so they take both the direct
 * path and the one through the pool.
 */
#include "base/parallel.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/loop_share.h"

namespace stage {
namespace {

struct Parallel : testing::TestWithParam<size_t> {
    void SetUp() override { set_parallel_threads(GetParam()); }
    // The limit applies to the whole process, so it must not leak into the next test.
    void TearDown() override { set_parallel_threads(0); }
};
INSTANTIATE_TEST_SUITE_P(Threads, Parallel, testing::Values(1, 2, 8));

TEST_P(Parallel, VisitsEachIndexOnce) {
    for (size_t count : {0, 1, 2, 7, 1000}) {
        std::vector<std::atomic<int>> visits(count);
        parallel_for(count, [&](size_t i) { ++visits[i]; });
        for (const auto& n : visits) ASSERT_EQ(n, 1);

        std::atomic<size_t> covered = 0;
        parallel_ranges(count, 3, [&](size_t begin, size_t end) {
            // A count below the grain still gets one range, which is then smaller than 3. A count
            // of 7 makes two ranges at most, of 4 and 3.
            EXPECT_GE(end - begin, std::min<size_t>(3, count));
            for (size_t i = begin; i < end; ++i) ++visits[i];
            covered += end - begin;
        });
        EXPECT_EQ(covered, count);
        for (const auto& n : visits) ASSERT_EQ(n, 2);
    }
}

// Nests three levels deep, from several callers at once: a pool whose helpers wait for each other would hang
// here.
TEST_P(Parallel, LoopsWithinLoopsFinish) {
    std::atomic<size_t> sum = 0;
    std::vector<std::jthread> callers;
    for (int caller = 0; caller < 4; ++caller) {
        callers.emplace_back([&] {
            for (int round = 0; round < 20; ++round) {
                parallel_for(9, [&](size_t) {
                    parallel_for(5, [&](size_t) {
                        parallel_ranges(40, 2, [&](size_t b, size_t e) { sum += e - b; });
                    });
                });
            }
        });
    }
    // Destroying the threads joins them, so the sum is complete before it is read.
    callers.clear();
    EXPECT_EQ(sum, 4u * 20 * 9 * 5 * 40);
}

TEST_P(Parallel, ThreadsThatShareTheCoresLeaveThemToOthers) {
    const size_t all = parallel_threads();
    {
        const LoopShare share(2);
        EXPECT_EQ(parallel_threads(), std::min<size_t>(all, 2));
        // A plain number will do, as the body runs on this thread. The share raises the grain from
        // 20 to 160, so 100 indices stay in one piece.
        int calls = 0;
        parallel_ranges(100, 20, [&](size_t, size_t) { ++calls; });
        EXPECT_EQ(calls, 1) << "a small loop stays on its thread";
        // The share belongs to one thread, so a new thread sees the full number.
        std::thread([&] { EXPECT_EQ(parallel_threads(), all); }).join();
    }
    EXPECT_EQ(parallel_threads(), all);
}

TEST_P(Parallel, AnExceptionReachesTheCaller) {
    for (int round = 0; round < 100; ++round) {
        // Ten of the indices would throw, possibly on several threads at once, but the caller gets
        // a single exception.
        EXPECT_THROW(parallel_for(1000, [](size_t i) { i % 100 == 99 ? throw std::bad_alloc() : void(); }),
                     std::bad_alloc);
    }
}

TEST(ParallelMap, KeepsTheOrder) {
    EXPECT_EQ(parallel_map<int>(4, [](size_t i) { return int(i * i); }), (std::vector{0, 1, 4, 9}));
}

}  // namespace
}  // namespace stage
