/*
 * Plays small films frame by frame and then checks what was opened for them: how often ffmpeg was
 * started, or which videos and stills the document's caches hold. film_of builds a project from
 * clips, open prepares it with a chosen ffmpeg, and play builds the scenes in order. The caches
 * stay in the document, so several play calls on one document continue the same playback, and the
 * distance between their frames decides whether media are opened ahead.
 */
#include "stage-engine/document/media_frames.h"

#include <gtest/gtest.h>

#include <fstream>

#include "stage-doc/check/test_project.h"
#include "stage-engine/document/shown_media.h"
#include "stage-engine/scene/build.h"
#include "stage-media/test_media.h"

namespace stage {
namespace {

// A film showing that video: two seconds at 30 frames per second.
struct Clip {
    std::string media;
    TimeRange range;
    double source_in = 0;
};
// Layers are named on-0, on-1 and so on, by the number of layers already there, so a test can find
// the layer of its second clip as on-1.
Project film_of(const std::vector<Clip>& clips) {
    Project project = test_project();
    project.fonts.clear();
    project.media.clear();
    project.artboards[0].layers.clear();
    for (const Clip& clip : clips) {
        // Clips with the same name share one medium and therefore one open video. Different names
        // are opened separately, although they lead to the same file.
        if (std::ranges::find(project.media, clip.media, &DocMedia::id) == project.media.end())
            project.media.push_back({clip.media, MediaKind::Video, "media/sea.mp4"});
        DocLayer layer = test_layer("on-" + std::to_string(project.artboards[0].layers.size()),
                                    layer_kind::Media{clip.media});
        layer.range = clip.range;
        layer.props = {{"media.source_in", clip.source_in}};
        add_layer(project, layer);
    }
    return project;
}

// An ffmpeg that records each time it is started.
struct NotedFfmpeg {
    TempMediaDir folder = test::temp_dir();
    Ffmpeg ffmpeg{folder.path() / "ffmpeg"};

