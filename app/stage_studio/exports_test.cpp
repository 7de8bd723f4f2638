#include <fstream>
#include <thread>

#include "files/wav.h"
#include "stage-media/still/encode.h"
#include "stage_bridge/test_stage.h"
#include "stage_bridge/thread.h"
#include "stage_studio/commands.h"
#include "stage_studio/export_folder.h"
#include "stage_studio/render_queue.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace std::chrono_literals;
using stage::JsonValue;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

class Exports : public testing::Test {
  protected:
    void SetUp() override {
        set_app_data_dir(stage.folder / "data");
        stage.commands = stage_output_commands;
        stage.add_scene(1);
        stage.edit(R"({"op":"set_project","width":320,"height":180})");
        stage.add_solid("box", "#ff0000", 100, 100);
    }
    void TearDown() override { set_app_data_dir({}); }

    JsonValue tool(std::string_view name, const std::string& args) {
        for (const ToolRow& row : stage_render_tools) {
            if (row.name != name) continue;
            ToolCall call{stage.app, *stage.session, Road::Agent, row,
                          *stage::parse_json(args)->get<JsonValue::Object>()};
            auto answer = row.run(call);
            return answer ? *answer : JsonValue(answer.error().json);
        }
        return {};
    }
    JsonValue render(const std::string& members) {
        return tool("stage_render",
                    stage::fill(R"({"base_revision":{},{}})", stage.session->snapshot()->revision, members));
    }
    // Waits for the end of an export and returns its status.
    JsonValue ended(const JsonValue& job) {
        const std::string args = stage::fill(R"({"job_id":{}})", *job.find("job_id")->get<uint64_t>());
        for (int i = 0; i < 600; ++i) {
            const JsonValue status = tool("stage_render_status", args);
            const std::string& state = *status.find("status")->get<std::string>();
            if (state == "completed" || state == "failed" || state == "cancelled") return status;
            std::this_thread::sleep_for(50ms);
        }
        return {};
    }
    static std::string text(const JsonValue& value) { return json_text(value); }

    TestStage stage;
};

TEST_F(Exports, WriteFilmsBesideTheViewer) {
    const JsonValue first = render(R"("name":"a.mp4")"),
                    second = render(R"("name":"b.gif","format":"gif","end":0.2,"width":64,"height":64)");
    EXPECT_THAT(text(first), HasSubstr(R"("status":"queued")"));
    // Its shape isn't the film's.
    EXPECT_THAT(text(first), Not(HasSubstr("늘어납니다")));
    EXPECT_THAT(text(second), HasSubstr("늘어납니다"));
    EXPECT_THAT(text(render(R"("name":"a.mp4")")), HasSubstr("같은 이름의 출력이 진행 중입니다."));
    // Later edits don't change the export, and the viewer continues.
    stage.edit(R"({"op":"remove_layer","layer":"box"})");
    EXPECT_TRUE(stage_request_frame(stage.app, FrameAt{3}, true, 1));

    const JsonValue done = ended(first);
    EXPECT_THAT(text(done), HasSubstr(R"("path":"exports/a.mp4","progress":1.0)"));
    EXPECT_THAT(text(ended(second)), HasSubstr(R"("status":"completed","written":6)"));
    EXPECT_GT(fs::file_size(stage.folder / "exports/a.mp4"), 500);
    EXPECT_EQ(std::distance(fs::directory_iterator(stage.folder / "exports"), {}), 2);  // no temporary files
    EXPECT_THAT(text(render(R"("name":"a.mp4")")), HasSubstr("이미 있는 출력 이름입니다."));
}

