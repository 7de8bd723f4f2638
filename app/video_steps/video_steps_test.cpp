// Tests questions to models about a video, and how their answers are used.
#include <fstream>

#include "agents/test_agents.h"
#include "base/json/member.h"
#include "base/message.h"
#include "video_steps/frames.h"
#include "video_steps/groups.h"
#include "video_steps/learned.h"
#include "video_steps/pictures.h"
#include "video_steps/products/moments.h"
#include "video_store/job_rows.h"
#include "video_tools/split.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

// Text that doesn't parse makes value() throw, which fails the test that passed it.
JsonValue json(std::string_view text) {
    return parse_json(text).value();
}

// Shows that fit_answer repairs an answer piece by piece: a part of the wrong type goes alone and
// its neighbours stay. Only an answer without the expected outer shape fails as a whole.
TEST(Answers, LoseWhatTheirSchemaDoesNotKnow) {
    const JsonValue schema = json(frames_step.schema());
    const auto fit = [&](std::string_view answer) {
        const auto fitting = fit_answer(json(answer), schema);
        return fitting ? json_text(*fitting) : "cut off";
    };
    // The index 2.0 is dropped, but its frame keeps "visual". The 7 isn't an object and vanishes
    // from the list, the array ["b"] isn't a text and leaves only index 3, and "more" stays.
    EXPECT_EQ(
        fit(R"({"frames": [{"index": 2.0, "visual": "a"}, 7, {"index": 3, "visual": ["b"]}], "more": 1})"),
        R"({"frames":[{"visual":"a"},{"index":3}],"more":1})");
    // The first is the inner part of an answer that was cut off, the second isn't an answer at all.
    EXPECT_EQ(fit(R"({"index": 3, "visual": "b"})"), "cut off");
    EXPECT_EQ(fit("null"), "cut off");
}

// Runs five tasks in groups of two, which makes the groups 0 and 1, 2 and 3, and 4 alone. Counters
// shared by the tasks show how many began and how many ran at the same time.
TEST(Groups, StartOneAfterTheOtherAndStopAtAFailure) {
    // Atomic because the tasks of one group run at the same time and change them together.
    std::atomic<int> running = 0, most = 0, begun = 0;
    std::vector<std::function<VideoAnswer<int>()>> tasks;
    for (int i = 0; i < 5; ++i) {
        tasks.push_back([&, i]() -> VideoAnswer<int> {
            ++begun;
            most = std::max(most.load(), ++running);
            // Keeps a task busy long enough to overlap with its partner. Without the pause the
            // first could end before the second starts, and `most` might stay at 1.
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            --running;
            return i;
        });
    }
    std::vector<size_t> told;
    const auto tell = [&](size_t first) { told.push_back(first); };
    // The results come in the order of the tasks, whichever of a group ends first.
    EXPECT_THAT(*ask_in_groups<int>(2, tasks, tell), ElementsAre(0, 1, 2, 3, 4));
    // The callback gets the index of the first task of each group.
    EXPECT_THAT(told, ElementsAre(0, 2, 4));
    EXPECT_EQ(most, 2);
    begun = 0;
    // This task throws instead of returning an error; ask_in_groups must turn the exception into
    // an error with the same text.
    tasks[1] = []() -> VideoAnswer<int> { throw std::runtime_error("thrown"); };
    EXPECT_EQ(ask_in_groups<int>(2, tasks).error(), "thrown");
    // Only task 0 was counted: its partner throws without counting, and tasks 2 to 4 never start
    // because the first group failed.
    EXPECT_EQ(begun, 1);
}

// Checks which seconds with_moment_frames picks for a moment. The helper joins them into one text,
// with a space after each, so that a single comparison covers both their number and their order.
TEST(Moments, ShowStillsOfTheFilmAlone) {
    const auto seconds = [](double start, double end, uint64_t last) {
        const JsonValue moment =
            with_moment_frames(JsonValue::Object{{"start", start}, {"end", end}}, "/f", last);
        std::string text;
        for (const JsonValue& frame : list_at(moment, {"frames"}))
            text += fill("{} ", whole_at(frame, {"second"}));
        return text;
    };
    // A moment of 1.5 seconds gets a single still.
    EXPECT_EQ(seconds(10, 11.5, 60), "11 ");
    EXPECT_EQ(seconds(10, 20, 60), "12 15 18 ");
    // The end is cut to 60, the last second of the film. What remains is 50 to 60, with stills 2,
    // 5 and 8 seconds after the start, just as for 10 to 20 above.
    EXPECT_EQ(seconds(50, 900, 60), "52 55 58 ");
    // An end before the start leaves one still, at the start.
    EXPECT_EQ(seconds(20, 10, 60), "20 ");
    // Times before the film are raised to 0, which is also the last second here.
    EXPECT_EQ(seconds(-5, -1, 0), "0 ");
}