    NotedFfmpeg() {
        // The script adds one newline to the file and then replaces itself with the real ffmpeg
        // through exec, so arguments, output and signals reach ffmpeg directly.
        test::write(ffmpeg.program, "#!/bin/sh\necho >> " + (folder.path() / "starts").native() + "\nexec " +
                                        test::ffmpeg().program.native() + " \"$@\"\n");
        std::filesystem::permissions(ffmpeg.program, std::filesystem::perms::owner_all);
    }
    // Each start adds a single byte, so the size of the file is the number of starts.
    size_t starts() const { return test::read(folder.path() / "starts").size(); }
};

PreparedDocument open(const Project& project, const Ffmpeg& ffmpeg = test::ffmpeg()) {
    EngineCaches caches;
    caches.ffmpeg = ffmpeg;
    const auto checked = check_engine_document(project, STAGE_SOURCE_DIR "/examples/film");
    EXPECT_TRUE(checked) << (checked ? "" : fmt_engine_error(checked.error()));
    return std::move(*prepare_engine_document(*checked, caches));
}

// The end is exclusive: play(document, 3, 4) builds frame 3 alone. A failed assertion leaves only
// this function, and the test that called it goes on.
void play(PreparedDocument& document, int64_t begin, int64_t end) {
    for (int64_t frame = begin; frame < end; ++frame) {
        const auto scene = build_frame_scene(document, frame, 1);
        ASSERT_TRUE(scene) << fmt_engine_error(scene.error());
    }
}

// The second and third layer are only 0.1 seconds apart in the video, so one could easily take the
// decoder of the other. Each has to keep its own.
TEST(MediaFrames, OneRecordingAtSeveralTimesIsReadOn) {
    const NotedFfmpeg noted;
    PreparedDocument document =
        open(film_of({{"sea", {0, 10}}, {"sea", {0, 10}, 1}, {"sea", {0, 10}, 1.1}}), noted.ffmpeg);
    play(document, 0, 20);
    EXPECT_EQ(noted.starts(), 1u + 3u);  // one to examine the file, and a decoder for each time
}

// The next pieces mustn't take the decoder from each other before they show.
TEST(MediaFrames, ARecordingInPiecesIsOpenedOnceForEach) {
    const NotedFfmpeg noted;
    PreparedDocument document =
        open(film_of({{"sea", {0, 1}}, {"sea", {1, 2}, 3}, {"sea", {2, 3}, 1.5}, {"sea", {3, 4}, 2.5}}),
             noted.ffmpeg);
    play(document, 0, 60);
    // This is an upper limit: a piece that an existing reader reaches by reading on needs no start
    // of its own.
    EXPECT_LE(noted.starts(), 1u + 4u);
}

// The first clip ends at 0.5 + 1 = 1.5 seconds of the video, exactly where the second begins. The
// second ends at 2.5, and the third begins at 2.55, so a decoder only has to skip 0.05 seconds
// there.
TEST(MediaFrames, ARecordingThatIsCutAndNotShortenedIsReadOn) {
    const NotedFfmpeg noted;
    PreparedDocument document =
        open(film_of({{"sea", {0, 1}, 0.5}, {"sea", {1, 2}, 1.5}, {"sea", {2, 3}, 2.55}}), noted.ffmpeg);
    play(document, 0, 80);
    EXPECT_EQ(noted.starts(), 1u + 1u);
}

// A busy machine skips frames. If ffmpeg were started anew each time, the film would never catch up.
TEST(MediaFrames, AFilmThatFallsBehindIsReadOn) {
    const NotedFfmpeg noted;
    PreparedDocument document = open(film_of({{"sea", {0, 10}}}), noted.ffmpeg);
    // Steps of 7 to 11 frames: each is played alone, so the frames between are never requested,
    // and the decoder has to pass over them.
    for (const int64_t frame : {0, 7, 16, 24, 35, 42}) play(document, frame, frame + 1);
    EXPECT_EQ(noted.starts(), 1u + 1u);
}

// If more times are shown than there may be decoders, those that fit still continue reading.
TEST(MediaFrames, TheNumberOfDecodersHasALimit) {
    std::vector<Clip> clips;
    // Fifteen layers show the video at once, from 0 to 2.8 seconds in steps of 0.2.
    for (int i = 0; i < 15; ++i) clips.push_back({"sea", {0, 10}, i * 0.2});
    PreparedDocument document = open(film_of(clips));
    play(document, 0, 2);
    // With twelve readers for fifteen times, three layers have to use a reader that another one
    // needs too.
    EXPECT_EQ(document.caches.videos.at("sea").readers.size(), 12u);
}

TEST(MediaFrames, VideosAreOpenedBeforeTheyShow) {
    PreparedDocument document = open(film_of({{"first", {0, 0.5}}, {"next", {0.5, 1}, 1}, {"last", {5, 6}}}));
    play(document, 3, 4);
    EXPECT_EQ(document.caches.videos.size(), 1u);  // a single frame may be all that anybody wants
    // These frames follow frame 3 closely, so the film counts as playing and the next clip is
    // opened. The last one begins at 5 seconds, further away than media are opened ahead, and
    // stays closed.
    play(document, 4, 6);
    EXPECT_EQ(document.caches.videos.size(), 2u);
    OpenVideo& next = document.caches.videos.at("next");
    ASSERT_TRUE(finish_opening(next, test::ffmpeg()));
    // The decoder was started for second 1, where this clip begins in the video, so a single
    // decoded frame reaches the picture.
    EXPECT_EQ(frames_until(next.readers.front().entry, 1), 1u);
}

// Only a few are opened at once. Those still waiting mustn't delay the closing of a document.
TEST(MediaFrames, WhatIsLetGoOfDoesntWaitForItsTurn) {
    const TempMediaDir folder = test::temp_dir();
    const Ffmpeg slow{folder.path() / "ffmpeg"};
    test::write(slow.program, "#!/bin/sh\nexec sleep 30\n");
    std::filesystem::permissions(slow.program, std::filesystem::perms::owner_all);
    // Twice as many as may open at the same time, so half of them are still waiting for a turn
    // when they are destroyed.
    std::vector<std::unique_ptr<VideoOpening>> openings(16);
    for (auto& opening : openings) opening = std::make_unique<VideoOpening>(slow, slow.program, std::nullopt);
    const auto begin = std::chrono::steady_clock::now();
    while (!openings.empty()) openings.pop_back();
    // Every destructor waits for its thread to end. If even one waited for its sleeping program,
    // that alone would take 30 seconds.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
}

TEST(MediaFrames, SlidesAreOpenedBeforeTheyShow) {
    Project project = film_of({{"first", {0, 0.5}}, {"next", {0.5, 1}}});
    // Turns the videos into images under the same ids, so the layers still find them.
    for (DocMedia& media : project.media) media = {media.id, MediaKind::Image, "media/lake.webp"};
    edit_layer(project, "on-1", [](DocLayer& layer) {  // fades in
        layer.channels["opacity"] = {{{.time = 0.5, .value = 0.0, .interp = interp::Linear{}},
                                      {.time = 0.8, .value = 1.0, .interp = interp::Linear{}}}};
    });
    PreparedDocument document = open(project);
    play(document, 3, 5);
    ASSERT_TRUE(document.caches.coming_stills.contains("next"));
    // Without this wait, the result would depend on how fast the background thread is. Now the
    // next moment finds the still complete.
    document.caches.coming_stills.at("next").content.wait();
    play(document, 5, 6);
    EXPECT_TRUE(document.caches.stills.contains("next"));
    play(document, 6, 25);
}

TEST(MediaFrames, ShownVideosAreFoundInArtboardsAndLaterScenes) {
    Project project = film_of({{"sea", {1, 4}, 0.5}});
    project.scenes = {{.id = "scene", .name = "", .range = {0, 2}, .artboard = "outer"},
                      {.id = "second", .source_in = 1.5, .name = "", .range = {2, 10}, .artboard = "board"}};
    DocLayer inner = test_layer("inner", layer_kind::Artboard{"board"});
    inner.range = {0.5, 10};
    DocLayer hidden = test_layer("hidden", layer_kind::Artboard{"board"});
    hidden.visible = false;
    project.artboards.push_back(test_artboard("outer", {inner, hidden}));
    const auto shown = [document = open(project)](double start, double end) {
        std::string text;
        for (const ShownMedia& video : find_shown_media(*document.checked, {start, end}))
            text += fill("{} at {} shows {}; ", video.media->id, video.start, video.source_time);
        return text;
    };
    EXPECT_EQ(shown(0, 1), "");
    // In the first scene, the inner layer starts at 0.5 and the clip 1 second later, which gives
    // 1.5. The second scene starts at 2 with the artboard already at 1.5, half a second into the
    // clip, so the video is at 0.5 + 0.5 = 1. The hidden layer adds nothing.
    EXPECT_EQ(shown(0, 10), "sea at 1.5 shows 0.5; sea at 2 shows 1; ");
    EXPECT_EQ(shown(3, 3.1), "sea at 3 shows 2; ");
}

}  // namespace
}  // namespace stage
