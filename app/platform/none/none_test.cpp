/*
 * Checks how questions for files are answered without a dialog, and how the main loop handles work
 * from another thread. The first test is one sequence in which each question may use up what was
 * offered before it, so the order of its lines matters.
 */
#include "platform/none/none.h"

#include <gmock/gmock.h>

namespace app {
namespace {

using Files = std::vector<std::filesystem::path>;

TEST(Platform, OnlyOfferedFilesAnswerTheNextQuestionForFilesToOpen) {
    PlainPlatform platform;
    platform.keep_files({"a", "b"});
    EXPECT_EQ(platform.ask_for_files({.title = "", .kind = FileQuestion::Open}), Files());
    // Offers "b" by its index; the next question takes it and the one after gets nothing.
    EXPECT_TRUE(platform.offer_kept(1));
    EXPECT_EQ(platform.ask_for_files({.title = "", .kind = FileQuestion::Open}), Files{"b"});
    EXPECT_EQ(platform.ask_for_files({.title = "", .kind = FileQuestion::Open}), Files());
    EXPECT_TRUE(platform.offer_kept(0));
    // A question of the other kind gets no kept file, yet still ends the offer of "a".
    EXPECT_EQ(platform.ask_for_files({.title = "", .kind = FileQuestion::Save}), Files());
    EXPECT_EQ(platform.ask_for_files({.title = "", .kind = FileQuestion::Open}), Files());  // too late
    EXPECT_FALSE(platform.offer_kept(2));
    platform.answer_next_question({"c"});
    EXPECT_EQ(platform.ask_for_files({.title = "", .kind = FileQuestion::Save}), Files{"c"});
}

TEST(Platform, RunsWorkOnItsMainThreadUntilItEnds) {
    App app;
    std::vector<int> done;
    PlainPlatform platform;
    // Declared after what its thread uses, so it is joined before those are destroyed.
    std::jthread other;
    PageHost host;
    host.start = [&] {
        other = std::jthread([&] {
            // Work on the wrong thread would record 0 instead of its number.
            for (int i : {1, 2}) platform.on_main([&, i] { done.push_back(platform.is_main() ? i : 0); });
            platform.on_main([&] { platform.exit(7); });
        });
    };
    EXPECT_EQ(platform.run(app, std::move(host)), 7);
    EXPECT_THAT(done, testing::ElementsAre(1, 2));
}

}  // namespace
}  // namespace app
