/*
 * Tests how the stored data of a video is changed: one member at a time, over unusable text, with
 * a failing change and from two threads at once. The fixture adds the job "v1", and data() returns
 * its data as text without the time of the last change, which differs from run to run.
 */
#include "video_store/enrich_data.h"

#include <thread>

#include "base/json/member.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;

class EnrichData : public TestVideos {
  protected:
    EnrichData() { add_job("v1"); }
    // Returns the data without its time.
    std::string data() {
        JsonValue data = json_at(load_video_enrich(database, "v1").value(), {"data"});
        data.get<JsonValue::Object>()->erase("changed_at");
        return json_text(data);
    }
};

TEST_F(EnrichData, ChangesOneMemberAndKeepsTheState) {
    EXPECT_EQ(json_text(load_video_enrich(database, "v1").value()),
              R"({"data":{},"error":null,"label":"","state":"idle","step":"","updated_at":0})");
    ASSERT_TRUE(put_video_enrich_data(database, "v1", own_keys.notes, "a"));
    // Stores 1 as the time, so that the last check can tell that later changes of the data renew
    // it, although they keep the state and the error.
    ASSERT_TRUE(set_video_enrich_state(database, "v1", {.state = "error", .error = "왜"}, 1));
    ASSERT_TRUE(put_video_enrich_data(database, "v1", own_keys.skips, JsonValue::Array()));
    ASSERT_TRUE(put_video_enrich_data(database, "v1", own_keys.notes, 2));
    EXPECT_EQ(data(), R"({"notes":2,"skips":[]})");
    const JsonValue enrich = load_video_enrich(database, "v1").value();
    EXPECT_EQ(text_at(enrich, {"state"}), "error");
    EXPECT_EQ(text_at(enrich, {"error"}), "왜");
    EXPECT_GT(whole_at(enrich, {"updated_at"}), 1);
}

TEST_F(EnrichData, BeginsAnewWhereNothingCanBeRead) {
    // The first text is valid JSON but no object, and the second breaks off.
    for (const char* broken : {"[]", "{", ""}) {
        ASSERT_TRUE(database.query("INSERT OR REPLACE INTO video_enrich (job_id, data) VALUES ('v1', ?1)",
                                   {std::string(broken)}));
        ASSERT_TRUE(put_video_enrich_data(database, "v1", knowledge("a"), 1));
        EXPECT_EQ(data(), R"({"a":1})");
    }
}

TEST_F(EnrichData, StaysWhenAChangeFails) {
    ASSERT_TRUE(put_video_enrich_data(database, "v1", knowledge("a"), 1));
    const auto changed = change_video_enrich_data(database, "v1", [](VideoData data) -> VideoAnswer<void> {
        // Empties the object before failing, to show that edits of the loaded copy don't reach the
        // database.
        data.members.clear();
        return fail(std::string("아니요"));
    });
    EXPECT_EQ(changed.error(), "아니요");
    EXPECT_EQ(data(), R"({"a":1})");
    // The fixture adds no job "v2", and the database refuses data for it.
    EXPECT_THAT(put_video_enrich_data(database, "v2", knowledge("a"), 1).error(),
                testing::StartsWith("DB 오류: "));
}

TEST_F(EnrichData, LosesNothingToOtherWriters) {
    const auto write = [&](const std::string& name) {
        // Each writer has its own connection to the same file, so only the transaction keeps one
        // from overwriting what the other has just added.
        Database own = *open_main_db(folder / "mivex.db");
        for (int i = 0; i < 30; ++i)
            EXPECT_TRUE(put_video_enrich_data(own, "v1", knowledge(name + std::to_string(i)), i));
    };
    std::jthread other(write, "a");
    write("b");
    // Both writers must be done before the members are counted: a0 to a29, b0 to b29 and
    // changed_at make 61.
    other.join();
    EXPECT_EQ(json_at(load_video_enrich(database, "v1").value(), {"data"}).get<JsonValue::Object>()->size(),
              60 + 1);  // and the time
}

}  // namespace
}  // namespace app
