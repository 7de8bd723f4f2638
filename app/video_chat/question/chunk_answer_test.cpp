// Tests whether the prompt contains the answer to a question, with 200 videos.
#include <map>
#include <random>

#include "agents/test_agents.h"
#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "video_chat/index/build.h"
#include "video_chat/question/chunk_answer.h"
#include "video_chat/test_learned_video.h"
#include "video_store/job_rows.h"
#include "video_tools/python/test_python_tools.h"
#include "video_tools/python/text_vectors.h"

namespace app {
namespace {

using namespace stage;

// The 20 dishes are combined with the 60 towns below into the titles of the videos.
constexpr const char* dishes[] = {"김치찌개", "된장찌개", "떡볶이", "수제비",   "갈비찜",
                                  "잡채",     "비빔밥",   "닭갈비", "칼국수",   "순두부",
                                  "카레",     "미역국",   "육개장", "부대찌개", "감자탕",
                                  "제육볶음", "해물파전", "콩국수", "오징어국", "만둣국"};
constexpr const char* towns[] = {
    "강릉", "전주", "안동", "통영", "여수", "목포", "군산", "속초",   "춘천", "원주", "충주", "제천",
    "청주", "공주", "보령", "서산", "당진", "논산", "부여", "익산",   "남원", "정읍", "고창", "나주",
    "담양", "순천", "광양", "진주", "거제", "사천", "밀양", "양산",   "경주", "포항", "영덕", "울진",
    "상주", "문경", "구미", "김천", "삼척", "동해", "태백", "평창",   "양평", "가평", "포천", "파주",
    "강화", "이천", "안성", "평택", "수원", "안산", "제주", "서귀포", "완도", "해남", "보성", "하동"};
// Each cooking video has a fact on all 18 subjects, in one of three ways. The same sentences
// therefore occur in many videos, and only the town and dish tell them apart.
constexpr struct {
    const char *about, *ways[3];
} parts[] = {
    {"육수", {"멸치 육수를 붓는다", "쌀뜨물을 붓는다", "사골을 하룻밤 고아 붓는다"}},
    {"간", {"국간장으로 간한다", "새우젓으로 간한다", "소금으로만 간한다"}},
    {"고기", {"앞다리살을 넣는다", "차돌박이를 넣는다", "고기를 빼고 버섯으로 대신한다"}},
    {"채소", {"애호박을 반달로 썬다", "무를 나박하게 썬다", "대파를 통째로 굽는다"}},
    {"두부", {"두부를 마지막에 올린다", "두부를 먼저 지진다", "두부를 으깨서 섞는다"}},
    {"기름", {"들기름에 볶는다", "고추기름을 낸다", "기름 없이 볶는다"}},
    {"마늘", {"마늘을 불 끄고 넣는다", "마늘을 통으로 굽는다", "다진 마늘을 두 숟갈 넣는다"}},
    {"고춧가루", {"굵은 고춧가루를 쓴다", "고운 고춧가루를 쓴다", "고춧가루를 볶아서 쓴다"}},
    {"불", {"센 불에서 시작한다", "약한 불에서 오래 둔다", "뚜껑을 열고 끓인다"}},
    {"시간", {"십 분이면 된다", "삼십 분을 끓인다", "한 시간을 재운다"}},
    {"그릇", {"뚝배기를 쓴다", "무쇠 냄비를 쓴다", "넓은 팬을 쓴다"}},
    {"고명", {"김 가루를 뿌린다", "달걀지단을 올린다", "깻잎을 얹는다"}},
    {"면", {"당면을 불려 넣는다", "우동 면을 넣는다", "면을 따로 삶는다"}},
    {"보관", {"이틀까지 냉장한다", "얼려도 된다", "국물과 건더기를 나눈다"}},
    {"반찬", {"깍두기와 먹는다", "오이무침과 먹는다", "장아찌와 먹는다"}},
    {"남은 것", {"밥을 볶는다", "전을 부친다", "죽을 끓인다"}},
    {"단맛", {"양파로 단맛을 낸다", "배를 갈아 넣는다", "조청을 조금 넣는다"}},
    {"냄새", {"생강으로 냄새를 잡는다", "청주를 붓는다", "찬물에 핏물을 뺀다"}},
};
// Used in the facts and in some questions. The test checks that none of these names reaches the
// prompt.
constexpr const char* channels[] = {"달빛부엌", "오늘도집밥", "Cook Lab", "밥짓는곰", "살림의여왕TV"};

// Questions about dishes and about two videos at once. The expected answers are given as a video's title and
// subject.
const struct {
    // Some questions are misspelt on purpose, such as "떡뽁이" for "떡볶이". The answers must match a
    // key of told exactly, since at() throws for an unknown one.
    const char* question;
    std::vector<std::string> answers;
} questions[] = {
    {"강릉식 김치찌개 국물은 뭘로 내요?", {"강릉 김치찌개 육수"}},
    {"통영 떡뽁이 먹다 남으면 뭐 해 먹어요", {"통영 떡볶이 남은 것"}},
    {"달빛부엌에서 본 포항 육개장, 잡내 어떻게 없앴지?", {"포항 육개장 냄새"}},
    {"원주 갈비찜이랑 이천 갈비찜은 뭘로 달게 해요?", {"원주 갈비찜 단맛", "이천 갈비찜 단맛"}},
    {"전주 칼국수랑 담양 칼국수 마늘 넣는 법 달라요?", {"전주 칼국수 마늘", "담양 칼국수 마늘"}},
    {"how long do they cook the 안동 감자탕?", {"안동 감자탕 시간"}},
    {"속초 순두부에 고추가루 어떤 거 써요", {"속초 순두부 고춧가루"}},
    {"살림의여왕TV 목포 콩국수 영상에서 위에 뭐 올렸더라", {"목포 콩국수 고명"}},
    {"Cook Lab 여수 카레 야채 손질법", {"여수 카레 채소"}},
    {"군산 수재비 며칠까지 두고 먹어도 돼?", {"군산 수제비 보관"}},
    {"경주 잡채하고 원주 잡채, 무슨 기름 쓰는지 비교해 줘", {"경주 잡채 기름", "원주 잡채 기름"}},
    {"제주 만두국 어떤 냄비에 끓여요", {"제주 만둣국 그릇"}},
    {"밥짓는곰님 진주 미역국은 소금 간이에요 국간장이에요?", {"진주 미역국 간"}},
    {"오늘도집밥에서 춘천 해물파전이랑 같이 먹던 거 뭐였죠", {"춘천 해물파전 반찬"}},
    {"양평 순두부에 고기 뭐 들어가? 전주 것도", {"양평 순두부 고기", "전주 순두부 고기"}},
    {"자막은 얼마나 띄워 두고 글자 애니메이션은 몇 프레임씩 밀어요?",
     {"자막 잘 다는 법 시간", "움직이는 글자 만들기 시차"}},
};

struct Asked {
    std::string search;
    std::vector<std::string> answers;
};

// Builds a library of 172 generated cooking videos and 28 from a file, and collects questions
// along with the words that answer them. Facts must be added before add_questions, which looks up
// their texts in told. The home is declared before the database, so it exists when the database is
// opened.
class FindingAnswers : public testing::Test {
  protected:
    AgentHome home{"[]"};
    Database database = *open_main_db();
    App app;
    std::mt19937 random{7};  // gives the same numbers on every system
    std::vector<Asked> asked;
    std::map<std::string, std::string> told;  // by a video's title and subject

