/*
 * Checks the sound timeline by building small projects, turning the resulting clips into short
 * strings and comparing these with expected ones. music_film and nested_film make the projects,
 * prepare checks and prepares them, and sounds runs the timeline and describes its clips. The
 * cases cover ranges, groups, scenes, loops, remapped time, volume curves and the sound of a
 * single layer.
 */
#include "stage-engine/sound/timeline.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>

#include "base/message.h"
#include "stage-doc/check/test_project.h"

namespace stage {
namespace {

using Change = std::function<void(Project&)>;
using LayerChange = std::function<void(DocLayer&)>;

// Six decimals hide rounding errors, but still show a difference of 0.00001 seconds, which some
// cases rely on.
double short_number(double value) {
    return std::round(value * 1e6) / 1e6;
}
std::string span(double from, double to) {
    return fill("{}-{}", short_number(from), short_number(to));
}

// Writes "music@START SOURCE", or the pieces of its time as "DOCUMENT=SOURCE". Long lists are shortened.
std::string describe(const TimelineClip& clip) {
    constexpr size_t shown = 4;
    std::string text = fill("{}@{}", clip.path.stem().native(), short_number(clip.start));
    // Either the source range or the pieces are written, depending on whether the clip has a time
    // map. Times of pieces count from the start of the clip.
    if (clip.time_map.empty()) text += " " + span(clip.source_in, clip.source_out);
    if (clip.speed != 1) text += fill(" x{}", short_number(clip.speed));
    for (size_t i = 0; i < std::min(clip.time_map.size(), shown); ++i) {
        const TimeSegment& piece = clip.time_map[i];
        text += " " + span(piece.doc_start, piece.doc_end) + "=" + span(piece.src_start, piece.src_end);
        if (piece.looped) text += " within " + span(piece.loop_start, piece.loop_end);
    }
    if (clip.time_map.size() > shown) text += fill(" … {}", clip.time_map.size());
    return text;
}

PreparedDocument prepare(const Project& project) {
    EngineCaches caches;
    // Media paths are resolved in this folder, and the video is really opened there.
    const auto checked = check_engine_document(project, STAGE_SOURCE_DIR "/examples/film");
    EXPECT_TRUE(checked) << (checked ? "" : fmt_engine_error(checked.error()));
    return std::move(*prepare_engine_document(*checked, caches));
}
std::string sounds(const Project& project) {
    PreparedDocument document = prepare(project);
    const auto timeline = build_audio_timeline(document);
    // An error becomes the result, so a failing case shows its message in the comparison.
    if (!timeline) return fmt_engine_error(timeline.error());
    std::string text;
    for (const TimelineClip& clip : *timeline) text += (text.empty() ? "" : "; ") + describe(clip);
    return text;
}

Channel keys(const std::vector<std::tuple<double, double, Interp>>& list) {
    Channel channel;
    for (const auto& [time, value, interp] : list) channel.keys.push_back({time, value, interp});
    return channel;
}
constexpr interp::Bezier ease = {0.4, 0, 0.6, 1};

// A ten-second piece of music in the only artboard.
Project music_film(const LayerChange& change = {}) {
    Project project = test_project();
    project.fonts.clear();
    project.media = {{"music", MediaKind::Audio, "media/music.ogg"},
                     {"sea", MediaKind::Video, "media/sea.mp4"},
                     {"lake", MediaKind::Image, "media/lake.webp"}};
    project.artboards = {test_artboard("board", {test_layer("tune", layer_kind::Media{"music"})})};
    if (change) edit_layer(project, "tune", change);
    return project;
}
// The same in a nested artboard.
Project nested_film(TimeRange music, TimeRange shown, PropMap props) {
    Project project = music_film([&](DocLayer& tune) { tune.range = music; });
    // The artboard with the music gives up its id to the new outer one, so that the scene shows
    // the music through the nested layer.
    project.artboards[0].id = project.artboards[0].name = "inner";
    DocLayer layer = test_layer("shown", layer_kind::Artboard{"inner"});
    layer.range = shown;
    layer.props = std::move(props);
    project.artboards.push_back(test_artboard("board", {layer}));
    return project;
}
// The loop starts at 0. A speed of -1 plays it backwards, beginning at source_in.
PropMap looped(double end, double source_in = 0, double speed = 1) {
    return {{"time.loop_start", 0.},
            {"time.loop_end", end},
            {"time.source_in", source_in},
            {"time.speed", speed}};
}

TEST(SoundTimeline, WhatIsHeardAndWhen) {
    const auto in_film = [](const Change& change) {
        Project project = music_film();
        change(project);
        return project;
    };
    const auto in_group = [&](bool visible) {
        return in_film([&](Project& project) {
            DocLayer group = test_layer("group", layer_kind::Group{});
            group.range = {1, 2};
            group.visible = visible;
            add_layer(project, group);
            // The music starts at 0.5 but is heard only from 1, where the group begins. By then
            // 0.5 seconds of it have passed.
            edit_layer(project, "tune", [](DocLayer& tune) { tune.parent = "group", tune.range = {0.5, 5}; });
        });
    };
    const std::pair<Project, std::string> cases[] = {
        {music_film(), "music@0 0-10"},
        {music_film([](DocLayer& l) {
             // At 48000 samples per second, 1.00001 is sample 48000.48, so the clip starts at 1.
             // The source keeps its exact length of 1.99999.
             l.range = {1.00001, 3};
         }),
         "music@1 0-1.99999"},
        {music_film([](DocLayer& l) {
             // Both ends round to sample 48000, so nothing is left to play.
             l.range = {1, 1.00001};
         }),
         ""},
        {music_film([](DocLayer& l) { l.visible = false; }), ""},
        {music_film([](DocLayer& l) { l.props["audio.muted"] = true; }), ""},
        // The group shortens the sound, which still counts from its own start.
        {in_group(true), "music@1 0.5-1.5"},
        {in_group(false), ""},
        {in_film([](Project& p) {
             // Document time 2 shows artboard time 0.5, so the layer from 1 to 2 is heard from 2.5
             // to 3.5.
             p.scenes[0].range = {2, 4}, p.scenes[0].source_in = 0.5;
             edit_layer(p, "tune", [](DocLayer& l) { l.range = {1, 2}; });
         }),
         "music@2.5 0-1"},
        {in_film([](Project& p) { p.soundtrack = "media/music.ogg", p.artboards[0].layers.clear(); }),
         "music@0 0-10"},
        {in_film([](Project& p) { p.soundtrack = "media/music.ogg", p.overlay = "board", p.scenes.clear(); }),
         ""},
        // Pictures are silent, and a video may end before its layer.
        {in_film([](Project& p) {
             // The video's layer asks for ten seconds, more than the file has. Hence its clip has
             // a time map, while the music gets a plain range.
             add_layer(p, test_layer("still", layer_kind::Media{"lake"}));
             add_layer(p, test_layer("film", layer_kind::Media{"sea"}));
         }),
         "music@0 0-10; sea@0 0-10=0-10"},
        {nested_film({0.5, 2}, {1, 3}, {{"time.speed", 2.}}), "music@1.25 0-1.5 x2"},
    };
    // In the nested case, the inner artboard starts at 1 and runs at double speed. Its time 0.5 is
    // reached at 1.25 and its time 2 at 2, so 1.5 seconds of music play in 0.75 seconds.
    for (const auto& [project, expected] : cases) EXPECT_EQ(sounds(project), expected);
}

TEST(SoundTimeline, Loops) {
    const std::pair<Project, std::string> cases[] = {
        {music_film([](DocLayer& l) {
             // A loop on the media layer itself stays one piece with its bounds. The nested cases
             // below are unrolled into rounds instead.
             l.range = {0, 3}, l.props = looped(0.5);
         }),
         "music@0 0-3=0-3 within 0-0.5"},
        {nested_film({0, 1}, {0, 3.5}, looped(1)), "music@0 0-1=0-1 1-2=0-1 2-3=0-1 3-3.5=0-0.5"},
        {nested_film({0.5, 1}, {0, 2}, looped(1)), "music@0.5 0-0.5=0-0.5 1-1.5=0-0.5"},
        {nested_film({0, 1}, {0, 1.5}, looped(1, 2, -1)), "music@0 0-1=1-0 1-1.5=1-0.5"},
        // Rounding leaves a little of the fourth round when the fifth begins.
        {nested_film({0, 0.2}, {0, 0.3}, looped(0.2, 1)), "music@0 0-0.2=0-0.2 0.2-0.3=0-0.1"},
        {nested_film({0, 0.2}, {0, 0.3}, looped(0.2, 1, -1)), "music@0 0-0.2=0.2-0 0.2-0.3=0.2-0.1"},
    };
    // With music from 0.5 to 1 in a loop of one second, it is heard from 0.5 to 1 and from 1.5 to
    // 2. Counted from the clip's start at 0.5, these are 0 to 0.5 and 1 to 1.5.
    for (const auto& [project, expected] : cases) EXPECT_EQ(sounds(project), expected);
}

TEST(SoundTimeline, CurvesOfTimeAndVolume) {
    const auto remapped = [](double end, const Channel& channel) {
        return music_film([&](DocLayer& l) { l.range = {0, end}, l.channels["time.remap"] = channel; });
    };
    const interp::Linear linear;
    const interp::Hold hold;
    // The held second from 1 to 2 is silent, and so is the time after the last key. Between the
    // keys at 2 and 3 the source runs backwards from 5 to 3.
    EXPECT_EQ(sounds(remapped(4, keys({{0, 1, linear}, {1, 2, hold}, {2, 5, linear}, {3, 3, linear}}))),
              "music@0 0-1=1-2 2-3=5-3");
    // A curve gets 1000 pieces per second, so a quarter of a second gives 250.
    EXPECT_THAT(sounds(remapped(0.25, keys({{0, 1, ease}, {0.25, 2, linear}}))), testing::EndsWith("… 250"));

    const auto volume = [&](const Interp& interp) {
        Project project = music_film([&](DocLayer& l) {
            l.range = {1, 3}, l.channels["audio.volume"] = keys({{1.5, 0, interp}, {1.51, 1, linear}});
        });
        // Artboard time 1 is now document time 0, so the keys at 1.5 and 1.51 fall on samples
        // 24000 and 24480.
        project.scenes[0].source_in = 1;
        PreparedDocument document = prepare(project);
        std::string text;
        const AudioTimeline timeline = *build_audio_timeline(document);
        for (const VolumePoint& point : timeline.at(0).volume_curve)
            text += fill("{}:{} ", std::round(point.time * double(sample_rate)), short_number(point.gain));
        // Times are written as samples, which shows that points sit directly beside the keys.
        return text;
    };
    EXPECT_EQ(volume(hold), "0:0 23999:0 24000:0 24001:0 24479:0 24480:1 24481:1 95999:1 ");
    // The ramp lasts 480 samples: one sample after its start the gain is 1/480, or 0.002083, and
    // one before its end 479/480.
    EXPECT_EQ(volume(linear), "0:0 23999:0 24000:0 24001:0.002083 24479:0.997917 24480:1 24481:1 95999:1 ");
    // On a curve the next point follows 48 samples later, which is a millisecond.
    EXPECT_THAT(volume(ease), testing::HasSubstr(" 24001:0.000009 24049:"));
}

// For the waveform of a single layer, whether or not it is hidden.
TEST(SoundTimeline, OneLayer) {
    Project project = music_film([](DocLayer& l) { l.range = {2, 3}, l.visible = false; });
    add_layer(project, test_layer("still", layer_kind::Media{"lake"}));
    PreparedDocument document = prepare(project);
    // The layer is hidden and starts at 2, yet its sound is returned and begins at 0.
    EXPECT_EQ(describe(**build_layer_audio_clips(document, "tune")), "music@0 0-1");
    EXPECT_FALSE(*build_layer_audio_clips(document, "still"));
    EXPECT_EQ(fmt_engine_error(build_layer_audio_clips(document, "gone").error()), "레이어 gone가 없다");
}

}  // namespace
}  // namespace stage