// A sound that breaks off plays up to there. One that can't be used is named before any frame is drawn.
TEST_F(Exports, TellWhichSoundIsGone) {
    const fs::path file = stage.folder / "assets/voice.wav";
    fs::create_directories(file.parent_path());
    std::ofstream(file) << wav_head(48000, 1, 96000) << std::string(50001, 'x');
    stage.edit(R"({"op":"add_media","id":"voice","kind":"audio","path":"assets/voice.wav"})");
    stage.edit(R"({"op":"set_project","soundtrack":"assets/voice.wav"})");
    EXPECT_THAT(text(ended(render(R"("name":"a.mp4")"))), HasSubstr("completed"));

    std::ofstream(file) << wav_head(1, 1, 96000) << std::string(50001, 'x');
    const std::string broken = text(ended(render(R"("name":"b.mp4")")));
    EXPECT_THAT(broken, AllOf(HasSubstr("assets/voice.wav"), HasSubstr(R"("written":0)")));
    fs::remove(file);
    EXPECT_THAT(text(render(R"("name":"c.mp4")")), HasSubstr("assets/voice.wav"));
}

TEST_F(Exports, TellWhichPictureIsDamaged) {
    const fs::path file = stage.folder / "assets/photo.png";
    fs::create_directories(file.parent_path());
    const std::string png = *stage::encode_png({20, 20}, std::vector<uint8_t>(1600, 200));
    std::ofstream(file) << png.substr(0, png.size() - 30);
    stage.edit(R"({"op":"add_media","id":"photo","kind":"image","path":"assets/photo.png"})");
    const std::string broken = text(ended(render(R"("name":"a.mp4")")));
    EXPECT_THAT(broken, AllOf(HasSubstr("assets/photo.png"), HasSubstr(R"("written":0)")));
}

TEST_F(Exports, CanBeCancelledAtAnyTime) {
    stage.edit(R"({"op":"resize_scene","scene":"one","duration":600,"placement":"push"})");
    const JsonValue running = render(R"("name":"long.mp4")"), waiting = render(R"("name":"next.mp4")"),
                    last = render(R"("name":"last.mp4","end":0.1)");
    const auto cancel = [&](const JsonValue& job) {
        return text(tool("stage_render_cancel",
                         stage::fill(R"({"job_id":{}})", *job.find("job_id")->get<uint64_t>())));
    };
    EXPECT_THAT(cancel(waiting), HasSubstr(R"("status":"cancelled")"));
    while (*tool("stage_render_status", R"({"job_id":1})").find("written")->get<uint64_t>() < 5) {
        std::this_thread::sleep_for(10ms);
    }
    cancel(running);
    EXPECT_THAT(text(ended(running)), HasSubstr(R"("error":null)"));
    EXPECT_THAT(text(ended(last)), HasSubstr("completed"));  // it starts right away
    EXPECT_EQ(std::distance(fs::directory_iterator(stage.folder / "exports"), {}), 1);
    EXPECT_THAT(text(tool("stage_render_cancel", "{}")), HasSubstr("취소할 job_id가 필요합니다."));
    EXPECT_THAT(text(tool("stage_render_status", R"({"job_id":1.0})")),
                HasSubstr("job_id는 양의 정수입니다."));
}

TEST_F(Exports, EndAsCancelledWhenTheViewerGetsAnotherDevice) {
    stage.edit(R"({"op":"resize_scene","scene":"one","duration":600,"placement":"push"})");
    const JsonValue running = render(R"("name":"long.mp4")");
    while (*tool("stage_render_status", R"({"job_id":1})").find("written")->get<uint64_t>() < 5) {
        std::this_thread::sleep_for(10ms);
    }
    stage.bridge->send([](DrawingThreadState& state) {
        *state.device_lost = true;
        EXPECT_TRUE(frame_renderer(state));
    });
    EXPECT_THAT(text(ended(running)),
                AllOf(HasSubstr(R"("status":"cancelled")"), HasSubstr(R"("error":null)")));
}