    // Uses the remainder because the results of the standard distributions differ between
    // implementations, unlike those of mt19937 itself.
    size_t pick(size_t count) { return random() % count; }
    std::string channel() { return channels[pick(std::size(channels))]; }

    void add_video(const std::string& id, const std::string& title, JsonValue::Array facts) {
        const JsonValue dataset = JsonValue::Object{{"title", title},
                                                    {"summary", title + " 정리"},
                                                    {"category", "생활"},
                                                    {"facts", std::move(facts)}};
        add_learned_video(database, id, {{"channel", channel()}}, dataset);
    }
    // Returns a fact as the video tells it, and remembers the words that the prompt must contain.
    JsonValue fact(const std::string& title, const std::string& about, const std::string& text) {
        // Stored without the channel, which is only put before the text that goes into the video.
        told[title + " " + about] = text;
        return JsonValue::Object{{"about", about}, {"text", channel() + "에서는 " + text}};
    }
    void cook() {
        for (size_t video = 0; video < 172; ++video) {
            // The term video / 60 shifts the dish each time the towns start over, so no title
            // occurs twice. Video 0 is "강릉 김치찌개", video 60 has dish 421 % 20 = 1 and is "강릉 된장찌개",
            // and video 120 has dish 842 % 20 = 2 and is "강릉 떡볶이".
            const std::string title =
                stage::fill("{} {}", towns[video % 60], dishes[(video * 7 + video / 60) % 20]);
            JsonValue::Array facts;
            for (const auto& [about, ways] : parts)
                facts.push_back(fact(title, about, stage::fill("{}에는 {}", title, ways[pick(3)])));
            add_video("d" + std::to_string(video), title, std::move(facts));
        }
    }
    // A line without bars begins a video. The others have the form "subject|what is said|what somebody asks".
    void add_asked() {
        const std::string file =
            read_file(std::string(STAGE_SOURCE_DIR) + "/app/video_chat/question/asked.txt").value();
        std::string title;
        JsonValue::Array facts;
        for (std::string_view line : text_lines(file)) {
            // Without a bar, find returns npos, and adding 1 makes said 0, which marks a title.
            // For "a|bc|d", said is 2 and question is 5, so the text between the bars starts at 2
            // and has 5 - 1 - 2 = 2 characters.
            const size_t said = line.find('|') + 1, question = line.rfind('|') + 1;
            if (!said) {
                title = line;
                continue;
            }
            const std::string text(line.substr(said, question - 1 - said));
            facts.push_back(fact(title, std::string(line.substr(0, said - 1)), text));
            asked.push_back({std::string(line.substr(question)), {text}});
            // Three facts complete a video, so each title in the file needs exactly three lines
            // after it. The ids become a3, a6 and so on, which can't clash with the d ids of cook.
            // exchange leaves facts empty for the next video.
            if (facts.size() == 3)
                add_video("a" + std::to_string(asked.size()), title, std::exchange(facts, {}));
        }
    }
    void add_questions() {
        for (const auto& [question, answers] : questions) {
            // The reference stays valid while the answers are added, as nothing else is appended
            // to asked in between.
            Asked& one = asked.emplace_back(question);
            for (const std::string& answer : answers) one.answers.push_back(told.at(answer));
        }
    }
};

TEST_F(FindingAnswers, TheRightTextReachesTheModel) {
    // Spares the many small writes from waiting for the disk. Losing the data in a crash doesn't
    // matter here.
    ASSERT_TRUE(database.run("PRAGMA synchronous = OFF"));
    cook();
    add_asked();
    add_questions();
    make_python_tools_ready();
    // The 200 videos are 172 from cook and 28 from the file.
    ASSERT_EQ(build_local_index(app, {})->videos, 200);
    // The file gives 28 * 3 = 84 questions, and the table above adds 16.
    ASSERT_EQ(asked.size(), 100u);

    std::vector<std::string> searches;
    for (const Asked& one : asked) searches.push_back(one.search);
    const std::vector<Vector> vectors = embed_texts(searches).value();
    size_t found = 0;
    std::string missing;
    for (size_t i = 0; i < asked.size(); ++i) {
        const AnswerMaterial material = choose_answer_material(searches[i], vectors[i], {}).value();
        // The question's own text is left empty, so that a match can only come from the material.
        const std::string prompt = chunk_answer_prompt({app, {}, "", {}, {}, {}}, material, "");
        const bool has_all = std::ranges::all_of(asked[i].answers, [&](const std::string& answer) {
            // The colon and the line break fix both ends, so a longer sentence that merely
            // contains the answer doesn't count.
            return prompt.contains(": " + answer + "\n");
        });
        // A question about two videos counts only if both answers are in the prompt.
        found += has_all;
        if (!has_all) missing += searches[i] + "\n";
        for (const char* name : channels) EXPECT_FALSE(prompt.contains(name)) << name;
    }
    EXPECT_GE(found, 95) << missing;  // the stand-in for vectors knows no synonyms

    // These questions have no answer, and no text is near in meaning. Some contain words that are used for
    // other things.
    const std::string nothing =
        read_file(std::string(STAGE_SOURCE_DIR) + "/app/video_chat/question/unanswered.txt").value();
    const std::vector<std::string_view> unanswered = text_lines(nothing);
    size_t without = 0, chunks = 0;
    for (std::string_view question : unanswered) {
        // An empty vector leaves only the search by spelling, so this tests the limit for it.
        const size_t chosen = choose_answer_material(question, {}, {}).value().chunks.size();
        without += chosen == 0;
        chunks += chosen;
    }
    ASSERT_EQ(unanswered.size(), 40);
    // Up to 7 of the 40 questions may still bring up chunks, but together no more than 90.
    EXPECT_GE(without, 33);
    EXPECT_LE(chunks, 90);

    // Names as people mishear them. Each occurs in more than a hundred texts.
    const std::pair<const char*, const char*> names[] = {
        {"깁치찌개", "김치찌개"}, {"순드부", "순두부"},     {"비빕밥", "비빔밥"}, {"겔비찜", "갈비찜"},
        {"재육볶음", "제육볶음"}, {"오징아국", "오징어국"}, {"잡쳬", "잡채"},     {"카래", "카레"}};
    for (const auto& [heard, name] : names) {
        // The titles end with the dish, so the first chunk shows whether the right name was found.
        const std::vector<LocalChunk> found_by_name = choose_answer_material(heard, {}, {}).value().chunks;
        ASSERT_FALSE(found_by_name.empty()) << heard;
        EXPECT_THAT(found_by_name.front().title, testing::EndsWith(name));
    }
}

// Uses vectors with a single number and the question {1}, so the score of a chunk is simply its
// number. This sets the scores exactly and puts them on either side of the limit.
TEST(AnswerMaterial, IsWhatIsNearAndTheRestOfTheNearestVideos) {
    const AgentHome home("[]");
    Database database = *open_main_db();
    // Only the last text is near.
    const auto add = [&](const std::string& video, size_t count, float score) {
        ASSERT_TRUE(insert_video_job_row(database, {.id = video, .source = video, .dir = video}));
        // The summary has one character more than the 260 that the prompt shows, so it must be
        // cut.
        ASSERT_TRUE(
            database.query("INSERT INTO local_videos (job_id, title, summary, model, dims, chunks, built_at) "
                           "VALUES (?1, ?1, ?2, '', 1, 1, 1)",
                           {video, std::string(261, 's')}));
        for (size_t i = 0; i < count; ++i) {
            ASSERT_TRUE(
                database.query("INSERT INTO local_chunks (job_id, chunk_id, kind, text, hash, vec) VALUES "
                               "(?1, ?2, ?3, '', '', ?4)",
                               {video, "c" + std::to_string(i), i ? "fact" : "summary",
                                SqlBlob{vector_bytes(Vector{i + 1 < count ? 0.1f : score})}}));
        }
    };
    // Just below the limit of 0.35, while the next video lies exactly on it and must be found.
    add("far", 2, 0.349f);
    add("c", 2, 0.35f);
    add("b", 2, 0.5f);
    // Has enough chunks to fill a prompt alone once their texts are long.
    add("best", 30, 0.9f);

    const auto choose = [] {
        const AnswerMaterial material = choose_answer_material("", {1}, {}).value();
        std::string chosen;
        for (const LocalChunk& chunk : material.chunks) chosen += chunk.video + chunk.chunk + " ";
        return chosen;
    };
    const auto first_of_best = [](size_t count) {
        std::string chunks;
        for (size_t i = 0; i < count; ++i) chunks += stage::fill("bestc{} ", i);
        return chunks;
    };
    // The two nearest videos, best and b, come whole. The third gives only its near chunk, and far
    // gives none. The texts are still empty, so the budget plays no part.
    EXPECT_EQ(choose(), first_of_best(30) + "bc0 bc1 cc1 ");
    // Each text now has 1300 characters and counts as 1200, so 22 chunks fit. The three near ones,
    // bestc29, bc1 and cc1, take their room first. That leaves 19 for the start of best and none
    // for bc0.
    ASSERT_TRUE(database.run("UPDATE local_chunks SET text = printf('%.1300c', 'x')"));
    EXPECT_EQ(choose(), first_of_best(19) + "bestc29 bc1 cc1 ") << "more than a prompt holds";

    const AnswerMaterial material = choose_answer_material("", {1}, {}).value();
    std::string listed;
    for (const LocalVideoRow& video : material.videos) listed += video.job_id + " ";
    // The list of videos is not limited by score, so far is included, but at the end.
    EXPECT_EQ(listed, "best b c far ");

    App app;
    const ChatQuestion question = {app, {}, "?", {}, {}, {}};
    // The guidance arrives without its outer spaces, and the first summary is cut to 260
    // characters with an ellipsis.
    EXPECT_THAT(chunk_answer_prompt(question, material, " 짧게 "),
                testing::AllOf(testing::HasSubstr("답만 써.\n\n[이 MCP 주인의 안내 — 위 규칙 안에서 "
                                                  "따라]\n짧게\n\n[지난 대화]\n없음\n[목록]\n"),
                               testing::HasSubstr("V1 best |  | " + std::string(260, 's') + "…\nV2")));
    // The empty set allows no video, unlike the missing filter above. Both lists must then say
    // "없음", and the blank guidance must leave no heading.
    const AnswerMaterial none = choose_answer_material("", {1}, std::set<std::string>()).value();
    EXPECT_THAT(
        chunk_answer_prompt(question, none, " "),
        testing::HasSubstr("답만 써.\n\n[지난 대화]\n없음\n[목록]\n없음\n[자료]\n없음\n[질문]\n?\n\n[답을"));
}

}  // namespace
}  // namespace app
