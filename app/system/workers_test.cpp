/*
 * Checks that a worker destroys finished work without holding the pool's lock: the deleter calls
 * run_on_worker, which needs that lock itself.
 */
#include "system/workers.h"

#include <gtest/gtest.h>

#include <future>

namespace app {

TEST(Workers, AreFreeWhenWorkLetsGoOfWhatItHeld) {
    std::promise<void> ended;
    const auto end = [&](int*) { run_on_worker([&] { ended.set_value(); }); };
    static int thing;
    run_on_worker([held = std::shared_ptr<int>(&thing, end)] {});
    EXPECT_EQ(ended.get_future().wait_for(std::chrono::seconds(10)), std::future_status::ready);
}

}  // namespace app
