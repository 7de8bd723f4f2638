// Tests that steps which failed in a video's first run are repeated when it is processed again.
#include "agents/test_agents.h"
#include "base/json/member.h"
#include "command/ask.h"
#include "editor_speech/model.h"
#include "media/library.h"
#include "media/probe.h"
#include "media/server.h"
#include "system/run_tool.h"
#include "video_jobs/commands.h"
#include "video_jobs/context.h"
#include "video_jobs/library/cleanup.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

// The home is declared first, so it is set up before the database and the app and outlives both.
struct Again : testing::Test {
    AgentHome home{R"([{"program": "claude"}])"};
    Database database = *open_main_db();
    App app;

    // The recogniser is installed without its model, so speech isn't recognised until a test calls
    // place_model.
    Again() { home.install("whisper-cli"); }
    // Drops waiting work before the members are destroyed. The app's queue then has only running
    // work to wait for.
    ~Again() override { video_queue(app).close(); }

    void place_model() {
        fs::create_directories(whisper_model_path()->parent_path());
        ASSERT_TRUE(write_file(*whisper_model_path(), "lmgg"));
    }
    // Makes four seconds of a test picture with a tone, so the film has a sound track and enough
    // length for several frames at one per second.
    std::string make_film() {
        const std::string film = (home.folder / "film.mp4").native();
        ChildCommand command = new_tool_command("ffmpeg");
        command.add({"-v", "error", "-f", "lavfi", "-i", "testsrc=s=160x90:r=10:d=4", "-f", "lavfi", "-i",
                     "sine=d=4", film});
        EXPECT_TRUE(run_tool_capture(std::move(command), "film"));
        return film;
    }
    std::string ask(std::string name, const JsonValue::Object& args) {
        return ask_command(app, video_job_commands, std::move(name), json_text(args));
    }
    std::string add(const std::string& film, const char* domain) {
        const std::string ids =
            ask("video_analyze_many", {{"sources", JsonValue::Array{film}}, {"domain", domain}});
        const std::string id = *parse_json(ids)->get<JsonValue::Array>()->at(0).get<std::string>();
        // The worker holds the job's place while it works, so take blocks until it is released.
        // The place taken here is a temporary and is given back at once.
        EXPECT_TRUE(video_queue(app).take(id));  // waits until it is done
        return id;
    }
    void learn_again(const std::string& id) {
        // The command only queues the work and answers null, so the end has to be awaited as in
        // add.
        EXPECT_EQ(ask("video_enrich", {{"ids", JsonValue::Array{id}}}), "null");
        EXPECT_TRUE(video_queue(app).take(id));
    }
    JsonValue record(const std::string& id) {
        const auto job = load_video_job(database, id).value();
        EXPECT_TRUE(job);
        return job.value_or(JsonValue());
    }
};

