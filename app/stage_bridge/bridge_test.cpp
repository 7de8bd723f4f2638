#include "stage_bridge/frame_clock.h"
#include "stage_bridge/test_stage.h"

namespace app {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::StartsWith;

constexpr const char* attach = R"({"events":{"channel":1},"frames":{"channel":2}})";
constexpr const char* by_channel = R"({"config":{"transport":"channel"}})";

int64_t frame_of(const PageBytes& packet) {
    return head_value<int64_t>(packet, 16);
}
uint32_t flags_of(const PageBytes& packet) {
    return head_value<uint32_t>(packet, 56);
}

class Viewer : public testing::Test {
  protected:
    void open_film() {
        stage.add_scene(4);
        stage.add_solid("box", "#ff0000");
        stage.call("stage_configure", by_channel);
        stage.call("stage_attach", attach);
    }
    TestStage stage;
};

TEST(FrameClock, ThePlayheadNeverDrifts) {
    const auto start = Clock::now();
    const stage::FpsParts fps;
    const auto after = [&](double seconds) {
        const auto now =
            start + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
        return seconds_since(start, next_frame_time(fps, start, now));
    };
    EXPECT_NEAR(after(0), 1 / 30.0, 1e-8);
    EXPECT_NEAR(after(1 / 30.0), 2 / 30.0, 1e-8);
    EXPECT_NEAR(after(100.01), 100 + 1 / 30.0, 1e-8);
}

TEST(FrameClock, BoundsThatDontFitArePassedOver) {
    using Bounds = std::array<int64_t, 2>;
    EXPECT_EQ(play_range(30, Bounds{10, 20}).wrap(20), 10);
    EXPECT_EQ(play_range(30, Bounds{10, 20}).wrap(5), 15);
    for (const Bounds bounds : {Bounds{20, 10}, {-1, 5}, {5, 31}, {5, 5}}) {
        EXPECT_EQ(play_range(30, bounds).size(), 30);
    }
    EXPECT_EQ(play_range(0, {}).wrap(-7), 0);
}

TEST_F(Viewer, ShowsTheFilmAndItsEdits) {
    open_film();
    const auto first = stage.next_frame();
    ASSERT_TRUE(first);
    EXPECT_EQ(first->head.size(), 64);
    EXPECT_THAT(first->head, StartsWith("STG1"));
    EXPECT_EQ(first->width, 1920);
    EXPECT_EQ(first->pixel_bytes(), 1920 * 1080 * 4);
    EXPECT_EQ(flags_of(*first), 1);  // final quality
    const auto middle = [](const PageBytes& packet) {
        const uint8_t* pixel = packet.pixels.get() + (540 * 1920 + 960) * 4;
        return std::array{pixel[0], pixel[1], pixel[2]};
    };
    EXPECT_THAT(middle(*first), testing::ElementsAre(255, 0, 0));

    stage.call("stage_ack");
    stage.set("box", "fill.color", R"("#0000ff")");
    EXPECT_THAT(stage.next_event("info"), HasSubstr(R"("frameCount":120)"));
    std::optional<PageBytes> changed = stage.next_frame();
    while (changed && middle(*changed)[0] == 255) changed = stage.next_frame();
    ASSERT_TRUE(changed);
    EXPECT_THAT(middle(*changed), testing::ElementsAre(0, 0, 255));
}

TEST_F(Viewer, PlaysInTimeWhileFramesAreTaken) {
    open_film();
    stage.next_frame();
    stage.call("stage_ack");
    EXPECT_EQ(stage.call("stage_play", R"({"bounds":[10,20]})"), "null");
    EXPECT_THAT(stage.next_event(R"("playing":true)"), HasSubstr(R"("kind":"state")"));
    for (int i = 0; i < 15; ++i) {
        const auto frame = stage.next_frame();
        ASSERT_TRUE(frame);
        EXPECT_GE(frame_of(*frame), 10);
        EXPECT_LT(frame_of(*frame), 20);
        EXPECT_EQ(flags_of(*frame), 4);  // a draft while playing
        stage.call("stage_ack");
    }
    stage.call("stage_pause");
    EXPECT_THAT(stage.next_event(R"("playing":false)"), HasSubstr("seconds"));
    std::optional<PageBytes> last = stage.next_frame();
    while (last && flags_of(*last) != 1) last = stage.next_frame();
    EXPECT_TRUE(last);
}

TEST_F(Viewer, StopsWhenNobodyTakesFrames) {
    open_film();
    stage.next_frame();
    stage.call("stage_play");
    int frames = 0;
    while (stage.next_frame(300ms)) ++frames;
    EXPECT_LE(frames, 2);
    EXPECT_TRUE(stage.next_frame());  // it tries again after half a second
}

TEST_F(Viewer, FramesWaitForPagesThatFetchThem) {
    stage.add_scene(4);
    stage.call("stage_attach", attach);
    EXPECT_EQ(stage.next_event(R"("kind":"frame")"), R"({"kind":"frame","frame":0,"seq":0})");
    EXPECT_EQ(stage.call("stage_take_frame").size(), 64 + 1920 * 1080 * 4);
    EXPECT_EQ(stage.call("stage_take_frame"), "");
    EXPECT_THAT(stage.call("stage_configure", R"({"config":["document","jpeg"]})"),
                HasSubstr(R"("config":{"source":"document","transport":"jpeg","projectWidth":1920)"));
    stage.next_event(R"("kind":"frame")");
    const std::string packet = stage.call("stage_take_frame");
    EXPECT_EQ(packet.substr(64, 2), "\xff\xd8");
    EXPECT_LT(packet.size(), 200000);
}

TEST_F(Viewer, SeeksWrapAround) {
    open_film();
    stage.next_frame();
    const std::tuple<const char*, int64_t, uint32_t> cases[] = {
        {R"({"seconds":-3,"scrubbing":false,"seq":1})", 0, 1},
        {R"({"seconds":4.5,"scrubbing":true,"seq":2})", 15, 0},
        {R"({"seconds":1e300,"scrubbing":false,"seq":3})", 0, 1},
    };
    for (const auto& [args, frame, flags] : cases) {
        stage.call("stage_ack");
        EXPECT_EQ(stage.call("stage_seek", args), "null");
        const auto shown = stage.next_frame();
        ASSERT_TRUE(shown) << args;
        EXPECT_EQ(frame_of(*shown), frame) << args;
        EXPECT_EQ(flags_of(*shown), flags) << args;
    }
    EXPECT_THAT(stage.call("stage_seek", R"({"seconds":1,"seq":1})"), HasSubstr("scrubbing"));
}

TEST_F(Viewer, PicksTheFrontLayerThatIsFree) {
    open_film();
    stage.add_solid("front", "#00ff00");
    const auto pick = [&](const char* point) { return stage.call("stage_pick", point); };
    EXPECT_EQ(
        pick(R"({"x":10,"y":10,"frame":-1})"),
        R"({"frame":119,"x":10.0,"y":10.0,"layer":"front","parents":[],"method":"bounds","approximate":false})");
    stage.set("front", "opacity", "0");
    EXPECT_THAT(pick(R"({"x":10,"y":10,"frame":0})"), HasSubstr(R"("layer":"box")"));
    stage.edit(R"({"op":"set_locked","layer":"box","locked":true})");
    EXPECT_THAT(pick(R"({"x":10,"y":10,"frame":0})"), HasSubstr(R"("layer":null)"));
    EXPECT_THAT(pick(R"({"x":1920,"y":10,"frame":0})"), HasSubstr(R"("layer":null)"));
}

TEST_F(Viewer, GivesFramesAsPictures) {
    const auto frame = [&](FrameSelector at, double scale) {
        const auto png = stage_request_frame(stage.app, at, true, scale);
        return png ? png->substr(0, 4) : png.error().text();
    };
    EXPECT_THAT(frame(FrameAt{0}, 1), HasSubstr("문서에 장면이 없다"));
    stage.add_scene(4);
    const uint64_t revision = stage.session->snapshot()->revision;
    EXPECT_EQ(frame(FrameAt{0, revision}, 0.25), "\x89PNG");
    EXPECT_EQ(frame(3.99, 1), "\x89PNG");
    for (const bool transparent : {false, true}) {
        const auto drawn = stage_request_pixels(stage.app, FrameAt{0, revision, transparent}, false, 0.25);
        EXPECT_EQ(drawn.value().pixels.get()[3], transparent ? 0 : 255);
    }
    EXPECT_THAT(frame(FrameAt{0, revision - 1}, 1), HasSubstr("stale_revision"));
    EXPECT_THAT(frame(FrameAt{120}, 1), HasSubstr("120번 프레임은 문서 밖이다(0~119)"));
    EXPECT_THAT(frame(-1.0, 1), HasSubstr("시각 -1은 쓸 수 없다"));
    EXPECT_THAT(frame(FrameAt{0}, 1.5), HasSubstr("배율 1.5은 쓸 수 없다"));
}

TEST_F(Viewer, FilesOutsideTheFolderAreRefusedOnce) {
    stage.add_scene(4);
    stage.edit(R"({"op":"add_media","id":"photo","kind":"image","path":"../photo.png"})");
    stage.call("stage_attach", attach);
    EXPECT_THAT(stage.next_event("error"), HasSubstr("미디어 photo의 경로 ../photo.png를 쓸 수 없다: "
                                                     "프로젝트 폴더 밖을 가리킨다"));
    EXPECT_THAT(stage.call("stage_pick", R"({"x":1,"y":1,"frame":0})"), HasSubstr("../photo.png"));
    stage.edit(R"({"op":"remove_media","media":"photo"})");
    EXPECT_THAT(stage.call("stage_pick", R"({"x":1,"y":1,"frame":0})"), HasSubstr(R"("layer":null)"));
}

TEST_F(Viewer, AStoppedThreadAnswersNobody) {
    stage.call("stage_play");
    stage.bridge->stop();
    EXPECT_EQ(stage.call("stage_pause"), R"(refused: "무대 그리기 스레드가 멈췄다")");
    EXPECT_EQ(stage.call("stage_attach", attach), R"(refused: "무대 그리기 스레드가 멈췄다")");
    EXPECT_THAT(stage.call("stage_clock"), StartsWith("1"));
}

}  // namespace
}  // namespace app