// Gives each test a fresh folder with a fake agent, a client for the job "v1" and twenty frame
// files, for seconds 0 to 19. `home` must be declared before `client`, because members are built
// in that order and the client needs the folder.
struct Steps : testing::Test {
    AgentHome home{R"([{"program": "claude"}])"};
    AiClient client = new_ai_client({}, home.folder, "v1").value();

    Steps() {
        fs::create_directories(home.folder / "frames");
        // Opening the stream is enough to create the file, which stays empty.
        for (int second = 0; second < 20; ++second)
            std::ofstream(frame_file_path(home.folder / "frames", uint64_t(second)));
    }
    // Returns the last question, including the names of its pictures.
    std::string question() {
        // Fetching the runs also uses them up, so a second call without a new question in between
        // returns an empty text. Tests that look at a question more than once therefore keep it in
        // a variable.
        const auto runs = home.runs();
        return runs.empty() ? "" : std::string(text_at(runs.back(), {"input"}));
    }
    LearnedVideo video(std::string domain) {
        LearnedVideo video;
        // The braces must reach the question unchanged, which shows that inserted text isn't taken
        // for a pattern itself.
        video.job = JsonValue::Object{{"title", "제목 {}"},
                                      {"frame_count", 20},
                                      {"frames_dir", (home.folder / "frames").native()},
                                      {"dir", home.folder.native()}};
        video.lines = {{"안녕", 12, 65.25}};
        video.domain = std::move(domain);
        return video;
    }
};

// Sends 401 lines, one more than fits into a question, so the model is asked twice. The fake agent
// gives the same reply both times.
TEST_F(Steps, CorrectionsAreAskedForInSlicesAndNameKnownLines) {
    std::vector<TranscriptLine> lines(401, {" 그대로 ", 0, 1});
    home.play(R"([{"program": "claude", "steps": [{"reply": {"corrections": [
        {"idx": 400, "fixed": " 고침 ", "reason": "왜", "sure": true}, {"idx": 1, "fixed": "그대로"},
        {"idx": 401, "fixed": "없는 줄"}, {"idx": -1, "fixed": "x"}, {"idx": 2, "fixed": " "}]}}]}])");
    const auto corrections = correct_transcript_with_ai(client, "auto", {"제목", "설명", lines});
    const JsonValue one =
        json(R"({"fixed": "고침", "idx": 400, "original": " 그대로 ", "reason": "왜", "sure": true})");
    EXPECT_THAT(*corrections, ElementsAre(one, one));  // one from each of the two parts
    const std::string asked = question();
    EXPECT_THAT(asked, HasSubstr(" 유튜브 영상의 음성을 기계로"));
    EXPECT_THAT(asked, testing::EndsWith("브랜드·용어 사전: (아직 없음)\n\n자막:\n[400]  그대로 \n"));
    EXPECT_EQ(apply_transcript_corrections(lines, *corrections)[400].text, "고침");
    // A list of one line has no index 400, so it comes back unchanged.
    EXPECT_EQ(apply_transcript_corrections({{"a"}}, *corrections)[0].text, "a");
}

// Lets the records of four domains ask about the same small video and compares parts of their
// questions, such as how times are written and whether pictures are named.
TEST_F(Steps, EachKindOfVideoGetsItsQuestion) {
    const auto learn = [&](std::string_view key, const LearnedVideo& video) {
        const auto record = std::ranges::find(learned_records, key, &LearnedRecord::key);
        // Catches a key that is paired with a video of another domain. The key itself must be in
        // learned_records, since the result of the search is used at once.
        EXPECT_EQ(record->domain, video.domain);
        return record->learn(client, record->question, video);
    };
    ASSERT_TRUE(learn("recipe", video("food")));
    std::string asked = question();
    EXPECT_THAT(asked, testing::EndsWith("영상 제목: 제목 {}\n\n자막:\n[12-65.25] 안녕\n"));
    EXPECT_THAT(asked, HasSubstr("- 18초 화면: "));

    LearnedVideo cine = video("cine");
    cine.frame_scan =
        json(R"({"frames": [{"index": 3, "time_sec": 2, "scene_type": "인트로", "visual": "v"}]})");
    const auto blueprint = learn("video_analysis", cine);
    EXPECT_EQ(text_at(*blueprint, {"blueprint_version"}), "1.0");
    EXPECT_TRUE(list_at(*blueprint, {"contact_sheets"}).empty());
    asked = question();
    // The length comes from the twenty frames, not from the spoken line that ends at 65.25: 20
    // seconds times 60 give 1200.
    EXPECT_THAT(asked, HasSubstr("(0.0s ~ 20.0s, 0f ~ 1200f"));
    // The scan entry has no text on screen and no motion, so those places stay empty instead of
    // failing.
    EXPECT_THAT(asked, HasSubstr("- [#03 | 2.00s] 역할:인트로 | 텍스트:\"\" | 화면:v | 모션변화:\n"));
    // With one decimal 65.25 becomes 65.2, since an exact tie goes to the even digit. The recipe
    // question above writes the same time in full.
    EXPECT_THAT(asked, testing::EndsWith("[12.0s~65.2s] 안녕\n"));

    ASSERT_TRUE(learn("motion", video("motion")));
    EXPECT_THAT(question(), HasSubstr("total_frames는 약 1200 전후"));
    ASSERT_TRUE(learn("tech", video("tech")));
    // This question names no picture files, although the job has frames.
    EXPECT_THAT(question(), testing::Not(HasSubstr("이미지 파일")));
}

