// Tests the questions to models about clothes, and how their answers are used.
#include <fstream>

#include "agents/test_agents.h"
#include "base/json/member.h"
#include "base/message.h"
#include "video_steps/products/products.h"
#include "video_steps/products/related_terms.h"
#include "video_steps/products/terms.h"
#include "video_store/dictionary.h"
#include "video_store/job_rows.h"
#include "video_tools/split.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Fails the test by throwing or aborting if the text isn't valid, so use it only for fixed input.
JsonValue json(std::string_view text) {
    return parse_json(text).value();
}

// Three spellings of one scarf must become one group, an item without a brand its own group, and
// an item named "-" none.
TEST(ProductGroups, GatherWhatIsTheSame) {
    const auto group = [](std::initializer_list<const char*> items) {
        std::vector<ItemFrame> frames;
        // The size before adding is the item's index, so the keys run from m0i0 to m0i4.
        for (const char* item : items) frames.push_back({item_key(0, frames.size()), {}, json(item), "말"});
        return group_items_by_product(frames);
    };
    const auto groups =
        group({R"({"name": "Plain Tee", "confidence": 0.95})",
               R"({"brand": "Foo Works", "name": "Scarf", "confidence": 0.2})",
               R"({"brand": "foo-works", "name": " scarf", "confidence": 0.4, "color": "red"})",
               R"({"brand": "Foo works", "name": "scarf", "confidence": 0.4})", R"({"name": "-"})"});
    ASSERT_EQ(groups.size(), 2u);
    // The scarf comes before the tee although the tee has the highest confidence. The key joins
    // brand and name without capitals, spaces and hyphens.
    EXPECT_EQ(groups[0].key, "fooworksscarf");
    EXPECT_THAT(groups[0].item_keys, ElementsAre("m0i1", "m0i2", "m0i3"));
    // Two of the scarves share the highest confidence, 0.4. The one with a color, which is also
    // the earlier, must represent the group.
    EXPECT_EQ(text_at(groups[0].item, {"color"}), "red");
}

// Gives each test a scripted agent, a client for video v1 and the main database. The order of the
// members matters: the client is created from the folder of the home, so the home must come first.
struct Fashion : testing::Test {
    AgentHome home{R"([{"program": "claude"}])"};
    AiClient client = new_ai_client({}, home.folder, "v1").value();
    Database database = *open_main_db();

    // Makes the agent give this reply. The text is put into the script as it is, so it must be
    // valid JSON.
    void answer(std::string_view reply) {
        home.play(fill(R"([{"program": "claude", "steps": [{"reply": {}}]}])", reply));
    }
    // Returns the inputs of the recorded runs. Tests call it once after the questions they check
    // and keep the result if they need it again.
    std::vector<std::string> questions() {
        std::vector<std::string> questions;
        for (const JsonValue& run : home.runs()) {
            const std::string_view input = text_at(run, {"input"});
            if (!input.empty()) questions.emplace_back(input);  // an empty one only asked for the version
        }
        return questions;
    }
};

// Follows a moment from its times, words and frames to the prompt, the label and the result, then
// does the same with a question that fails.
TEST_F(Fashion, AMomentIsSearchedWithItsWords) {
    // Only the first line lies in the moment from 64.5 to 80.6.
    const std::vector<TranscriptLine> lines = {{"이 바지", 64, 66}, {"다음 옷", 90, 91}};
    // The second and the file's name differ on purpose here: the title must use 65, while the path
    // stays as given.
    const JsonValue moment =
        json(R"({"start": 64.5, "end": 80.6, "frames": [{"second": 65, "path": "/f/66.jpg"}]})");
    answer(R"({"items": [{"name": "바지"}]})");
    // The braces in the title must reach the prompt unchanged instead of being filled with the
    // next value.
    JsonValue found = find_moment_products(client, {"제목 {}", "설명", lines}, moment);
    EXPECT_EQ(text_at(list_at(found, {"items"})[0], {"name"}), "바지");
    std::string asked = questions().at(0);
    EXPECT_THAT(asked, HasSubstr("패션 영상의 64~81초 장면이다."));
    EXPECT_THAT(asked, HasSubstr("- 65초 프레임: /f/66.jpg"));
    EXPECT_THAT(asked, HasSubstr("제목 {}\n\n영상 설명란:\n설명\n\n"));
    // Ending here shows that the line from second 90 wasn't sent.
    EXPECT_THAT(asked, EndsWith("이 구간 자막:\n이 바지"));
    // Asking also records the call in the database, where its label can be read.
    const auto rows = *query_videos(database, "SELECT label FROM claude_calls");
    std::string label;
    ASSERT_TRUE(read_row(rows.at(0), label));
    // Cut off and not rounded, unlike the 81 in the prompt.
    EXPECT_EQ(label, "상품 찾기 1:04~1:20");

    // The agent now fails. The moment must still come back, with no items and with the error.
    home.play(R"([{"program": "claude", "status": 1, "steps": [{"errors": "no"}]}])");
    found = find_moment_products(client, {"", "", {}}, moment);
    EXPECT_TRUE(list_at(found, {"items"}).empty());
    EXPECT_NE(text_at(found, {"error"}), "");
    // Without words in the moment, a note takes their place.
    EXPECT_THAT(questions().at(0), EndsWith("(자막 없음)"));
}

