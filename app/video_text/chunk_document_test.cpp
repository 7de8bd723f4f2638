// Tests the documents for invented videos.
#include "video_text/chunk_document.h"

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_store/dictionary.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"
#include "video_store/test_videos.h"
#include "video_text/hidden_names.h"
#include "video_text/leaks.h"
#include "video_text/selection.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

JsonValue json(std::string_view text) {
    return parse_json(text).value();
}

// Returns a line "id kind [label] text" for each, with line feeds as "/".
std::string told(const VideoChunks& chunks) {
    std::string lines;
    for (const VideoChunk& chunk : chunks) {
        std::string text = chunk.text;
        // Works on a copy, since the chunks are const. A slash that was already in the text looks
        // the same as a former line feed.
        std::ranges::replace(text, '\n', '/');
        lines += fill("{} {} [{}] {}\n", chunk.id, chunk.kind, chunk.label, text);
    }
    return lines;
}

// Malformed entries leave different traces. The empty ingredient still adds a comma, the number
// among the tools vanishes, and the step that is just 7 keeps its place as an empty second step.
TEST(Chunks, TellOfDishesAndProducts) {
    VideoChunks chunks;
    add_record_chunks(chunks, json(R"({"recipe": {"dish": "김치찌개", "summary": "얼큰하다",
        "ingredients": [{"name": "두부", "amount": "반 모"}, {}], "tools": ["냄비", 1, "칼"],
        "steps": [{"text": "끓인다", "tip": "약불"}, 7], "tips": ["식힌다.", "먹는다."]}})"));
    add_record_chunks(chunks, json(R"({"recipe": []})"));
    add_record_chunks(chunks, json(R"({"tech": {"products": [{"brand": "A", "name": "폰", "model": "M1",
        "price": "10만원", "specs": [{"name": "램", "value": "8GB"}, {"name": "칩", "value": "X"}],
        "pros": ["가볍다", "싸다"], "cons": [], "verdict": "좋다"}],
        "comparisons": [{"result": "비슷하다"}], "tips": ["끈다", "켠다"]}})"));
    EXPECT_EQ(told(chunks),
              "recipe recipe [김치찌개] 김치찌개/얼큰하다/재료: 두부 반 모,/도구: 냄비, 칼\n"
              "s0 step [김치찌개 1단계] 김치찌개 1단계: 끓인다 약불\n"
              "s1 step [김치찌개 2단계] 김치찌개 2단계:\n"
              "tips fact [김치찌개 팁] 김치찌개 팁: 식힌다. 먹는다.\n"
              "p0 item [A 폰] A 폰 · M1/가격: 10만원/사양: 램 8GB, 칩 X/장점: 가볍다, 싸다/좋다\n"
              "c0 fact [비교: ] 비슷하다\n"
              "ttips fact [팁] 끈다 켠다\n");
}

// Left-out fields appear as empty text or 0 between fixed separators. The first transition yields
// no chunk, yet the second is `ctr1`, as its number is its position in the list.
TEST(Chunks, TellOfSkillsAndMotion) {
    VideoChunks chunks;
    add_record_chunks(chunks,
                      json(R"({"skill": {"tech_stack": "Rust", "title": "빌드", "primary_trigger": "느릴 때",
        "synthetic_queries": ["a", "b"], "chunks": [{"title": "캐시", "role": "rule", "trigger": "t",
        "content_md": "- x\n  - y"}], "static_check_cmd": "cargo check"}})"));
    add_record_chunks(chunks, json(R"({"skill": {}})"));
    add_record_chunks(chunks,
                      json(R"({"motion": {"aspect_ratio": "9:16", "title": "인트로", "camera_rig": "줌",
        "scenes": [{"name": "A", "transition_in": "cut", "easing": "ease"}]}})"));
    add_record_chunks(chunks,
                      json(R"({"video_analysis": {"canvas_spec": {"aspect_ratio": "16:9", "target_fps": 30.0,
        "avg_cut_interval_sec": 1.5}, "reference_title": "R", "motion_physics": [{"preset_id": "P",
        "overshoot_pct": 12.5}, 1], "transition_catalog": [{"transition_type": "x"}, {"transition_type": "휩팬",
        "duration_ms": 300, "easing_curve": "e"}], "shots_timeline": [{"shot_id": "S1", "start_sec": 0,
        "end_sec": 2.25, "scene_role": "hook", "layers": [{"z_index": 2, "layer_name": "글"}]}],
        "ai_reproduction_guide": {"master_clone_prompt": "만들어라"}}})"));
    EXPECT_EQ(
        told(chunks),
        "skill_trigger trigger [[Rust] 빌드] 느릴 때/a / b\n"
        "sk0 skill_chunk [캐시 (rule)] t//- x/  - y\n"
        "skill_verify fact [정적 분석 · 검증 체크리스트] cargo check\n"
        "motion_master motion_spec [[9:16] 인트로] 줌\n"
        "mo0 motion_scene [A (cut)] ease\n"
        "cine_master cine_blueprint [[16:9 · 60fps] R] 템포:  (평균 컷 1.50s) | 그리드:/카메라 리그:  /\n"
        "cine_physics cine_physics [모션 물리 · 이징 · 스프링 프리셋] "
        "P ():  |  | 0ms | stagger 0ms | overshoot 12.5% | / ():  |  | 0ms | stagger 0ms | overshoot 0% |\n"
        "ctr1 cine_transition [화면전환: 휩팬 (300ms)] e\n"
        "csh0 cine_shot [S1 (0.00s~2.25s · hook)] "
        "[z2] 글(): enter= | active= | exit= |/다음 전환:  (0ms)\n"
        "cine_prompt cine_prompt [AI 영상 복제 마스터 프롬프트] 만들어라\n");
}

