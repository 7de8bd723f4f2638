/*
 * Drives FilmWorker from a single thread, playing both the windows and the writer. Frames start at
 * number 100, and pictures are mostly filled with their own number, so the first byte shows which
 * frame came out.
 */
#include "editor_render/film_worker.h"

#include <gmock/gmock.h>

namespace app {
namespace {

using namespace stage;
using namespace std::chrono_literals;
using Kind = WorkerTask::Kind;

FilmWorker film(uint32_t frames, OpticsSpec optics = {}) {
    return FilmWorker({.scene = std::make_shared<const std::string>("{}"),
                       .size = {16, 16},
                       .frames = {.from = 100, .available = frames, .count = frames},
                       .optics = optics,
                       .ahead = 3});
}
// Makes a picture in a single colour.
CapturedPixels drawn(uint32_t number) {
    CapturedPixels pixels = *CapturedPixels::create(16 * 16 * 4);
    std::fill_n(pixels.data(), pixels.size(), uint8_t(number));
    return pixels;
}
// Returns -1 both when no frame is ready and when the film has failed.
int taken(FilmWorker& film) {
    const auto frame = film.take_frame(0ms);
    return frame && *frame ? (*frame)->data()[0] : -1;
}

TEST(FilmWorker, KeepsFramesInOrder) {
    FilmWorker worker = film(4);
    EXPECT_EQ(worker.next_task("a").kind, Kind::Mount);
    EXPECT_EQ(worker.next_task("b").kind, Kind::Mount);
    EXPECT_EQ(worker.next_task("a").frame, 100U);
    EXPECT_EQ(worker.next_task("b").frame, 101U);
    worker.deliver_frame("b", 101, drawn(101));
    EXPECT_EQ(taken(worker), -1);
    worker.deliver_frame("a", 101, drawn(9));  // not the frame that it was asked for
    EXPECT_EQ(taken(worker), -1);

    // The frame that it was drawing is lost, so another window gets it.
    EXPECT_EQ(worker.next_task("a").frame, 102U);
    worker.reset("a");
    // With `ahead` at 3 and none taken, frames 100 to 102 have been given out, so b would wait
    // here if the lost one weren't offered again.
    EXPECT_EQ(worker.next_task("b").frame, 102U);
    EXPECT_EQ(worker.next_task("a").kind, Kind::Mount);
}

TEST(FilmWorker, GivesLostFramesAgain) {
    FilmWorker worker = film(2);
    worker.next_task("a");
    EXPECT_EQ(worker.next_task("a").frame, 100U);
    worker.reset("a");
    EXPECT_EQ(worker.next_task("a").kind, Kind::Mount);
    for (const uint32_t frame : {100, 101}) {
        EXPECT_EQ(worker.next_task("a").frame, frame);
        worker.deliver_frame("a", frame, drawn(frame));
        EXPECT_EQ(taken(worker), int(frame));
    }
    worker.fail("a", "module");
    EXPECT_EQ(worker.take_frame(0ms).error(), "module");
    // Both frames are taken, so without stop() the next call would block the test.
    worker.stop();
    EXPECT_EQ(worker.next_task("a").kind, Kind::Exit);
}

TEST(FilmWorker, MomentsOfAFrameBecomeOne) {
    FilmWorker worker = film(2, {.shutter_samples = 2, .shutter_angle = 180});
    worker.next_task("a");
    for (const uint32_t piece : {0, 1}) {
        // The samples are numbered 0 and 1 rather than by frame. A 180 degree shutter is open for
        // half a frame, so two samples lie a quarter apart: 100 and 100.25.
        const WorkerTask task = worker.next_task("a");
        EXPECT_EQ(task.frame, piece);
        EXPECT_EQ(task.at, 100 + piece / 4.0);
        EXPECT_EQ(taken(worker), -1);
        worker.deliver_frame("a", piece, drawn(piece ? 255 : 0));
    }
    // The average is taken in linear light: half of full brightness is about 188 in sRGB, where
    // averaging the bytes would give 128.
    EXPECT_NEAR(taken(worker), 188, 1);
}

}  // namespace
}  // namespace app