// Covers which items are asked about, how stills are divided among questions, and which boxes are
// accepted.
TEST_F(Fashion, PlacesAreAskedForByPicture) {
    std::vector<ItemFrame> items;
    // Seven stills are one more than fit into a question. The files must exist, because items with
    // missing stills are skipped.
    for (int second = 0; second < 7; ++second) {
        const auto frame = frame_file_path(home.folder, uint64_t(second));
        std::ofstream(frame).put('x');
        items.push_back(
            {item_key(0, items.size()), frame, json(R"({"name": "옷", "category": "상의"})"), ""});
    }
    // Shares the first still with m0i0, so its line must follow that item's although it was added
    // much later.
    items.push_back({"m1i0", items[0].frame, json(R"({"brand": "B"})"), ""});
    // An empty box still counts as a place, so this item isn't asked about.
    items.push_back({"m1i1", items[0].frame, json(R"({"box": []})"), ""});
    items.push_back({"m1i2", "/gone.jpg", json("{}"), ""});
    // Both questions get this reply. Its second box has three numbers and is dropped, which leaves
    // one box for each.
    answer(R"({"boxes": [{"key": "m0i0", "box": [0, 0, 1, 1]}, {"key": "m0i1", "box": [0, 0, 1]}]})");
    const auto boxes = find_item_boxes(client, items);
    ASSERT_EQ(boxes.size(), 2u);  // one from each question
    EXPECT_EQ(boxes[0].key, "m0i0");
    std::vector<std::string> asked = questions();
    // Sorting by length makes the order of the questions irrelevant: the one with a single still
    // is shorter.
    std::ranges::sort(asked, {}, &std::string::size);
    ASSERT_EQ(asked.size(), 2u);
    // The seventh still is picture 1 here, since numbering starts again in each question.
    EXPECT_THAT(asked[0], EndsWith("\n\n- m0i6: 1번 이미지의 옷 (상의)\n"));
    // Item m0i1 follows directly, so the item with the empty box was left out.
    EXPECT_THAT(asked[1],
                HasSubstr("- m0i0: 1번 이미지의 옷 (상의)\n- m1i0: 1번 이미지의 B  ()\n- m0i1: 2번"));
}

// Checks that answers are matched to products by their position in the question, for the web and
// for photos.
TEST_F(Fashion, TheWebAnswersForKnownProducts) {
    const std::vector<ProductGroup> groups = {{"a", {"m0i0"}, json(R"({"name": "바지"})"), "말"},
                                              {"b", {"m0i1"}, json(R"({"name": "셔츠"})"), ""}};
    // Of these numbers only 1 belongs to a product. It comes twice and the later answer wins; 2 is
    // past the end, and -1 and 0.5 can't be positions.
    answer(
        R"({"items": [{"n": 1, "name": "처음"}, {"n": 1, "name": "나중"}, {"n": 2}, {"n": -1}, {"n": 0.5}]})");
    const auto products = verify_products_on_web(client, "제목", groups);
    // Product a got no answer, so it has no entry at all.
    ASSERT_EQ(products->size(), 1u);
    EXPECT_EQ(text_at(products->at("b"), {"name"}), "나중");
    EXPECT_THAT(questions().at(0),
                EndsWith("영상 제목: 제목\n\n상품:\n"
                         "[0] 종류:  · 브랜드:  · 이름: 바지 · 색:  · 소재:  · 디테일:  · 그 장면의 말: 말\n"
                         "[1] 종류:  · 브랜드:  · 이름: 셔츠 · 색:  · 소재:  · 디테일:  · 그 장면의 말: \n"));
    // Without products there is nothing to ask, and the result is empty but not an error.
    EXPECT_TRUE(verify_products_on_web(client, "", {})->empty());
    EXPECT_TRUE(questions().empty());

    // The first look must be trimmed, the blank one is stored as "-" and counted as empty, and the
    // third belongs to no product.
    answer(
        R"({"items": [{"n": 0, "look": " 파란 바지 "}, {"n": 1, "look": " "}, {"n": 2, "look": "남의 것"}]})");
    const auto looks = describe_looks(
        client, std::vector<LookCandidate>{{"a", "X", "Y", "Z", "/a.jpg"}, {"b", "", "Y", "", "/b.jpg"}});
    EXPECT_THAT(looks->looks, ElementsAre(std::pair("a", "파란 바지"), std::pair("b", "-")));
    EXPECT_EQ(looks->empty, 1u);
    EXPECT_THAT(questions().at(0),
                EndsWith("\n\n상품:\n[0] X Y (소재: Z) — 사진: 상품 0\n[1]  Y — 사진: 상품 1\n"));
}

