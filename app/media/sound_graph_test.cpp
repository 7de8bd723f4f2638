/*
 * Tests the sound clips on three levels: how they are read from JSON, the exact text of the ffmpeg
 * arguments, and the mixed sound itself. The tests with `MixedSound` run ffmpeg on a generated
 * tone, through the same calls that build a real mix, and then look at the samples. As the tone is
 * a plain sine, clicks, gaps and volume can be told from numbers alone.
 */
#include "media/sound_graph.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>

#include "base/message.h"
#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(SoundGraph, ReadsClipsAsObjectsAndAsLists) {
    const auto read = [](std::string_view text) {
        const JsonTree tree = *scan_json(text);
        return read_json<AudioClip>(tree, 0, JsonDialect::Page);
    };
    const AudioClip clip = {.media_id = "m1", .at = 1, .source_len = 4, .gain = {{0, 1}, {1.5, 0.5}}};
    // The unknown "label" must be passed over.
    EXPECT_EQ(read(R"({"media_id":"m1","at":1,"source_in":0,"source_len":4,"speed":1,"volume":1,"fade_in":0,
                       "fade_out":0,"gain":[[0,1],[1.5,0.5]],"label":"new"})"),
              clip);
    // Lists go by the order of the members in `json_record`, so moving one there breaks them.
    // `reverse` and `seam` may be left off at the end.
    EXPECT_EQ(read(R"(["m1",1,0,4,1,1,0,0,[[0,1],[1.5,0.5]]])"), clip);
    EXPECT_FALSE(read(R"(["m1",1,0,4,1,1,0,0,[[0,1,2]]])"));
    const auto incomplete = read(R"({"media_id":"m1","source_in":0,"source_len":4})");
    ASSERT_FALSE(incomplete);
    EXPECT_THAT(incomplete.error().message, HasSubstr("`at`"));
}

TEST(SoundGraph, ReadsALittleMoreOfAFileThanIsHeard) {
    // Seeks to 10 - 0.5, then reads 2 s, 0.06 s more for the tempo, the lead of 0.5 s and 0.1 s to
    // spare.
    EXPECT_THAT(clip_range_args({.source_in = 10, .source_len = 2}),
                ElementsAre("-ss", "9.500000", "-t", "2.660000"));
    // The start of 0.2 s is all lead, so there is no "-ss": 2 + 0.12 + 0.2 + 0.1 s.
    EXPECT_THAT(clip_range_args({.source_in = 0.2, .source_len = 2, .speed = 2}),
                ElementsAre("-t", "2.420000"));
    // In reverse the additional 0.06 s comes first: 10 - 0.06 - 0.5.
    EXPECT_THAT(clip_range_args({.source_in = 10, .source_len = 2, .reverse = true}),
                ElementsAre("-ss", "9.440000", "-t", "2.660000"));
}

TEST(SoundGraph, ChangesTheTempoInStepsOfTwo) {
    // Speed 8 is limited to 4 without a seam, and so needs one filter less. 1.0005 is too close to
    // 1 to need any.
    const std::pair<AudioClip, std::string_view> cases[] = {
        {{.speed = 8}, "TB,atempo=2,atempo=2.0000,atrim"},
        {{.speed = 8, .seam = true}, "TB,atempo=2,atempo=2,atempo=2.0000,atrim"},
        {{.speed = 0.3}, "TB,atempo=0.5,atempo=0.6000,atrim"},
        {{.speed = 1.0005}, "TB,atrim"},
    };
    for (auto [clip, filters] : cases) {
        // The reversing filters end in "TB", right before the tempo filters, so the expected text
        // shows that nothing else comes between.
        clip.reverse = true;
        EXPECT_THAT(build_audio_mix_filter(std::vector<ResolvedClip>{{clip, {}}}, 0, 0), HasSubstr(filters))
            << clip.speed;
    }
}

// Mixes clips of a loud tone with ffmpeg.
class MixedSound : public InFolder {
  protected:
    static constexpr double rate = 48'000;