// The numbers count only what is kept. The opinion of kind "기타" and the one about a coupon are
// dropped, so the third becomes `co0`. A missing `likes` is told as 0.
TEST(Chunks, TellWhatPeopleSayWithoutSales) {
    VideoChunks chunks;
    add_comment_chunks(chunks, json(R"({"comments": {"likes": 120, "total": 8, "analysis": {
        "mood": {"positive": 70, "negative": 10, "summary": "대체로 만족"},
        "opinions": [{"kind": "기타", "text": "a"}, {"kind": "평가", "text": "쿠폰"}, {"kind": "평가", "text": "좋다", "likes": 3}],
        "corrections": [{"about": "값", "text": "만원"}],
        "questions": [{"question": "당첨?"}, {"question": "어디?"}, {"question": "왜?", "answer": "그냥"}]}}})"));
    // Likes alone don't count: without an `analysis` nothing is added, not even the reaction.
    add_comment_chunks(chunks, json(R"({"comments": {"likes": 1}})"));
    EXPECT_EQ(told(chunks),
              "cm fact [사람들 반응] 사람들 반응(좋아요 120 · 댓글 8개 · 긍정 70% · 부정 10%): 대체로 만족\n"
              "co0 fact [사람들 의견] 사람들 의견(평가 · 공감 3): 좋다\n"
              "cc0 fact [사람들이 바로잡은 내용] 사람들이 바로잡은 내용(값 · 공감 0): 만원\n"
              "cq0 fact [사람들이 묻는 질문] 사람들이 묻는 질문(공감 0): 어디? — 답은 달리지 않았다\n"
              "cq1 fact [사람들이 묻는 질문] 사람들이 묻는 질문(공감 0): 왜? — 답: 그냥\n");
}

TEST(Chunks, AreBounded) {
    VideoChunks chunks;
    push_video_chunk(chunks, "a", "fact", "", " \n");
    EXPECT_TRUE(chunks.empty());
    // Makes a text of 3001 characters, longer than both limits. Each "가" takes three bytes in
    // UTF-8, so limits counted in bytes would give other results.
    std::string text = " ";
    for (int i = 0; i < 3000; ++i) text += "가";
    // One more than fits, so the last is dropped. The equal ids show that chunks aren't merged by
    // id.
    for (int i = 0; i < 401; ++i) push_video_chunk(chunks, "a", "fact", text, text);
    EXPECT_EQ(chunks.size(), 400u);
    EXPECT_EQ(count_chars(chunks[0].label), 190u);
    EXPECT_EQ(count_chars(chunks[0].text), 1900u);
}

class ChunkDocuments : public TestVideos {
  protected:
    // Brings a video into the state that `build_video_chunks` asks for: a finished job with a
    // result, then the learned data. Both texts must be JSON objects, since the pointers from
    // `get` are used unchecked. A failed ASSERT leaves only this method, not the test.
    void add_video(const std::string& id, std::string_view job, std::string_view data) {
        add_job(id);
        JsonValue result = json(job);
        auto& members = *result.get<JsonValue::Object>();
        members["id"] = id;
        members["dir"] = (folder / id).native();
        ASSERT_TRUE(store_video_result(database, result));
        ASSERT_TRUE(finish_video_job(database, id, {}, 1));
        ASSERT_TRUE(change_video_enrich_data(database, id, [&](VideoData learned) -> VideoAnswer<void> {
            learned.members = *json(data).get<JsonValue::Object>();
            return {};
        }));
    }
};