// Follows terms from a video through two further questions, each about terms that the previous
// answer mentioned.
TEST_F(Fashion, TermsGrowIntoADictionary) {
    ASSERT_TRUE(insert_video_job_row(database, {.id = "v1", .source = "a", .dir = "/a"}));
    // This entry exists beforehand, so the related term LEVIS must be linked with it instead of
    // being explained again.
    ASSERT_TRUE(upsert_dict_entry(database, json(R"({"name": "리바이스", "name_en": "Levi's"})"), 1));
    LearnedVideo video;
    // The item with a blank name must not appear in the question.
    video.job = json(R"({"title": "제목", "description": "설명", "moments": [{"items": [
        {"brand": "", "name": " "}, {"brand": "B", "name": "바지"}, {"name": "셔츠"}]}]})");
    video.lines = {{"셀비지 바지", 0, 1}};
    // Each reply belongs to the question that contains its "asked" text. Two spellings of one
    // related term must lead to a single line in the second question. The last answer mentions one
    // more term, which is no longer asked about.
    home.play(R"([
        {"program": "claude", "asked": "찾은 상품이다", "steps": [{"reply": {
            "entries": [{"kind": "term", "name": "셀비지", "meaning": "LEVIS와 도치기 레더", "said": ["셀비치"],
                         "related": ["LEVIS", " 도치기 레더 ", "도치기레더", "셀비지"]},
                        {"kind": "term", "name": " "}],
            "known": [{"kind": "brand", "name": "levi's", "said": ["리바이"]}, {"kind": "term", "name": "levi's"}]}}]},
        {"program": "claude", "asked": "- 도치기 레더 (나온 곳: 셀비지 — LEVIS와 도치기 레더", "steps": [{"reply": {
            "entries": [{"kind": "brand", "name": "도치기 레더", "for": "도치기레더", "related": ["가죽 신"]}]}}]},
        {"program": "claude", "asked": "- 가죽 신", "steps": [{"reply": {
            "entries": [{"kind": "term", "name": "가죽 신", "for": "가죽 신", "related": ["끝"]}]}}]}])");
    EXPECT_EQ(*extract_brand_terms(client, "v1", video), 2u);

    const auto asked = questions();
    ASSERT_EQ(asked.size(), 3u);
    EXPECT_THAT(asked[0], HasSubstr("는 빼라.\n- 웹 검색으로 확인한다."));
    EXPECT_THAT(asked[0], EndsWith("설명란:\n설명\n\n찾은 상품: B 바지, 셔츠\n\n"
                                   "이미 사전에 있는 것: 리바이스 / Levi's\n\n자막:\n셀비지 바지\n"));
    std::vector<std::string> links, heard;
    const auto entries = list_dict_entries(database);
    for (const JsonValue& entry : *entries) {
        for (const JsonValue& link : list_at(entry, {"related"}))
            links.push_back(fill("{}-{}", text_at(entry, {"name"}), text_at(link, {"label"})));
    }
    // The second label is spelled as in the answer's "for", without the space. The entry's own
    // name and the term left at the end give no links.
    EXPECT_THAT(links,
                testing::UnorderedElementsAre("셀비지-LEVIS", "셀비지-도치기레더", "도치기 레더-가죽 신"));
    const auto terms = load_job_dictionary_terms(database, "v1");
    for (const JsonValue& term : *terms) heard.push_back(json_text(json_at(term, {"said"})));
    EXPECT_THAT(heard, ElementsAre(R"(["리바이"])", R"(["셀비치"])"));
}

// Links an existing meaning with an existing entry, for which one question is enough.
TEST_F(Fashion, MeaningsAreLinkedWithWhatTheyName) {
    ASSERT_TRUE(upsert_dict_entry(database, json(R"({"name": "리바이스"})"), 1));
    ASSERT_TRUE(upsert_dict_entry(database, json(R"({"name": "501", "meaning": "리바이스의 바지"})"), 1));
    answer(R"({"items": [{"id": 77, "related": ["리바이스"]}, {"id": 2, "related": ["리바이스"]}]})");
    auto entries = list_dict_entries(database);
    // The result counts new entries, not links. The only related term already has an entry, so
    // nothing is added.
    EXPECT_EQ(link_dictionary_meanings(client, *entries), 0u);  // there is no entry 77
    // The earlier list was read before the link was stored.
    entries = list_dict_entries(database);
    size_t links = 0;
    for (const JsonValue& entry : *entries) links += list_at(entry, {"related"}).size();
    EXPECT_EQ(links, 1u);
}

}  // namespace
}  // namespace app
