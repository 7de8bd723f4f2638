// Tests that products share their descriptions between videos, and that boxes find their items.
#include "video_store/products/looks.h"

#include "base/files.h"
#include "base/json/member.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"
#include "video_store/products/items.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
namespace fs = std::filesystem;

// Each test builds its own small library: `learn` stores a video with its items, `photo` creates
// the picture files, and `missing` and `look` read back what the functions under test made of
// them.
struct Looks : TestVideos {
    // The row of the job goes in first, then its data, then its state. A failed ASSERT leaves only
    // this helper, and the test goes on.
    void learn(const std::string& id, std::string_view items, const char* state = "done") {
        ASSERT_TRUE(insert_video_job_row(
            database, {.id = id, .source = "film.mp4", .dir = (folder / id).native(), .created_at = 0}));
        ASSERT_TRUE(put_video_enrich_data(database, id, knowledge("items"), parse_json(items).value()));
        ASSERT_TRUE(set_video_enrich_state(database, id, {.state = state}, 1));
    }
    // The content is no real picture, so the tests pass only as long as collecting candidates
    // doesn't decode it.
    std::string photo(const fs::path& name) {
        fs::create_directories((folder / name).parent_path());
        EXPECT_TRUE(write_file(folder / name, "photo"));
        return (folder / name).native();
    }
    std::string look(const std::string& id, std::string_view item) {
        return std::string(text_at(*load_video_enrich(database, id), {"data", "items", item, "look"}));
    }
    // Gives "key path" for each candidate, with the path relative to the test's folder, so that
    // expected values don't depend on where that folder lies.
    std::vector<std::string> missing() {
        std::vector<std::string> products;
        const auto found = collect_look_candidates(database);
        for (const LookCandidate& product : found->products)
            products.push_back(product.key + " " + product.image.lexically_relative(folder).native());
        return products;
    }
};

TEST_F(Looks, AreMissingWhereNoVideoKnowsThem) {
    const std::string shop = photo("shop.png");
    for (const char* crop : {"a/crops/m0i0.jpg", "a/crops/m0i1.jpg", "a/crops/m0i3.jpg", "a/crops/m0i5.jpg"})
        photo(crop);
    learn("a", R"({"m0i0": {"group": "coat", "name": "Coat"},
                   "m0i1": {"name": "Alone", "look": " "},
                   "m0i2": {"name": "No photo"},
                   "m0i3": {"group": "known", "name": "Known elsewhere"},
                   "m0i4": "no item",
                   "m0i5": {"name": "Asked before", "look": "-"}})");
    learn("b", R"({"m0i0": {"group": "coat", "name": "Coat", "refs": [{"path": "/gone"}, {"path": ")" + shop +
                   R"("}]}, "m0i1": {"group": "known", "look": "파란 옷"}})");
    learn("c", R"({"m0i0": {"group": "unread", "look": "x"}})", "running");
    // Broken JSON is written by SQL because `put_video_enrich_data` takes a parsed value. One
    // unreadable video must not make the collection fail for the others.
    ASSERT_TRUE(query_videos(database, "UPDATE video_enrich SET data = '{' WHERE job_id = 'c'"));
    ASSERT_TRUE(query_videos(database, "UPDATE video_enrich SET state = 'done' WHERE job_id = 'c'"));
    // "coat" skips the reference to "/gone" and prefers the shop's photo to the crop in "a". A
    // blank look counts as missing, while "-" counts as answered. "m0i2" has no photo, and "known"
    // has its description in "b". An item without a group gets a key of its own, such as "a:m0i1".
    EXPECT_THAT(missing(), ElementsAre("a:m0i1 a/crops/m0i1.jpg", "coat shop.png"));
    EXPECT_EQ(collect_look_candidates(database)->total, 6u);

    ASSERT_TRUE(spread_known_looks(database));
    EXPECT_EQ(look("a", "m0i3"), "파란 옷");
    EXPECT_EQ(look("a", "m0i5"), "-");
    // If another step wrote a description while the model was asked, that one is kept.
    ASSERT_TRUE(put_video_enrich_data(database, "b", knowledge("items"),
                                      parse_json(R"({"m0i0": {"group": "coat", "look": "새 말"}})").value()));
    ASSERT_TRUE(write_product_looks(database, {{"coat", "긴 외투"}, {"a:m0i1", "-"}}));
    EXPECT_EQ(look("a", "m0i0"), "긴 외투");
    EXPECT_EQ(look("b", "m0i0"), "새 말");
    EXPECT_THAT(missing(), ElementsAre());
}

TEST_F(Looks, BoxesFindTheirItems) {
    const char* result = R"({"id": "a", "moments": [
        {"start": 0}, {"start": 1, "items": [7, {"name": "Coat"}, {"name": "Hat", "box": [0, 0, 1, 1]}]}]})";
    ASSERT_TRUE(store_video_result(database, parse_json(result).value()));
    const JsonValue box = parse_json("[0.1,0.2,0.5,0.9]").value();
    // Keys count moments and items from 0, so "m1i1" is the coat, after the invalid entry 7. The
    // other two keys match no item and must be ignored without an error.
    ASSERT_TRUE(store_item_boxes(database, "a", {{"m1i1", box}, {"m0i0", box}, {"m1i9", box}}));
    const auto job = load_video_job(database, "a", JobState::Any);
    std::vector<std::string> boxes;
    for (const JsonValue& item : list_at(list_at(**job, {"moments"})[1], {"items"}))
        boxes.push_back(json_text(json_at(item, {"box"})));
    // The 7 keeps its place and has no box, and the hat keeps the box it came with.
    EXPECT_THAT(boxes, ElementsAre("null", "[0.1,0.2,0.5,0.9]", "[0,0,1,1]"));
}

}  // namespace
}  // namespace app
