// Writes short films and reads them back.
#include "stage-engine/render/film.h"

#include "stage-doc/check/test_project.h"
#include "stage-engine/render/test_frames.h"
#include "stage-media/test_media.h"
#include "stage-media/video/entry.h"

namespace stage {
namespace {

// The left half changes from red to blue at 0.2 seconds. Optionally there is a sound from start to end.
PreparedDocument film_document(bool has_sound = true) {
    // The layer fills the left 32 of 64 columns and nothing covers the right half. So the left
    // shows the colour at a given time, and the right shows whether the film is transparent.
    DocLayer half = test_layer("half", layer_kind::Solid{});
    half.props = {{"size.width", 32.0}, {"size.height", 64.0}};
    half.channels["fill.color"] = {{{.time = 0, .value = Rgba{1, 0, 0, 1}, .interp = interp::Hold{}},
                                    {.time = 0.2, .value = Rgba{0, 0, 1, 1}, .interp = interp::Hold{}}}};
    Project project;
    project.width = project.height = 64;
    project.background = {0, 0, 0, 1};
    project.next_id = 1;
    project.media = {{"tune", MediaKind::Audio, "media/music.ogg"}};
    project.scenes = {{.id = "scene", .name = "", .range = {0, 2}, .artboard = "board"}};
    std::vector<DocLayer> layers{half};
    if (has_sound) layers.push_back(test_layer("sound", layer_kind::Media{"tune"}));
    project.artboards = {test_artboard("board", layers)};
    return prepare(project, STAGE_SOURCE_DIR "/examples/film").value();
}

FilmSettings settings_for(const std::filesystem::path& path, VideoCodec codec = VideoCodec::H264) {
    // Nine frames, from 0.1 to 0.4 seconds at 30 frames per second. The change at 0.2 seconds
    // therefore comes 0.1 seconds into the film.
    return {.path = path, .ffmpeg = test::ffmpeg(), .codec = codec, .quality = {}, .start = 3, .end = 12};
}

// The document is a parameter, so it outlives the local film that points to it. The renderer is
// shared by all films written here, and nothing kept from one may appear in the next.
Result<std::filesystem::path, EngineError> write_film(FilmSettings settings,
                                                      PreparedDocument document = film_document()) {
    static const auto renderer = create_frame_renderer(test_gpu());
    FilmExport film = TRY(start_film(*renderer, document, std::move(settings)));
    while (TRY(advance_film(film))) {
    }
    return finish_film(std::move(film));
}

// Writes the same nine frames with each codec, then decodes two moments and checks a colour on the
// left and the alpha value on the right.
TEST(Film, HoldsItsFramesAndSound) {
    const TempMediaDir folder = test::temp_dir();
    const struct {
        VideoCodec codec;
        std::string name;
        bool alpha, sound;
    } cases[] = {
        {VideoCodec::H264, "film.mp4", false, true},
        {VideoCodec::ProRes4444, "film.mov", true, true},
        {VideoCodec::Vp9, "film.webm", false, true},
        {VideoCodec::Gif, "film.gif", false, false},
    };
    for (const auto& [codec, name, alpha, sound] : cases) {
        FilmSettings settings = settings_for(folder.path() / name, codec);
        settings.alpha = alpha;
        // The document has a sound, so a GIF would be refused if this stayed on.
        settings.sound = sound;
        // A low CRF means little loss, which the colour comparison below relies on.
        if (codec == VideoCodec::H264 || codec == VideoCodec::Vp9) settings.quality = Crf{10};
        const auto path = write_film(std::move(settings));
        ASSERT_TRUE(path) << name << fmt_engine_error(path.error());
        auto film = open_video(test::ffmpeg(), *path);
        ASSERT_TRUE(film) << name << fmt_media_error(film.error());
        EXPECT_EQ(film->probe.frame_count, 9) << name;
        EXPECT_EQ(film->probe.has_audio, sound) << name;
        // The first time lies before the change at 0.1 seconds of the film, the second after it.
        for (const auto& [time, color] : {std::pair{0.01, "fe0000"}, {0.15, "0000fe"}}) {
            const auto shown = start_video_decoder(*film, time);
            ASSERT_TRUE(shown) << name << fmt_media_error(shown.error());
            // The frame shares ownership of the decoder's buffer and points at its bytes, so
            // nothing is copied.
            const RenderedFrame frame{{shown->pixels, shown->pixels->data()}, shown->width, shown->height};
            EXPECT_TRUE(alike(pixel_text(frame, 16, 32), color)) << name << pixel_text(frame, 16, 32);
            // The alpha byte of column 48 in row 32, in the half that no layer covers. An opaque
            // film has the background there, so the value is 255.
            EXPECT_EQ(frame.pixels.get()[(32 * 64 + 48) * 4 + 3], alpha ? 0 : 255) << name;
        }
    }
}

// The document is made without a sound of its own, so the audio found in the film can only come
// from the soundtrack.
TEST(Film, HasItsOwnSizeAndMoreSound) {
    const TempMediaDir folder = test::temp_dir();
    FilmSettings settings = settings_for(folder.path() / "film.mov", VideoCodec::ProRes4444);
    settings.alpha = true;
    // Other proportions than the 64 by 64 document, so the picture has to be stretched: column 24
    // of 96 shows what was at column 16 of 64.
    settings.size = {96, 32};
    settings.soundtrack = STAGE_SOURCE_DIR "/examples/film/media/music.ogg";
    const auto path = write_film(std::move(settings), film_document(false));
    ASSERT_TRUE(path) << fmt_engine_error(path.error());
    auto film = open_video(test::ffmpeg(), *path);
    ASSERT_TRUE(film) << fmt_media_error(film.error());
    EXPECT_TRUE(film->probe.has_audio);
    const auto shown = start_video_decoder(*film, 0);
    ASSERT_TRUE(shown) << fmt_media_error(shown.error());
    const RenderedFrame frame{{shown->pixels, shown->pixels->data()}, shown->width, shown->height};
    EXPECT_EQ((FrameSize{frame.width, frame.height}), (FrameSize{96, 32}));
    EXPECT_TRUE(alike(pixel_text(frame, 24, 16), "fe0000")) << pixel_text(frame, 24, 16);
    // Column 72 of 96 corresponds to column 48 of 64, which no layer covers. Resizing must keep it
    // transparent.
    EXPECT_EQ(frame.pixels.get()[(16 * 96 + 72) * 4 + 3], 0);
}

// Ends a film in two ways, by cancelling and by destroying it before its first frame. The inner
// braces matter, since the film must be gone before the folder is checked.
TEST(Film, LeavesNothingBehindWhenItEndsEarly) {
    const TempMediaDir folder = test::temp_dir();
    const auto is_empty = [&] { return std::filesystem::is_empty(folder.path()); };
    const auto renderer = create_frame_renderer(test_gpu());
    PreparedDocument document = film_document();

    FilmSettings settings = settings_for(folder.path() / "film.mp4");
    settings.quality = Crf{20};
    settings.ffmpeg.cancel = std::make_shared<CancelToken>();
    {
        auto film = start_film(*renderer, document, settings);
        ASSERT_TRUE(film) << fmt_engine_error(film.error());
        ASSERT_TRUE(advance_film(*film));
        settings.ffmpeg.cancel->cancel();
        // The cancelling may be noticed by a later call only, so this goes on until one fails or
        // all frames are written. In the second case finish_film has to fail.
        auto more = advance_film(*film);
        while (more && *more) more = advance_film(*film);
        EXPECT_FALSE(more && finish_film(*std::move(film)));
    }
    EXPECT_TRUE(is_empty());

    settings.ffmpeg.cancel = nullptr;
    { ASSERT_TRUE(start_film(*renderer, document, settings)); }
    EXPECT_TRUE(is_empty());
    settings.codec = VideoCodec::Gif;
    // plan_sound refuses this before any output is opened.
    EXPECT_FALSE(start_film(*renderer, document, settings)) << "a GIF has no sound";
}

// The range is 2 to 4. In the first track one clip ends at 1, one lasts from 1 to 3 and one begins
// at 5, so only the middle one stays. The second track's clip begins exactly at 4, which counts as
// outside, and the empty track goes with it.
TEST(Film, CutsTheSound) {
    const auto clip = [](double start, double length) {
        TimelineClip clip;
        clip.start = start, clip.source_in = 0, clip.source_out = length, clip.speed = 1;
        return clip;
    };
    AudioMixRequest sound;
    sound.tracks.resize(2);
    sound.tracks[0].clips = {clip(0, 1), clip(1, 2), clip(5, 1)};
    sound.tracks[1].clips = {clip(4, 1)};
    const AudioMixRequest cut = cut_sound(sound, 2, 4);
    ASSERT_EQ(cut.tracks.size(), 1);
    ASSERT_EQ(cut.tracks[0].clips.size(), 1);
    EXPECT_EQ(cut.tracks[0].clips[0].start, -1);
}

}  // namespace
}  // namespace stage
