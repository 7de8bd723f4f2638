/*
 * Checks which parts of a text go when hidden names are scrubbed, how names reach the database,
 * which variants a channel's name has, and which dataset facts are kept. The scrubbing tests
 * compile a filter from a list of names and compare the result with the expected text down to the
 * blanks. The test of everyday words reads its cases from a text file in the source tree, and the
 * last test works on the database of its fixture.
 */
#include "video_text/hidden_names.h"

#include "base/files.h"
#include "base/json/value.h"
#include "base/message.h"
#include "base/text/text.h"
#include "video_store/jobs.h"
#include "video_store/test_videos.h"
#include "video_text/clean_rules.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;

// Blanks and punctuation count in the expected texts. In the first case "Acme" stands before "Acme
// Studio" in the list, yet "Studio" must not stay behind, so the longer name has to win.
TEST(HiddenNames, GoWithWhatBelongsToThemAndDamageNoWordBeside) {
    const struct {
        std::vector<std::string> names;
        std::string_view text, clean;
    } cases[] = {
        {{"Acme", "Acme Studio"}, "Acme Studio 셔츠, AcmeStudio 바지, acme   STUDIO", "셔츠, 바지, "},
        {{"Acme"}, "Beta x Acme (공식) 협업", "Beta 협업"},
        {{"Acme"}, "ACME× Beta", "Beta"},
        {{"Acme"}, "【Acme】 신상", "신상"},
        {{"아크미"}, "아크미에서는 새 옷, 아크미의 옷", "새 옷, 옷"},
        {{"아크미"}, "- 셔츠는 아크미\n- 바지", "- 셔츠는 \n- 바지"},
        {{"Acme"}, "Max Acme 셔츠, Acme Xenon, Acme X1", "Max 셔츠, Xenon, X1"},
        {{"C++ (a|b)*"}, "C++ (a|b)* 와 C", "와 C"},
        {{"Straße"}, "Beim STRASSE TV", "Beim TV"},
        // Blanks at the start of a line may be code.
        {{"Acme"}, "a  b\n    if  x:\n\t\tAcme  y", "a b\n    if x:\n\t\t y"},
        {{"  "}, "a  b", "a  b"},
        {{}, "a  b", "a  b"},
        {{"Art"}, "Smart, Artist, ARTIST, art, ArtStudio, TheArt와", "Smart, Artist, ARTIST, , Studio, The"},
        {{"아크미"}, "unisex아크미, 아크미XL, 들판x아크미, 아크미X들판", "unisex, XL, 들판, 들판"},
        {{"아크미"}, "FieldX아크미, 아크미xField", "Field, Field"},
        {{"29CM", "501"}, "129cm 29CM에서 501XX, 501", "129cm 501XX, "},
        // Removing a name may form it again.
        {{"아크 미"}, "아크 아크 미 미 옷", "옷"},
        // These words contain the same syllables, or begin with them.
        {{"미나", "아리"}, "미나리무침을 항아리에, 미나의 셔츠", "미나리무침을 항아리에, 셔츠"},
        {{"모노"}, "모노크롬 사진, 스테레오모노 변환, 모노의 사진", "모노크롬 사진, 스테레오모노 변환, 사진"},
        {{"아크미"}, "아크미채널에서, 유튜버아크미", "채널에서, 유튜버"},
    };
    for (const auto& [names, text, clean] : cases)
        EXPECT_EQ(scrub_hidden_names(compile_hidden_name_filter(names), text), clean) << text;
}

// The name is a single one without a final consonant, but particles for both kinds of nouns must
// go with it, such as "를" and "으로부터의".
TEST(HiddenNames, GoWithAllParticles) {
    const HiddenNameFilter filter = compile_hidden_name_filter({"아크미"});
    for (std::string_view particles :
         {"만의",       "님께서도", "를",     "까지도",   "에서만은", "만으로도", "으로부터의",
          "한테서까지", "처럼만",   "뿐만",   "조차도",   "이라는",   "였던",     "입니다",
          "네들의",     "표",       "풍으로", "이야말로", "보다는",   "씨가",     "이는",
          "측에서",     "에게로",   "니까",   "이거나",   "인가요",   "입니다만"}) {
        // For "만의" the input is "아크미만의 옷". The blank after the particles must go too, or " 옷"
        // would remain.
        EXPECT_EQ(scrub_hidden_names(filter, fill("아크미{} 옷", particles)), "옷") << particles;
    }
    // Words such as "만두" and "도시락" begin with a syllable that is a particle by itself. Here the
    // name is only the start of a longer word, so the text has to come back unchanged.
    for (std::string_view word :
         {"가방", "크롬", "만두", "도시락", "나라", "이탈리아", "의자", "이불", "씨앗"})
        EXPECT_EQ(scrub_hidden_names(filter, fill("아크미{} 옷", word)), fill("아크미{} 옷", word));
}