// Hidden names come from three sources: the job's channel, the uploader's handle on disk and the
// list in the database. Rival values are settled too: an empty `neutral_title` and a blank final
// summary give way to the dataset's, `ad.value` false beats `ad` true, and "Beta" replaces the
// brand "추정".
TEST_F(ChunkDocuments, NameNoChannelAndKeepEveryOtherWord) {
    // The channel's name also occurs in the program's own words and in ordinary ones.
    add_video(
        "v1",
        R"({"channel": "IT 가 [공식]", "duration": 12.5, "moments": [{"items": []}, {"items": [
                  {"category": "셔츠", "brand": "추정", "name": "옥스퍼드", "color": "흰색"}]}]})",
        R"({"neutral_title": "", "dataset": {"title": "IT 가의 셔츠", "summary": "@stylelab 셔츠 리뷰. 둘째",
                  "category": "기타", "ad": true, "tags": {"brands": ["b", "StyleLab"]},
                  "facts": [{"about": "면", "text": "Max StyleLab 셔츠"}, {"text": "할인"}, {"text": "스타일랩"}]},
                  "final": {"summary": " ", "drop_facts": []}, "ad": {"value": false},
                  "items": {"m1i0": {"brand": "Beta", "look": "-", "era": null, "box": [1], "status": "확인됨"}},
                  "tech": {"products": [{"name": "폰", "kind": "StyleLab 폰"}]},
                  "video_analysis": {"contact_sheets": ["/home/me/a.jpg"], "canvas_spec": {}}})");
    // This is the `dir` that `add_video` stored. It must exist before the file can be written into
    // it.
    ASSERT_TRUE(std::filesystem::create_directories(folder / "v1"));
    ASSERT_TRUE(write_file(folder / "v1/video.info.json", R"({"uploader_id": "@stylelab_TV"})"));
    ASSERT_TRUE(set_video_job_tags(database, "v1", {"a", "a"}));
    ASSERT_TRUE(set_video_job_domain(database, "v1", "fashion"));
    // The last two are traps: they occur within "title", "items" and "m1i0", which must stay
    // whole.
    ASSERT_TRUE(add_hidden_names(database, {"스타일랩", "it", "m1"}, "mcp"));
    const int64_t term = *upsert_dict_entry(
        database,
        json(R"({"kind": "term", "name": "셀비지", "name_en": "selvedge", "meaning": "StyleLab 말로 천"})"),
        1);
    ASSERT_TRUE(upsert_video_term(database, "v1", term, {}));

    const auto video = build_video_chunks(database, "v1");
    ASSERT_TRUE(video) << video.error();
    // `f1` is missing because "할인" is a sales word, while `f2` stays with an empty text, as it
    // consisted only of a name. The x of "Max" belongs to a word and isn't removed as a sign
    // between two names. `m1i0` is the first item of the second moment, both counted from 0.
    EXPECT_EQ(told(video->chunks),
              "summary summary [요약] 기타/@셔츠 리뷰. 둘째/태그: a, a, b, \n"
              "f0 fact [면] 면: Max 셔츠\n"
              "f2 fact [] \n"
              "m1i0 item [Beta 옥스퍼드] 셔츠 Beta 옥스퍼드/흰색\n"
              "p0 item [폰] 폰 · 폰\n"
              "cine_master cine_blueprint [[ · 60fps] ] 템포: (평균 컷 0.00s) | 그리드:/카메라 리그: /\n"
              "d1 term [셀비지] 셀비지 (selvedge): 말로 천\n");
    // Comes from "IT 가의 셔츠": the particle "의" goes together with the name.
    EXPECT_EQ(video->title, "셔츠");
    // The tag "StyleLab" became empty and is left out here, although the summary chunk keeps its
    // comma. The repeated "a" stays.
    EXPECT_THAT(video->tags, ElementsAre("a", "a", "b"));
    EXPECT_FALSE(video->ad);
    EXPECT_EQ(video->domain, "fashion");
    // The length of a marker such as "ch_559aead082".
    EXPECT_EQ(video->channel.size(), 13u);
    EXPECT_EQ(json_text(json_at(video->dataset, {"items"})),
              R"({"m1i0":{"brand":"Beta","status":"확인됨"}})");
    EXPECT_EQ(json_text(json_at(video->dataset, {"video_analysis"})), R"({"canvas_spec":{}})");
    EXPECT_EQ(json_at(video->dataset, {"people"}), JsonValue());
    EXPECT_EQ(list_at(video->dataset, {"chunks"}).size(), 7u);
    // Searches in lower case, so that no spelling with capitals slips through. It looks for "it 가"
    // rather than "it", which is also part of "items".
    for (const char* name : {"stylelab", "스타일랩", "it 가"})
        EXPECT_THAT(lower_case(json_text(video->dataset)), Not(HasSubstr(name)));
}

