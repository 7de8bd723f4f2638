/*
 * Checks that read_or_make makes a file once for each state of its source, even when two threads
 * ask at the same time, and that it stores neither failures nor results whose source changed while
 * they were made. Each of these tests starts with a small source file in a folder that also serves
 * as the cache. The last test fills a work line with blocked jobs and expects that other work
 * still gets a worker.
 */
#include "media/cache.h"

#include <gmock/gmock.h>

#include <atomic>
#include <fstream>
#include <future>
#include <latch>
#include <thread>

#include "files/test_folder.h"
#include "media/work_line.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

class Cache : public InFolder {
  protected:
    void SetUp() override { write("source", "one"); }
    void write(const char* name, std::string_view text) { std::ofstream(folder / name) << text; }
    std::string get(const CacheJob& job, const std::function<CachedBytes()>& make) {
        return read_or_make(job, folder, "png", make).value_or("failed");
    }
};

TEST_F(Cache, MakesEachFileOnceForEachStateOfItsSource) {
    std::atomic<int> made = 0;
    const auto make = [&]() -> CachedBytes {
        // Keeps the first call busy long enough for the second to arrive and share its result.
        std::this_thread::sleep_for(50ms);
        return std::to_string(++made);
    };
    const CacheJob job = new_cache_job("a", folder / "source");
    std::string first, second;
    std::thread other([&] { first = get(job, make); });
    second = get(job, make);
    other.join();
    EXPECT_EQ(first, "1");
    EXPECT_EQ(second, "1");
    EXPECT_EQ(get(job, make), "1");

    // Another kind, and another key that merely starts with the same letter. Both must survive
    // when the new png replaces the old one.
    write("a-old.peaks", "");
    write("ab-old.png", "");
    // The length changes too, so the stamp differs even if both writes get the same time.
    write("source", "changed");
    const CacheJob later = new_cache_job("a", folder / "source");
    EXPECT_EQ(get(later, make), "2");
    EXPECT_FALSE(fs::exists(folder / ("a-" + job.stamp + ".png")));
    EXPECT_TRUE(fs::exists(folder / "a-old.peaks"));
    EXPECT_TRUE(fs::exists(folder / "ab-old.png"));
}

TEST_F(Cache, KeepsNeitherFailuresNorWhatIsOutOfDate) {
    const CacheJob job = new_cache_job("a", folder / "source");
    EXPECT_EQ(get(job, [] { return CachedBytes(stage::fail(std::string("no"))); }), "failed");
    EXPECT_EQ(get(job, []() -> CachedBytes { throw std::bad_alloc(); }), "failed");
    // The source changes during the making, so the caller gets the result but nothing is stored.
    EXPECT_EQ(get(job, [&] { return write("source", "longer"), CachedBytes("old"); }), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

// Otherwise a large import would block all commands.
TEST(WorkLine, LeavesWorkersForOthers) {
    static WorkLine& line = *new WorkLine(2);
    std::latch done(2 * max_workers);
    std::promise<void> end, other;
    const std::shared_future<void> ended = end.get_future();
    for (size_t i = 0; i < 2 * max_workers; ++i) {
        line.add([&, ended] {
            ended.wait();
            done.count_down();
        });
    }
    run_on_worker([&] { other.set_value(); });
    EXPECT_EQ(other.get_future().wait_for(30s), std::future_status::ready);
    end.set_value();
    done.wait();
}

}  // namespace
}  // namespace app