// The first run has no model, so it leaves a note and the kind is decided without any words. The
// second run hears two lines, and from these the kind changes to fashion, which in turn brings
// moments and their items.
TEST_F(Again, AFilmThatNobodyHeardGetsItsWordsAndItsKind) {
    home.play(R"([{"program": "claude", "asked": "음성 대사 없음", "steps": [{"reply": {"domain": "other"}}]},
                  {"program": "claude"}])");
    // The second call names a kind itself, yet it must lead to the same id and not to a second
    // video.
    const std::string film = make_film(), id = add(film, "auto"), chosen = add(film, "other");
    EXPECT_EQ(id, chosen);  // the same file is the same video
    EXPECT_EQ(text_at(record(id), {"domain"}), "other");
    EXPECT_THAT(json_text(json_at(record(id), {"notes"})), HasSubstr("음성 인식 모델이 없어서"));

    place_model();
    // Each heard line has its start, end and text, and the two together fill the four seconds.
    // Both texts, joined by a line break, are expected in the question about the kind.
    home.play(
        R"([{"program": "whisper-cli", "heard": [[0, 2, "이 코트는 모직입니다"], [2, 4, "겨울에 입어요"]]},
        {"program": "claude", "asked": "이 코트는 모직입니다\n겨울에 입어요", "steps": [{"reply": {"domain": "fashion"}}]},
        {"program": "claude", "asked": "초 장면이다. 위 프레임", "steps": [{"reply": {"items": [
            {"category": "아우터", "name": "코트", "frame_second": 1}]}}]},
        {"program": "claude", "asked": "패션 유튜브 영상의 음성 자막", "steps": [{"reply": {"moments": [
            {"start": 0, "end": 2, "summary": "코트", "mentioned": ["코트"]}]}}]},
        {"program": "claude"}])");
    learn_again(id);
    const JsonValue heard = record(id);
    EXPECT_EQ(text_at(heard, {"domain"}), "fashion");
    // The notes are made anew in each run, so the one about the missing model is gone.
    EXPECT_EQ(json_text(json_at(heard, {"notes"})), "[]");
    ASSERT_EQ(list_at(heard, {"moments"}).size(), 1);
    EXPECT_EQ(text_at(list_at(list_at(heard, {"moments"})[0], {"items"}).at(0), {"name"}), "코트");

    // If a user has chosen the kind, it isn't changed.
    EXPECT_EQ(ask("video_set_domain", {{"id", id}, {"domain", "tech"}}), "null");
    learn_again(id);
    // The kind stays as chosen although the same film was just recognised as fashion.
    EXPECT_EQ(text_at(record(id), {"domain"}), "tech");
}

// A correction by the user replaces the question to the AI. The video must still end as done, with
// the user's name for the motion unchanged.
TEST_F(Again, NobodyAsksAboutWhatTheUserHasCorrected) {
    const std::string id = add(make_film(), "motion");
    // Counts the runs whose question mentions the film strip. The later count is expected to be 0
    // after a first one above 0, so it covers only what ran in between.
    const auto questions = [&] {
        return std::ranges::count_if(
            home.runs(), [](const JsonValue& run) { return json_text(run).contains("필름 스트립"); });
    };
    EXPECT_GT(questions(), 0);
    EXPECT_EQ(ask("video_save_motion", {{"id", id}, {"motion", JsonValue::Object{{"name", "내 것"}}}}),
              "null");
    learn_again(id);
    EXPECT_EQ(questions(), 0);
    const JsonValue learned = load_video_enrich(database, id).value();
    EXPECT_EQ(text_at(learned, {"data", "motion", "name"}), "내 것");
    EXPECT_EQ(text_at(learned, {"state"}), "done");
}

// Goes through three kinds with one film. The analysis made for cine gives way to a recipe for
// food, and the recipe goes when the kind becomes other. The motion stays through that last
// change, because the user saved it.
TEST_F(Again, ARecordOfTheWrongKindGoesUnlessTheUserHasCorrectedIt) {
    const std::string id = add(make_film(), "cine");
    const auto learned = [&] { return load_video_enrich(database, id).value(); };
    const auto read_as = [&](const char* domain) {
        EXPECT_EQ(ask("video_set_domain", {{"id", id}, {"domain", domain}}), "null");
        learn_again(id);
    };
    // The lookup gives a pointer that is null if the member is absent or isn't an object, so this
    // checks that the record exists.
    EXPECT_TRUE(json_at<JsonValue::Object>(learned(), {"data", "video_analysis"}));
    read_as("food");
    EXPECT_FALSE(json_at<JsonValue::Object>(learned(), {"data", "video_analysis"}));
    EXPECT_TRUE(json_at<JsonValue::Object>(learned(), {"data", "recipe"}));

    EXPECT_EQ(ask("video_save_motion", {{"id", id}, {"motion", JsonValue::Object{{"name", "내 것"}}}}),
              "null");
    read_as("other");
    EXPECT_FALSE(json_at<JsonValue::Object>(learned(), {"data", "recipe"}));
    EXPECT_EQ(text_at(learned(), {"data", "motion", "name"}), "내 것");
}

