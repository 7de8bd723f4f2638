/*
 * Plays 70 touching clips of one constant tone through the grouped mixing and then through the
 * final mix, and checks the decoded samples one by one. At a constant level, a gap, an overlap or
 * a fade at a seam shows as a value other than 0.5. Real files are written and read back, so the
 * test needs ffmpeg.
 */
#include "editor_render/sound.h"

#include <gmock/gmock.h>

#include <cstring>

#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;

class RenderedSound : public InFolder {
  protected:
    std::string run(ChildCommand command) {
        command.program = find_ffmpeg().value();
        command.output = true;
        const ChildRun run = run_child(std::move(command), 1 << 26).value();
        EXPECT_TRUE(run.exit.succeeded()) << run.exit.error_text;
        return run.output;
    }
};

// This many clips are mixed in groups. The change from one group to the next must not be audible.
TEST_F(RenderedSound, HasNoGapsBetweenGroups) {
    const std::string tone = folder / "tone.wav";
    run(ChildCommand().add({"-v", "error", "-f", "lavfi", "-i", "aevalsrc=0.5|0.5:s=48000:d=8", tone}));
    std::vector<ResolvedClip> clips;
    // Each clip starts where the one before it ends, both in the timeline and in the source, so
    // together they play the first 7 of the 8 seconds.
    for (int i = 0; i < 70; ++i)
        clips.push_back({{.at = i * 0.1, .source_in = i * 0.1, .source_len = 0.1}, tone});

    App app;
    const RenderEntry entry(app, {}, {});
    const auto mixes = premix_sound_groups(entry, find_ffmpeg().value(), folder, clips);
    ASSERT_TRUE(mixes) << mixes.error();
    // One group takes at most 64 clips, so 70 need a second file.
    ASSERT_EQ(mixes->size(), 2U);
    ChildCommand command;
    command.add({"-v", "error"});
    std::ranges::move(clip_input_args(*mixes), std::back_inserter(command.arguments));
    const std::string graph = build_audio_mix_filter(*mixes, 0, 0);
    command.add({"-filter_complex", graph, "-map", "[mix]", "-f", "f32le", "-"});
    const std::string bytes = run(std::move(command));
    std::vector<float> samples(bytes.size() / 4);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 4);
    // Two channels at 48,000 Hz give 96,000 values a second. This check also keeps the loop below
    // inside the vector.
    ASSERT_GT(samples.size(), 6.9 * 96'000);
    for (size_t i = 9600; i < size_t(6.9 * 96'000); ++i) ASSERT_NEAR(samples[i], 0.5, 0.01) << i;
}

}  // namespace
}  // namespace app
