// Whether what answers a question stands in the prompt, among 200 videos.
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
constexpr const char* channels[] = {"달빛부엌", "오늘도집밥", "Cook Lab", "밥짓는곰", "살림의여왕TV"};

struct Asked {
    std::string search;
    std::vector<std::string> answers;
};

class FindingAnswers : public testing::Test {
  protected:
    AgentHome home{"[]"};
    Database database = *open_main_db();
    App app;
    std::mt19937 random{7};  // its numbers are the same everywhere
    std::vector<Asked> asked;
    std::vector<std::string> titles;             // of the videos about dishes
    std::vector<std::vector<std::string>> told;  // in each of them, by its parts

    size_t pick(size_t count) { return random() % count; }
    std::string channel() { return channels[pick(std::size(channels))]; }

    void add_video(const std::string& id, const std::string& title, JsonValue::Array facts) {
        const JsonValue dataset = JsonValue::Object{{"title", title},
                                                    {"summary", title + " 정리"},
                                                    {"category", "생활"},
                                                    {"facts", std::move(facts)}};
        add_learned_video(database, id, {{"channel", channel()}}, dataset);
    }
    // As it is said there, and as it must be told.
    JsonValue fact(const std::string& about, const std::string& text) {
        return JsonValue::Object{{"about", about}, {"text", channel() + "에서는 " + text}};
    }
    void cook() {
        for (size_t video = 0; video < 180; ++video) {
            titles.push_back(stage::fill("{} {}", towns[video % 60], dishes[(video * 7 + video / 60) % 20]));
            JsonValue::Array facts;
            told.emplace_back();
            for (const auto& [about, ways] : parts) {
                told.back().push_back(stage::fill("{}에는 {}", titles.back(), ways[pick(3)]));
                facts.push_back(fact(about, told.back().back()));
            }
            add_video("d" + std::to_string(video), titles.back(), std::move(facts));
        }
    }
    // A line without bars begins a video; in the others, "what it is about|what is said|what somebody asks".
    void add_asked() {
        const std::string file =
            read_file(std::string(STAGE_SOURCE_DIR) + "/app/video_chat/question/asked.txt").value();
        std::string_view title;
        JsonValue::Array facts;
        for (std::string_view line : text_lines(file)) {
            const size_t said = line.find('|') + 1, question = line.rfind('|') + 1;
            if (!said) {
                title = line;
                continue;
            }
            const std::string text(line.substr(said, question - 1 - said));
            facts.push_back(fact(std::string(line.substr(0, said - 1)), text));
            asked.push_back({std::string(line.substr(question)), {text}});
            if (facts.size() == 3)
                add_video("a" + std::to_string(asked.size()), std::string(title), std::exchange(facts, {}));
        }
    }
    void ask_about_dishes() {
        for (size_t i = 0; i < 40; ++i) {
            const size_t video = pick(titles.size()), part = pick(std::size(parts)),
                         other = pick(titles.size());
            std::string title = titles[video];
            Asked one = {"", {told[video][part]}};
            if (i % 8 == 0) {  // misheard
                title.replace(title.size() - 3, 3, "게");
            } else if (i % 8 == 1) {
                title = stage::fill("{}에서 말한 {}", channel(), title);
            } else if (i % 8 == 2) {
                title += stage::fill("하고 {}", titles[other]);
                one.answers.push_back(told[other][part]);
            }
            one.search = stage::fill("{} {}", title, parts[part].about);
            asked.push_back(std::move(one));
        }
    }
};

TEST_F(FindingAnswers, TheRightTextReachesTheModel) {
    ASSERT_TRUE(database.run("PRAGMA synchronous = OFF"));
    cook();
    add_asked();
    ask_about_dishes();
    make_python_tools_ready();
    ASSERT_EQ(build_local_index(app, {})->videos, 200);
    ASSERT_EQ(asked.size(), 100u);

    std::vector<std::string> searches;
    for (const Asked& one : asked) searches.push_back(one.search);
    const std::vector<Vector> vectors = embed_texts(searches).value();
    size_t found = 0;
    std::string missing;
    for (size_t i = 0; i < asked.size(); ++i) {
        const AnswerMaterial material = choose_answer_material(vectors[i], {}).value();
        const std::string prompt = chunk_answer_prompt({app, {}, "", {}, {}, {}}, material, "");
        const bool has_all = std::ranges::all_of(asked[i].answers, [&](const std::string& answer) {
            return prompt.contains(": " + answer + "\n");
        });
        found += has_all;
        if (!has_all) missing += searches[i] + "\n";
        for (const char* name : channels) EXPECT_FALSE(prompt.contains(name)) << name;
    }
    EXPECT_GE(found, 95u) << missing;
}

TEST(AnswerMaterial, IsMostlyOfTheBestVideo) {
    const AgentHome home("[]");
    Database database = *open_main_db();
    const auto add = [&](const std::string& video, const std::string& kind, size_t count, float score) {
        ASSERT_TRUE(insert_video_job_row(database, {.id = video, .source = video, .dir = video}));
        ASSERT_TRUE(
            database.query("INSERT INTO local_videos (job_id, title, summary, model, dims, chunks, built_at) "
                           "VALUES (?1, ?1, ?2, '', 1, 1, 1)",
                           {video, std::string(261, 's')}));
        for (size_t i = 0; i < count; ++i) {
            const float own = video == "best" && i + 1 < count ? 0.1f : score;
            ASSERT_TRUE(database.query(
                "INSERT INTO local_chunks (job_id, chunk_id, kind, text, hash, vec) VALUES "
                "(?1, ?2, ?3, '', '', ?4)",
                {video, "c" + std::to_string(i), i ? kind : "summary", SqlBlob{vector_bytes(Vector{own})}}));
        }
    };
    add("far", "fact", 1, 0.349f);
    for (const char* other : {"b", "c", "d", "e"}) add(other, "fact", 5, 0.35f);
    add("best", "term", 30, 0.9f);

    const AnswerMaterial material = choose_answer_material({1}, {}).value();
    std::string chosen;
    for (const LocalChunk& chunk : material.chunks) chosen += chunk.video + chunk.chunk + " ";
    EXPECT_EQ(chosen,
              "bestc0 bestc1 bestc2 bestc3 bestc4 bestc5 bestc6 bestc7 bestc8 bestc9 bestc10 bestc11 bestc12 "
              "bestc29 bc0 bc1 bc2 cc0 cc1 cc2 dc0 dc1 ");
    std::string listed;
    for (const LocalVideoRow& video : material.videos) listed += video.job_id + " ";
    EXPECT_EQ(listed, "best b c d e far ");

    App app;
    const ChatQuestion question = {app, {}, "?", {}, {}, {}};
    EXPECT_THAT(chunk_answer_prompt(question, material, " 짧게 "),
                testing::AllOf(testing::HasSubstr("답만 써.\n\n[이 MCP 주인의 안내 — 위 규칙 안에서 "
                                                  "따라]\n짧게\n\n[지난 대화]\n없음\n[목록]\n"),
                               testing::HasSubstr("V1 best |  | " + std::string(260, 's') + "…\nV2")));
    const AnswerMaterial none = choose_answer_material({1}, std::set<std::string>()).value();
    EXPECT_THAT(
        chunk_answer_prompt(question, none, " "),
        testing::HasSubstr("답만 써.\n\n[지난 대화]\n없음\n[목록]\n없음\n[자료]\n없음\n[질문]\n?\n\n[답을"));
}

}  // namespace
}  // namespace app