    // 1000 radians per second are about 159 Hz, one wave in 6.3 ms. The 4 s limit which parts of
    // it the clips can use.
    void SetUp() override { run({"-f", "lavfi", "-i", "aevalsrc=0.8*sin(1000*t):s=48000:d=4", tone()}); }
    std::string tone() const { return folder / "tone.wav"; }
    std::string run(std::initializer_list<std::string_view> args, std::vector<std::string> more = {}) {
        ChildCommand command = new_tool_command(find_ffmpeg().value());
        command.add({"-v", "error", "-y"}).add(args);
        command.arguments.insert(command.arguments.end(), more.begin(), more.end());
        command.output = true;
        const ChildRun run = run_child(std::move(command), 1 << 26).value();
        EXPECT_TRUE(run.exit.succeeded()) << run.exit.error_text;
        return run.output;
    }
    // Returns the left channel.
    std::vector<float> mix(std::vector<AudioClip> clips) {
        std::vector<ResolvedClip> resolved;
        for (AudioClip& clip : clips) resolved.push_back({std::move(clip), tone(), true});
        ChildCommand command;
        // The inputs have to come first, then the graph, then the output that maps "[mix]".
        command.arguments = clip_input_args(resolved);
        EXPECT_TRUE(add_filter_graph(command, build_audio_mix_filter(resolved, 0, 0), folder / "graph"));
        command.add({"-map", "[mix]", "-f", "f32le", "-"});
        const std::string bytes = run({}, std::move(command.arguments));
        std::vector<float> samples(bytes.size() / 8);
        // Each moment has two floats of 4 bytes, left and right; only the first is copied.
        for (size_t i = 0; i < samples.size(); ++i) std::memcpy(&samples[i], &bytes[i * 8], 4);
        return samples;
    }
    static float largest_step(const std::vector<float>& samples) {
        // Starting from silence, a click at the very first sample counts too.
        float largest = 0, last = 0;
        for (const float sample : samples)
            largest = std::max(largest, std::abs(sample - std::exchange(last, sample)));
        return largest;
    }
};

TEST_F(MixedSound, ClicksAtNoCut) {
    // The steepest step of the tone itself, about 0.017. A click could be as large as 1.6.
    const float own = 0.8F * 1000 / rate;
    const auto cut = mix({{.at = 0.5, .source_in = 0.5, .source_len = 0.5},
                          {.at = 1, .source_in = 2.1, .source_len = 0.5, .reverse = true},
                          {.at = 1.5, .source_in = 1, .source_len = 1, .speed = 0.5}});
    EXPECT_LT(largest_step(cut), own * 1.6F);
    // The last clip starts at 1.5 s and takes 2 s at half speed. The tolerance leaves room for the
    // short fade after it.
    EXPECT_NEAR(cut.size() / rate, 3.5, 0.01);
}

TEST_F(MixedSound, PiecesThatContinueEachOtherSoundLikeOne) {
    const auto whole = mix({{.at = 0.25, .source_in = 0.6, .source_len = 2}});
    // Each piece starts where the one before ends, in the film and in the file: 0.25 + 0.7 = 0.95
    // and 0.6 + 0.7 = 1.3. The fades at both cuts must add up to the full volume.
    const auto pieces = mix({{.at = 0.25, .source_in = 0.6, .source_len = 0.7},
                             {.at = 0.95, .source_in = 1.3, .source_len = 0.7},
                             {.at = 1.65, .source_in = 2, .source_len = 0.6}});
    ASSERT_EQ(whole.size(), pieces.size());
    for (size_t i = 0; i < whole.size(); ++i) ASSERT_NEAR(whole[i], pieces[i], 0.001) << i;
}

TEST_F(MixedSound, SlowMotionInShortPiecesHasNoGaps) {
    std::vector<AudioClip> pieces;
    for (int i = 0; i < 8; ++i) {
        pieces.push_back({.at = i * 0.125, .source_in = 1 + i * 0.025, .source_len = 0.025, .speed = 0.2});
        // At speed 0.2 each piece fills its 0.125 s. Without `seam` the speed would be raised to
        // 0.25, and the piece would end after 0.1 s.
        pieces.back().seam = true;
    }
    const auto samples = mix(pieces);
    ASSERT_GE(samples.size(), size_t(rate));
    // Windows of 20 ms hold about three waves, so a quiet one can only be a gap.
    for (size_t start = 0; start < size_t(rate); start += 960) {
        float most = 0;
        for (size_t i = start; i < start + 960; ++i) most = std::max(most, std::abs(samples[i]));
        EXPECT_GT(most, 0.1) << start / rate;
    }
}

TEST_F(MixedSound, FollowsAnyNumberOfGainPoints) {
    AudioClip clip = {.source_len = 3};
    // A point every 0.5 ms from 0.5 s to 2.5 s, rising from 0 to nearly 1 four times. Their
    // expression takes more than 100,000 characters, so this also tests the graph in a file.
    for (int i = 0; i <= 4000; ++i) clip.gain.push_back({0.5 + i * 0.0005, i % 1000 / 1000.0});
    const auto samples = mix({clip});
    const auto loudness = [&](double time) {
        float most = 0;
        // 10 ms contain a whole wave, so the largest sample divided by the tone's 0.8 gives the
        // volume.
        for (int i = 0; i < 480; ++i) most = std::max(most, std::abs(samples[size_t(time * rate) + i]));
        return most / 0.8F;
    };
    // Before the first point and after the last one, both 0, it has to stay silent.
    EXPECT_NEAR(loudness(0.2), 0, 0.01);
    EXPECT_NEAR(loudness(0.75), 0.5, 0.03);
    // The volume is 0.48 here and reaches 0.5 within the 10 ms, hence the wider tolerance.
    EXPECT_NEAR(loudness(2.24), 0.5, 0.03);
    EXPECT_NEAR(loudness(2.8), 0, 0.01);
}

}  // namespace
}  // namespace app