// Each line has a channel's name and everyday uses of the same word.
TEST(HiddenNames, ThatAreEverydayWordsGoOnlyWhereAChannelIsMeant) {
    const std::string file =
        read_file(std::string(STAGE_SOURCE_DIR) + "/app/video_text/everyday_names.txt").value();
    std::vector<std::string> names;
    // These are views into `file`, which therefore has to live until the last loop has used them.
    std::vector<std::string_view> facts;
    for (std::string_view line : text_lines(file)) {
        names.emplace_back(line.substr(0, line.find('|')));
        // `at` stands on the bar before the next fact. In "Art|a|b" it starts at 3, the fact "a"
        // ends at the bar at 5, and the last fact "b" ends with the line at 7. A line without a
        // bar gives a name and no facts.
        for (size_t at = names.back().size(); at < line.size();) {
            const size_t end = std::min(line.find('|', at + 1), line.size());
            facts.push_back(line.substr(at + 1, end - at - 1));
            at = end;
        }
    }
    // If the file were read wrongly, the loops below could pass with little or nothing to check,
    // so the counts end the test first.
    ASSERT_EQ(names.size(), 40);
    ASSERT_EQ(facts.size(), 200);
    const HiddenNameFilter filter = compile_hidden_name_filter(names);
    // The filter holds the names of all lines, so a fact is also tested against the 39 names it
    // wasn't written for.
    for (std::string_view fact : facts) EXPECT_EQ(scrub_hidden_names(filter, fact), fact);
    // Forbidding a model to mention an everyday word would hinder normal sentences, so none of
    // these names may be listed here.
    EXPECT_THAT(filter.own_names, ElementsAre());
    for (const std::string& name : names) {
        // Three hints at a channel are tried at once: "유튜버" before the name, "채널" after it, and
        // "님" attached to it. The first two hints stay in the text, while "님이" goes with the name.
        const std::string told = scrub_hidden_names(
            filter, fill("유튜버 {}의 셔츠, {} 채널에서 본 셔츠, {}님이 입은 셔츠", name, name, name));
        EXPECT_EQ(told, "유튜버 셔츠, 채널에서 본 셔츠, 입은 셔츠") << name;
    }
}

TEST(HiddenNames, AThousandTakeNoTime) {
    std::vector<std::string> names;
    // The names differ in their number but share their first letter, which the text below doesn't
    // contain.
    for (int i = 0; i < 1500; ++i) names.push_back("채널" + std::to_string(i * 7919) + " 스튜디오");
    std::string text;
    for (int i = 0; i < 150; ++i) text += "셀비지 데님은 물이 잘 빠진다. ";
    // The clock starts before the filter is compiled, so compiling 1500 names and scrubbing the
    // text 100 times share the one second.
    const auto start = std::chrono::steady_clock::now();
    const HiddenNameFilter filter = compile_hidden_name_filter(names);
    for (int i = 0; i < 100; ++i) EXPECT_EQ(scrub_hidden_names(filter, text), text);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}

TEST(ChannelNames, HaveVariants) {
    // The order counts. The repeated "Style Lab" appears once, "A" and "@c" are too short, and
    // "@stylelab_tv" is listed both with and without its ending.
    EXPECT_THAT(
        channel_name_variants({" Style Lab (공식) ", "Style Lab", "A"}, {"@stylelab_tv", "@@ab", "@c"}),
        ElementsAre("Style Lab (공식)", "Style Lab", "stylelab_tv", "stylelab", "ab"));
    EXPECT_THAT(channel_name_variants({"스타일채널(공식)"}, {"내 옷 티비"}),
                ElementsAre("스타일채널(공식)", "스타일채널", "내 옷 티비", "내 옷"));
}

TEST(Facts, StayUnlessDroppedOrSelling) {
    // Facts are numbered from 0. Numbers 0 and 5 are dropped by the list, in which the second 0,
    // the text "2" and -1 have no effect. Numbers 3 and 4 go because of their words, but 6 stays
    // although it also has "팩". The bare 7 isn't an object and still keeps its number 2.
    const auto data = parse_json(R"({"final": {"drop_facts": [0, 0, "2", -1, 5]}, "dataset": {"facts": [
        {"text": "a"}, {"text": "b"}, 7, {"about": "블프", "text": "d"}, {"text": "3 팩 상품"}, {"text": "f"},
        {"text": "팩 구성"}]}})");
    std::vector<size_t> kept;
    for (const KeptFact& fact : kept_dataset_facts(*data)) kept.push_back(fact.number);
    EXPECT_THAT(kept, ElementsAre(1, 2, 6));
}

using HiddenNameTable = TestVideos;

TEST_F(HiddenNameTable, HoldsNamesOfAllVideos) {
    ASSERT_TRUE(store_video_result(database, JsonValue::Object{{"id", "v1"}, {"channel", "옷장 [공식]"}}));
    // Only one name is left of these four: "x" is too short, 61 letters are one too many, and the
    // first and the last are equal without the blanks.
    ASSERT_TRUE(add_hidden_names(database, {" 김진행 ", "x", std::string(61, 'a'), "김진행"}, "mcp"));
    ASSERT_TRUE(add_hidden_names(database, {"김진행", "옷장"}, "auto"));
    // "옷장 [공식]" was never added by hand; it comes from the channel of the stored video.
    EXPECT_THAT(*load_hidden_names(database), testing::UnorderedElementsAre("김진행", "옷장", "옷장 [공식]"));
    // Adding the name again as "auto" must not replace the source of its first entry.
    EXPECT_EQ(database.query("SELECT source FROM hide_names WHERE name = '김진행'")->front().front(),
              SqlValue("mcp"));
}

}  // namespace
}  // namespace app
