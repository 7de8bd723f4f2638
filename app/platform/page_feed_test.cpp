/*
 * Checks how queued messages become JSON items, when the wake callback runs, and how long bytes
 * wait for a single fetch by the window they are meant for.
 */
#include "platform/page_feed.h"

#include <gmock/gmock.h>

namespace app {
namespace {

TEST(PageFeed, LongBytesWaitForTheirPageOnce) {
    int wakes = 0;
    PageFeed feed([&] { ++wakes; });
    feed.push({.window = {}, .event = "a\"b", .channel = {}, .payload = "{\"x\":1}"});
    feed.push({"main", {}, 7, "null"});
    EXPECT_EQ(wakes, 1);  // it wakes again only after they are taken
    std::string items;
    for (PageMessage& message : feed.take_all()) items += feed.item(std::move(message));
    EXPECT_EQ(items, R"(["event","a\"b",{"x":1}]["channel",7,null])");

    PageBytes bytes = {.head = "head!"};
    EXPECT_EQ(feed.item({"main", {}, 7, bytes}), R"(["bytes",7,"aGVhZCE="])");
    bytes.head.assign(PageFeed::max_inline_bytes + 1, 'x');
    EXPECT_EQ(feed.item({"main", {}, 7, bytes}), R"(["fetch",7,1])");
    EXPECT_FALSE(feed.fetch("agent-chat", 1));
    EXPECT_EQ(feed.fetch("main", 1)->head, bytes.head);
    EXPECT_FALSE(feed.fetch("main", 1));
    // The loop stores 65 bodies with the ids 2 to 66, one more than max_waiting, so the oldest, 2,
    // is dropped and 3 stays.
    for (size_t i = 0; i <= PageFeed::max_waiting; ++i) feed.item({"main", {}, 7, bytes});
    EXPECT_FALSE(feed.fetch("main", 2));
    EXPECT_TRUE(feed.fetch("main", 3));
}

}  // namespace
}  // namespace app