// Returns an answer that suits the schema. Each text in it is its own path, such as "<recipe.steps.tip>",
// which is added to `paths`. Choices, IDs and versions aren't words by which people search.
JsonValue answer_of_paths(const JsonValue& schema, const std::string& path, std::vector<std::string>& paths) {
    const std::string_view type = text_at(schema, {"type"});
    // One element is enough, and it keeps the path of its list. So "recipe.steps.tip" needs no
    // index for the step.
    if (type == "array") return JsonValue::Array{answer_of_paths(json_at(schema, {"items"}), path, paths)};
    if (type == "object") {
        JsonValue::Object answer;
        for (const auto& [key, member] : *json_at(schema, {"properties"}).get<JsonValue::Object>())
            answer[key] = answer_of_paths(member, path + "." + key, paths);
        return answer;
    }
    // Numbers and flags all become 1 and aren't added to `paths`, as only texts are looked for in
    // the chunks.
    if (type != "string") return 1;
    const bool is_name = path.ends_with(".slug") || path.ends_with(".id") || path.ends_with("_id");
    if (!schema.find("enum") && !is_name && !path.ends_with("_version")) paths.push_back(path);
    // The brackets mark where a path ends. Without them "recipe.steps" would also be found inside
    // "recipe.steps.tip".
    return "<" + path + ">";
}

// Fills each record's schema with texts that are their own paths, builds the chunks from them and
// looks for every path in the result. Thus a new text in a schema fails here until it is either
// added to a chunk or listed as only shown.
TEST(Records, AreFoundByTheirWords) {
    // A text is found by the meaning of the whole, so it leaves out details that few people would search for.
    // These are only shown, with everything below them.
    constexpr std::string_view only_shown[] = {
        "recipe.servings",
        "recipe.ingredients.group",
        "recipe.ingredients.note",
        "recipe.substitutions",
        "tech.summary",
        "tech.products.sources",
        "skill.summary",
        "motion.palette",
        "motion.scenes.badge_text",
        "motion.scenes.headline",
        "motion.scenes.subtext",
        "motion.scenes.metric_value",
        "video_analysis.canvas_spec.resolution_target",
        "video_analysis.design_system",
        "video_analysis.motion_physics.name",
        "video_analysis.motion_physics.motion_blur",
        "video_analysis.camera_rig.parallax_layer_multipliers",
        "video_analysis.shots_timeline.on_screen_copy_structure",
        "video_analysis.shots_timeline.layers.bounds_and_anchor",
        "video_analysis.shots_timeline.audio_sync_cue",
        "video_analysis.ai_reproduction_guide.recommended_stack",
        "video_analysis.ai_reproduction_guide.timing_and_interpolation_rules",
    };
    for (const LearnedRecord& record : learned_records) {
        std::vector<std::string> paths;
        const JsonValue answer =
            answer_of_paths(json(record.question.schema()), std::string(record.key), paths);
        VideoChunks chunks;
        record.add_chunks(chunks, answer);
        std::string texts;
        // Labels count as well, so a text that appears only in a chunk's label is found too.
        for (const VideoChunk& chunk : chunks) texts += chunk.label + chunk.text;
        for (const std::string& path : paths) {
            // Comparing beginnings covers the parts below an entry, but also a neighbour whose
            // name merely starts the same way.
            const bool is_known = std::ranges::any_of(
                only_shown, [&](std::string_view known) { return path.starts_with(known); });
            // Exactly one of the two must hold. It fails if an unlisted text is in no chunk, and
            // also if a listed one does turn up in a chunk.
            EXPECT_NE(texts.contains("<" + path + ">"), is_known)
                << path << " belongs either to a text in add_…_chunks or to this list";
        }
    }
}

