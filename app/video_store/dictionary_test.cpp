/*
 * Checks how names are reduced to keys, how entries are found and merged, and how they are linked
 * to each other and to videos. The fixture takes answers as JSON text, the way a model gives them,
 * and reads entries back through the public functions. Each test starts with an empty dictionary,
 * so IDs count from 1 and entries can be picked by their place in the sorted list.
 */
#include "video_store/dictionary.h"

#include "base/json/member.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;

class Dictionary : public TestVideos {
  protected:
    // Returns -1 if the answer is rejected, which can't be mistaken for a row's ID.
    int64_t add(std::string_view answer, int64_t now = 1) {
        return upsert_dict_entry(database, parse_json(answer).value(), now).value_or(-1);
    }
    std::optional<int64_t> find(std::string_view kind, std::vector<std::string> names) {
        return find_dict_entry(database, kind, names).value();
    }
    // The index follows the order by kind and name, so brands come before terms, whatever the
    // order in which they were added.
    JsonValue entry(size_t index) { return list_dict_entries(database).value().at(index); }
};

TEST(ComparisonKey, KeepsLettersAndDigits) {
    // Beyond plain names, these cover numbers that aren't digits, a final sigma that is lowered
    // like the others, a capital that becomes two characters, a text without any letters, and a
    // combining accent that is dropped while the circled letter stays.
    const std::pair<const char*, const char*> cases[] = {{"Levi's 506XX", "levis506xx"},
                                                         {"도치기 레더", "도치기레더"},
                                                         {"Dr. Martens 1460", "drmartens1460"},
                                                         {"ÉTÉ – ½ ²", "été½²"},
                                                         {"ΣΑΣ", "σασ"},
                                                         {"İzmir", "i̇zmir"},
                                                         {"- · !", ""},
                                                         {"e\u0301 Ⓐ", "eⓐ"}};
    for (const auto& [text, key] : cases) EXPECT_EQ(comparison_key(text), key) << text;
}

TEST_F(Dictionary, FindsAnEntryByAnyOfItsNames) {
    const int64_t brand =
        add(R"({"name":"리바이스","name_en":"Levi's","aliases":["리 바이스", 3],"kind":"Term"})");
    const int64_t term = add(R"({"kind":"term","name":"셀비지"})");
    EXPECT_EQ(find("brand", {"-", "LEVIS"}), brand);
    // Names are searched within one kind only, so the brand isn't found as a term.
    EXPECT_EQ(find("term", {"levis"}), std::nullopt);
    EXPECT_EQ(find("term", {"셀 비지"}), term);
    // Texts without letters or digits have an empty key, which would otherwise match the brand's
    // missing native name.
    EXPECT_EQ(find("brand", {"", "!"}), std::nullopt);

    const int64_t later = add(R"({"name":"리"})");  // new entries can be found at once
    EXPECT_EQ(find("brand", {"리"}), later);
    // Both names match, but different entries. The older one is returned although its name comes
    // second.
    EXPECT_EQ(find("brand", {"리", "levis"}), brand);
    EXPECT_EQ(upsert_dict_entry(database, parse_json(R"({"name":" "})").value(), 1).error(),
              "이름이 없는 항목");
}

TEST_F(Dictionary, FillsGapsAndKeepsTheRest) {
    const int64_t id = add(R"({"name":"레드윙","name_en":"Red Wing","aliases":["redwing"],"status":"확인됨",
                               "sources":[{"url":"a","title":"1"}]})");
    // Matches through "Red wing", whose key equals that of the stored `name_en`. Only the missing
    // country, one alias and the source "b" are added. The name, the title "1" and the
    // confirmation stay, although the answer differs in each.
    EXPECT_EQ(add(R"({"name":"Red wing","name_en":"RW","country":"미국","aliases":["Red Wing","레드윙"],
                      "status":"확인 필요","sources":[{"url":"a","title":"2"},{"url":"b"}]})",
                  5),
              id);
    // "레드윙" becomes an alias even though it is the entry's name, because aliases are compared only
    // with each other.
    EXPECT_EQ(
        json_text(entry(0)),
        R"({"aliases":["redwing","레드윙"],"category":"","country":"미국","id":1,"kind":"brand",)"
        R"("meaning":"","name":"레드윙","name_en":"Red Wing","name_native":"","related":[],)"
        R"("sources":[{"title":"1","url":"a"},{"url":"b"}],"status":"확인됨","updated_at":5,"videos":0})");
    EXPECT_THAT(load_dictionary_names(database, 9).value(), ElementsAre("레드윙 / Red Wing"));
    EXPECT_THAT(load_dictionary_names(database, 0).value(), ElementsAre());
}

TEST_F(Dictionary, LinksEntriesAndVideos) {
    add_job("v1");
    const int64_t brand = add(R"({"name":"가"})"), term = add(R"({"kind":"term","name":"나"})");
    // Linking an entry to itself succeeds but leaves no link, as the single related entry below
    // shows.
    ASSERT_TRUE(upsert_dict_link(database, brand, brand, "x"));
    // The second round meets the existing link and changes its label from "x" to "y".
    for (const char* label : {"x", "y"}) ASSERT_TRUE(upsert_dict_link(database, brand, term, label));
    // Likewise, the second form replaces the first, and the video still counts once.
    for (const char* said : {"갸", "거"}) {
        ASSERT_TRUE(upsert_video_term(database, "v1", brand, std::vector<std::string>{said}));
    }
    EXPECT_EQ(json_text(*entry(0).find("related")), R"([{"id":2,"label":"y","name":"나"}])");
    const auto heard = load_job_dictionary_terms(database, "v1").value();
    ASSERT_EQ(heard.size(), 1);
    EXPECT_EQ(json_text(*heard[0].find("said")), R"(["거"])");
    EXPECT_EQ(whole_at(heard[0], {"videos"}), 1);
    // No entry has the ID 99, so the database refuses the link and the error is passed on.
    EXPECT_THAT(upsert_dict_link(database, brand, 99, "").error(), testing::StartsWith("DB 오류: "));
}

}  // namespace
}  // namespace app