// The job's folder holds only a link to the user's film. The test removes the link, moves the film
// away and cleans up, and afterwards the film must have the same bytes.
TEST_F(Again, AUsersFilmIsHeardAndNeverTouched) {
    const fs::path film = make_film();
    const std::string id = add(film, "other"), bytes = *read_file(film);
    const fs::path folder = *video_job_dir(id);
    // The sound shows that the whole film was found through the link, and not the copy that has
    // only the picture.
    EXPECT_TRUE(probe_media_file(*video_job_media_file(folder))->has_audio);
    EXPECT_THAT(*list_editor_media(app, id),
                testing::ElementsAre(testing::Field(&EditorMediaEntry::has_audio, true)));

    // If it was removed to free space, adding it once more brings it back.
    fs::remove(folder / "video.mp4");
    EXPECT_EQ(add(film, "other"), id);
    EXPECT_EQ(*video_job_media_file(folder), folder / "video.mp4");

    // If it is elsewhere, its picture is still there, and films that use it tell that it's missing.
    fs::rename(film, home.folder / "moved.mp4");
    // The link still exists but leads nowhere now, so the file with only the picture is used
    // instead.
    EXPECT_EQ(*video_job_media_file(folder), folder / "video_only.mp4");
    EXPECT_TRUE(list_editor_media(app, id)->at(0).missing);
    // The link holds the film's full path, so it works again as soon as the film is back.
    fs::rename(home.folder / "moved.mp4", film);

    learn_again(id);
    ASSERT_TRUE(set_video_enrich_state(database, id, {.state = "done"}, 1));
    // Cleanup must have deleted something, or the two checks after it would prove nothing.
    EXPECT_GT(run_cleanup(app).value().files, 0);
    EXPECT_EQ(*read_file(film), bytes);
    EXPECT_EQ(*video_job_media_file(folder), folder / "video.mp4");
}

// Nothing was stored under this id, yet the commands answer as usual and not with an error. The
// tags #a and a are the same one, so a single a comes back.
TEST_F(Again, AVideoThatIsGoneHasNothingToChange) {
    EXPECT_EQ(ask("video_set_tags", {{"id", "v1"}, {"tags", JsonValue::Array{"#a", "a"}}}), R"(["a"])");
    EXPECT_EQ(ask("video_set_domain", {{"id", "v1"}, {"domain", "food"}}), "null");
    EXPECT_EQ(ask("video_enrich", {{"ids", JsonValue::Array{"v1"}}}), "null");
}

TEST_F(Again, AWarningGoesOnceItsStepWasDone) {
    place_model();
    // Both runs hear the same three lines, so only the outcome of the correction differs between
    // them.
    const std::string hears =
        R"({"program": "whisper-cli", "heard": [[0, 1, "하나"], [1, 2, "둘"], [2, 4, "셋"]]})";
    // The question about misheard words fails with status 1. The run goes on without corrections
    // and leaves a note that gives the reason.
    home.play("[" + hears +
              R"(, {"program": "claude", "asked": "잘못 들은 말과 오타", "steps": [{"errors": "limit"}],
                                  "status": 1}, {"program": "claude"}])");
    const std::string id = add(make_film(), "food");
    EXPECT_THAT(json_text(json_at(record(id), {"notes"})), HasSubstr("자막 교정을 하지 못했어요: "));
    home.play("[" + hears + R"(, {"program": "claude"}])");
    learn_again(id);
    EXPECT_EQ(json_text(json_at(record(id), {"notes"})), "[]");
    // The result is kept in the database and in this file, so the note must be gone from both.
    const auto result = read_file((*video_job_dir(id) / "result.json").native());
    EXPECT_THAT(result.value_or(""), Not(HasSubstr("자막 교정")));
}

}  // namespace
}  // namespace app