// Checks what build_video_dataset asks and how it completes the reply, first with a tag and a
// record, then with neither.
TEST_F(Steps, FactsAreSortedByTheDomain) {
    LearnedVideo other = video("other");
    other.tags = {"여행"};
    other.record = json(R"({"a": 1})");
    const auto facts = build_video_dataset(client, other);
    EXPECT_EQ(json_text(json_at(*facts, {"tags"})),
              R"({"keywords":[],"places":[],"products":[],"topics":[]})");
    // The user's tag ends up as the category, while the four lists of tags above are present but
    // empty.
    EXPECT_EQ(text_at(*facts, {"category"}), "여행");
    const std::string asked = question();
    EXPECT_THAT(asked, HasSubstr("사용자가 붙인 태그(여행)"));
    EXPECT_THAT(asked, HasSubstr("참고 정보:\n{\"a\":1}\n"));
    EXPECT_THAT(asked, HasSubstr("(첨부된 스크린샷 이미지를 직접 참고)"));
    ASSERT_TRUE(build_video_dataset(client, video("other")));
    // Without a record the question shows an empty object.
    EXPECT_THAT(question(), HasSubstr("참고 정보:\n{}\n"));
}

// Shows how analyze_frames_in_batches assigns answers to frames: by the number in the reply, not
// by its place in the list.
TEST_F(Steps, PicturesAreReadByTheirNumbers) {
    home.play(R"([{"program": "claude", "steps": [{"reply": {"frames": [
        {"index": 3, "visual": "처음"}, {"index": 3, "visual": "나중", "scene_type": ""}, {"index": 99, "visual": "남의 것"}]}}]}])");
    ScanFrameSet set{"1fps", "/f", 1, {}};
    // Numbers start at 1 and seconds at 0, so the frame with index 3 is at position 2 and shows
    // second 2.
    for (uint32_t i = 1; i <= 9; ++i) set.frames.push_back({i - 1.0, i, "/f/x.jpg"});
    std::vector<std::string> told;
    const auto scan = analyze_frames_in_batches(client, "제목", "cine", set,
                                                [&](auto, auto label, auto) { told.push_back(label); });
    const JsonValue::Array& frames = list_at(*scan, {"frames"});
    // There is an entry for each of the nine frames, though the reply names only number 3 among
    // them. The foreign number 99 adds none.
    ASSERT_EQ(frames.size(), 9u);
    // Of two entries with the same number the later one wins.
    EXPECT_EQ(text_at(frames[2], {"visual"}), "나중");
    // An empty kind of scene is replaced by a default.
    EXPECT_EQ(text_at(frames[2], {"scene_type"}), "프레임");
    EXPECT_EQ(text_at(frames[8], {"visual"}), "");
    EXPECT_THAT(told, ElementsAre("1프레임씩 썸네일 · 화면 자막 분석 중 (0/9 프레임)",
                                  "프레임 9장 전수 이미지 분석 완료"));
    // Nine frames are too many for one question, so two were asked.
    EXPECT_EQ(std::ranges::count_if(home.runs(),
                                    [](const JsonValue& run) {
                                        return text_at(run, {"input"}).contains("연속 프레임 이미지");
                                    }),
              2);

    // Resizing adds blank frames up to 61, which is enough here because only the number of those
    // kept is compared.
    set.frames.resize(61);
    EXPECT_EQ(thin_frames(set.frames).size(), 48u);
}

TEST_F(Steps, OnlyAnOpenDomainIsChosen) {
    Database database = *open_main_db();
    // The row names no domain, yet the first call below asks the model, so a new job starts out as
    // "auto".
    ASSERT_TRUE(insert_video_job_row(database, {.id = "v1", .source = "a", .dir = "/a"}));
    // Names are compared exactly: with a capital letter this isn't a known domain and becomes
    // "other".
    home.play(R"([{"program": "claude", "steps": [{"reply": {"domain": "Fashion"}}]}])");
    EXPECT_EQ(*classify_video_content(client, "v1", {"제목", "", {}}), "other");
    EXPECT_EQ(*load_video_job_domain(database, "v1"), "other");
    EXPECT_THAT(question(), testing::EndsWith("(음성 대사 없음 — 화면 이미지 중심으로 판별할 것)"));
    EXPECT_EQ(*classify_video_content(client, "v1", {"제목", "", {}}), "other");
    // The second call found "other" in the job's row and asked nothing. This relies on question()
    // above having already fetched the first run.
    EXPECT_TRUE(home.runs().empty());
}

}  // namespace
}  // namespace app
