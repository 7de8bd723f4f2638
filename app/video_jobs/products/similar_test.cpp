/*
 * Checks the search for similar products against vectors that are written straight to the
 * database, so no picture is embedded. The job's own vector is {1, 0}, which makes the first
 * number of every other vector its score. The first half checks the limit and the choice of one
 * image per product through the command, the second the order and the cut to six.
 */
#include "video_jobs/products/similar.h"

#include "base/json/member.h"
#include "command/ask.h"
#include "video_jobs/commands.h"
#include "video_store/jobs.h"
#include "video_store/products/embeds.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;

class SimilarImagesTest : public TestVideos {
  protected:
    // The key also serves as the image's path, which is why keys appear as images in the expected
    // answer.
    void add_picture(const char* key, const char* job, const char* kind, const char* item, Vector vector) {
        ASSERT_TRUE(store_image_vector(database, key, {job, kind, item, key, std::move(vector)}));
    }
};

TEST_F(SimilarImagesTest, AreOtherJobsBestOnes) {
    for (const char* id : {"own", "a", "b"}) add_job(id);
    const JsonValue job = parse_json(R"({"id": "a", "title": "가을 옷", "moments": [{"items": [
        {"category": "상의", "name": "셔츠", "brand": "들판"}]}]})")
                              .value();
    ASSERT_TRUE(store_video_result(database, job));
    ASSERT_TRUE(finish_video_job(database, "a", {}, 1));
    add_picture("own:m0i0", "own", "item", "m0i0", {1, 0});
    add_picture("own:m0i0:ref0", "own", "ref", "m0i0", {1, 0});
    add_picture("a:m0i0", "a", "item", "m0i0", {0.8f});
    // Beats the item's own picture, 0.9 to 0.8. The 5 adds nothing, because the wanted vector has
    // no third number.
    add_picture("a:m0i0:ref0", "a", "ref", "m0i0", {0.9f, 0, 5});
    // Lies exactly on the limit, which still counts. The record has no such item, so its name and
    // brand are empty.
    add_picture("a:m9i0", "a", "item", "m9i0", {0.55f, 3});
    add_picture("b:low", "b", "item", "low", {0.5499f, 3});
    add_picture("b:odd", "b", "item", "odd", {std::nanf("")});
    App app;
    const std::string found = ask_command(app, video_job_commands, "video_similar", R"({"id": "own"})");
    EXPECT_EQ(found, R"({"m0i0":[{"job":"a","title":"가을 옷","item":"m0i0","name":"셔츠","brand":"들판",)"
                     R"("kind":"ref","image":"a:m0i0:ref0","score":0.9},)"
                     R"({"job":"a","title":"가을 옷","item":"m9i0","name":"","brand":"",)"
                     R"("kind":"item","image":"a:m9i0","score":0.55}]})");
    // Adds scores from 0.60 to 0.66. With the two products of job a there are nine, and the three
    // lowest drop out: m1i1, m1i0 and m9i0.
    for (int i = 0; i < 7; ++i) {
        const std::string item = "m1i" + std::to_string(i);
        add_picture(item.c_str(), "b", "item", item.c_str(), {0.6f + 0.01f * float(i)});
    }
    const auto more = find_similar_images("own");
    std::vector<std::string> items;
    for (const SimilarMatch& match : more->begin()->second) items.push_back(match.item);
    EXPECT_THAT(items, ElementsAre("m0i0", "m1i6", "m1i5", "m1i4", "m1i3", "m1i2"));
    EXPECT_EQ(find_similar_images("none")->size(), 0u);
}

}  // namespace
}  // namespace app