TEST_F(ChunkDocuments, NeedAVideoOfWhichSomethingWasLearned) {
    const auto error = [&](const char* id) { return build_video_chunks(database, id).error(); };
    EXPECT_EQ(error("v1"), "분석이 끝나지 않은 영상이에요");
    // The video is now finished, but a category alone isn't knowledge, so the second refusal is
    // reached.
    add_video("v1", R"({"moments": [{"items": [{"name": "셔츠"}]}]})",
              R"({"dataset": {"category": "기타"}})");
    // products only count for "fashion", not for "auto"
    EXPECT_EQ(error("v1"), "아직 정리하지 않은 영상이에요. 먼저 정리해 주세요");
}

// A blank candidate gives way to the next: neutral title, dataset title, first sentence of the
// summary, category. The summary ".끝" has an empty first sentence, so the category is used.
TEST(Titles, ComeFromWhatIsKnown) {
    const auto title = [](std::string_view data) { return video_display_title(json(data)); };
    EXPECT_EQ(title(R"({"neutral_title": " 새 ", "dataset": {"title": "옛"}})"), "새");
    EXPECT_EQ(title(R"({"dataset": {"title": " ", "summary": "첫 문장. 둘째 문장"}})"), "첫 문장");
    EXPECT_EQ(title(R"({"dataset": {"summary": ".끝", "category": "기타"}})"), "기타");
    EXPECT_EQ(title("[]"), "");
}

// The text before a find is cut to 12 characters, so "가나다" is missing. `title` repeats
// `dataset.title` and isn't told again. "Smart" doesn't count, since "Art" is only part of that
// word.
TEST(Leaks, AreToldOnceWithTheirPlace) {
    const JsonValue document =
        json(R"({"chunks": [{"text": "가나다라마바사아자차카타파하 youtu.be/x\n그리고"}, 1],
        "dataset": {"title": "이 영상"}, "title": "이 영상", "y": "Smart", "z": "Smart ACME 옷"})");
    EXPECT_THAT(find_dataset_leaks(document, compile_hidden_name_filter({"Art", "Acme"})),
                ElementsAre(DatasetLeak{"유튜브 주소", "chunks[0].text", "라마바사아자차카타파하 ",
                                        "youtu.be/x", "\n그리고"},
                            DatasetLeak{"방송 말", "dataset.title", "", "이 영상", ""},
                            DatasetLeak{"채널 · 유튜버 이름", "z", "Smart ", "ACME", " 옷"}));
    // The numbers make the texts differ, so they aren't merged like the repeated title, and only
    // the limit of 60 shortens the list.
    JsonValue::Array many;
    for (int i = 0; i < 100; ++i) many.push_back(fill("댓글 {}", i));
    EXPECT_EQ(find_dataset_leaks(many, {}).size(), 60u);
}

TEST(Selection, FollowsTheServersRule) {
    VideoJobEntry shoes;
    shoes.id = "v1";
    shoes.domain = "fashion";
    shoes.category = "패션 › 신발";
    shoes.channel = "A";
    VideoJobEntry ad = shoes;
    ad.ad = 1;
    // `exclude` beats `videos`, and `videos` beats both the rule and the omission of ads, which
    // applies unless `exclude_ads` is false. A rule without a usable entry takes nothing, and
    // domains and categories must both fit if given. A category covers those below it, but only by
    // whole names: "패션" takes "패션 › 신발", "패션 › 신" doesn't. Channels are compared by marker, not by
    // name.
    const struct {
        std::string_view server;
        bool takes, takes_ad;
    } cases[] = {
        {R"({"videos": ["v1"], "exclude": ["v1"]})", false, false},
        {R"({"videos": ["v1"], "rule": {"domains": ["food"]}})", true, true},
        {R"({"rule": {"domains": [], "categories": [1]}})", false, false},
        {R"({"rule": {"categories": ["패션"]}})", true, false},
        {R"({"rule": {"categories": ["패션"]}, "exclude_ads": false})", true, true},
        {R"({"rule": {"categories": ["패션 › 신"]}})", false, false},
        {R"({"rule": {"domains": ["fashion"], "categories": ["요리"]}})", false, false},
        {R"({"rule": {"channels": ["ch_559aead082"]}})", true, false},
        {R"({"rule": {"channels": ["A"]}})", false, false},
    };
    for (const auto& [server, takes, takes_ad] : cases) {
        EXPECT_EQ(mcp_server_selects_video(json(server), shoes), takes) << server;
        EXPECT_EQ(mcp_server_selects_video(json(server), ad), takes_ad) << server;
    }
}

}  // namespace
}  // namespace app