TEST_F(Exports, ArePreparedBesideARunningOne) {
    stage.edit(R"({"op":"resize_scene","scene":"one","duration":600,"placement":"push"})");
    render(R"("name":"long.mp4")");
    auto job = std::make_shared<StageOutputJob>();
    job->snapshot = stage.session->snapshot();
    job->settings.name = "next.mp4";
    job->folder = stage.folder / "exports";
    job->prepare = [](StageOutputJob& prepared) -> stage::Result<void, std::string> {
        std::lock_guard guard(prepared.status->lock);
        prepared.status->preparing = prepared.status->state == OutputState::Queued;
        return stage::fail(std::string(prepared.status->preparing ? "no page" : "not queued"));
    };
    const std::string failed = text(ended(*render_queue(stage.app)->add(stage.app, std::move(job))));
    EXPECT_THAT(failed, HasSubstr(R"("error":"no page")"));
    EXPECT_THAT(failed, Not(HasSubstr(R"("preparing":true)")));
    EXPECT_TRUE(render_queue(stage.app)->find(1)->status->is_active());
    render_queue(stage.app)->cancel_all();
}

TEST_F(Exports, FourAtOnce) {
    stage.bridge->send([](auto&) { std::this_thread::sleep_for(1s); });
    for (int i = 0; i < 4; ++i) render(stage::fill(R"("name":"{}.mp4","end":0.1)", i));
    EXPECT_THAT(text(render(R"("name":"fifth.mp4")")), HasSubstr("queue_full"));
    render_queue(stage.app)->cancel_all();
    EXPECT_THAT(text(render(R"("name":"fifth.mp4","end":0.1)")), HasSubstr("queued"));
}

TEST_F(Exports, GoWhereTheDialogSaid) {
    const auto info = [&](const std::string& name) {
        return stage.call("stage_output", stage::fill(R"({"action":"info","name":"{}"})", name));
    };
    EXPECT_THAT(info("clip.mp4"), HasSubstr(R"("custom":false)"));
    for (const char* name : {"clip.mp4", "clip (2).mp4"})
        std::ofstream(stage.folder / "exports" / name) << "film";
    EXPECT_THAT(info("clip.mp4"), HasSubstr(R"("suggestion":"clip (3).mp4")"));
    EXPECT_THAT(info("clip"), HasSubstr("파일 확장자를 확인하세요."));
    EXPECT_THAT(info("clip.MP4"), HasSubstr("짧은 영상 이름을 지정하세요."));
    EXPECT_THAT(stage.call("stage_output", R"({"action":"reveal","jobId":7})"), HasSubstr("내보내기 기록을"));

    const fs::path chosen = fs::canonical(stage.folder) / "films", setting = *export_folder_setting_path();
    fs::create_directory(chosen);
    ASSERT_TRUE(write_export_folder_setting(setting, chosen));
    const auto start = [&](const fs::path& folder) {
        return stage.call("stage_export",
                          stage::fill(R"({"folder":"{}","args":{"base_revision":{},"name":"a.mp4"}})",
                                      folder.native(), stage.session->snapshot()->revision));
    };
    EXPECT_THAT(start(stage.folder / "exports"), HasSubstr("저장 위치가 바뀌었습니다."));
    const std::string job = start(chosen / "");
    ASSERT_THAT(job, HasSubstr("queued"));
    EXPECT_THAT(text(ended(*stage::parse_json(job))), HasSubstr((chosen / "a.mp4").native()));

    fs::rename(chosen, stage.folder / "moved");
    fs::create_directory_symlink(stage.folder / "moved", chosen);
    EXPECT_THAT(start(chosen), HasSubstr("저장 폴더가 이동되었거나"));
    EXPECT_THAT(info("a.mp4"), HasSubstr(R"("unavailable":true)"));
    EXPECT_THAT(stage.call("stage_output", R"({"action":"reset"})"), HasSubstr(R"("custom":false)"));
    for (const char* text : {"null", "42", R"("films")", R"("/films" 1)"}) {
        std::ofstream(setting) << text;
        EXPECT_EQ(read_export_folder_setting(setting), std::nullopt) << text;
    }
}

}  // namespace
}  // namespace app
