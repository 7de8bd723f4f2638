// Tests the callback's output frame by frame, with different kinds of devices.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "editor_audio/device/test_device.h"
#include "editor_audio/mix/callback.h"

namespace app {
namespace {

using testing::Each;
using testing::FloatNear;

// The buffer merely views the frames, so `memory` shares the ownership of the vector and keeps
// them alive.
PcmBufferPtr sound(std::vector<PcmFrame> frames) {
    const auto held = std::make_shared<const std::vector<PcmFrame>>(std::move(frames));
    return std::make_shared<PcmBuffer>(PcmBuffer{.frames = *held, .memory = held});
}
PcmBufferPtr constant(float value, size_t length = 480'000) {
    return sound(std::vector<PcmFrame>(length, {value, value}));
}
// The value of each frame is its index.
PcmBufferPtr counting(size_t length) {
    std::vector<PcmFrame> frames(length);
    for (size_t i = 0; i < length; ++i) frames[i] = {float(i), -float(i)};
    return sound(std::move(frames));
}

std::vector<float> left(std::span<const PcmFrame> frames) {
    std::vector<float> samples;
    for (const PcmFrame& frame : frames) samples.push_back(frame.left);
    return samples;
}
// Renders a single voice from frame `first` of the timeline and returns the left channel. The zero
// means that no voice lacked its samples.
std::vector<float> render(PlayVoice voice, int64_t first, size_t count) {
    VoiceSet set(std::make_shared<VoiceList>(std::vector{std::move(voice)}));
    std::vector<PcmFrame> block(count);
    EXPECT_EQ(render_voices(set, first, block), 0u);
    return left(block);
}

TEST(Voices, FadeAndFollowTheirCurves) {
    const PcmBufferPtr one = constant(1);
    // A hard cut is ramped in steps of 1/145: frame 1000 has 1/145 and frame 1144 has 145/145.
    // After the end at 1500 the voice sounds on, falling from 144/145 to 1/145 at frame 1643. A
    // curve holds its first value before its first point, so at frame 500 the gain is 2 * 0.5 = 1.
    const struct {
        PlayVoice voice;
        int64_t frame;
        float expected;
    } cases[] = {
        // Hard cuts
        {{.pcm = one, .start = 1000, .length = 500}, 999, 0},
        {{.pcm = one, .start = 1000, .length = 500}, 1000, 1 / 145.f},
        {{.pcm = one, .start = 1000, .length = 500}, 1144, 1},
        {{.pcm = one, .start = 1000, .length = 500}, 1500, 144 / 145.f},
        {{.pcm = one, .start = 1000, .length = 500}, 1643, 1 / 145.f},
        {{.pcm = one, .start = 1000, .length = 500}, 1644, 0},
        // Fades
        {{.pcm = one, .length = 960, .fade_in = 480}, 0, 0},
        {{.pcm = one, .length = 960, .fade_in = 480}, 240, 0.5f},
        {{.pcm = one, .length = 960, .fade_in = 480}, 480, 1},
        {{.pcm = one, .length = 960, .fade_out = 480}, 720, 0.5f},
        {{.pcm = one, .length = 960, .fade_out = 480}, 960, 0},
        // Curves
        {{.gain_points = {{0, 0}, {48000, 1}}, .pcm = one, .length = 96000}, 24000, 0.5f},
        {{.gain_points = {{0, 0}, {48000, 1}}, .pcm = one, .length = 96000}, 50000, 1},
        {{.gain_points = {{1000, 2}, {2000, 1}}, .pcm = one, .length = 96000, .volume = 0.5f}, 500, 1},
        // Past the end of its sound
        {{.pcm = constant(1, 300), .length = 500}, 299, 1},
        {{.pcm = constant(1, 300), .length = 500}, 300, 0},
    };
    for (const auto& [voice, frame, expected] : cases) {
        // The result must not depend on where a block starts.
        EXPECT_NEAR(render(voice, frame, 1)[0], expected, 1e-5) << frame;
        // Starts 200 frames earlier, so index 200 is the same frame as above. For the cases at
        // frame 0, this also renders from a negative position.
        EXPECT_NEAR(render(voice, frame - 200, 256)[200], expected, 1e-5) << frame;
    }
}

TEST(Voices, PlayBackwardsAndAtAnyRate) {
    const PcmBufferPtr numbers = counting(3000);
    const PlayVoice backwards = {.pcm = numbers, .length = 4000, .source_offset = 1999, .reverse = true};
    // Source and timeline run against each other: frame 200 plays sample 1999 - 200 = 1799. Frame
    // 200 also lies behind the ramp of the hard cut at the start.
    EXPECT_THAT(render(backwards, 200, 3), testing::ElementsAre(1799, 1798, 1797));
    // Frame 1999 plays sample 0, whose value is 0, and frame 2000 would need a sample before the
    // first, which is silent.
    EXPECT_THAT(render(backwards, 1999, 2), testing::ElementsAre(0, 0));

    // At higher rates, the expected value is the mean of the samples passed over: at rate 2,
    // samples 1000 and 1001 give 1000.5, and at rate 4, samples 1000 to 1003 give 1001.5.
    // Backwards from position 1000, the first sample is 999.
    const struct {
        double position, rate;
        std::vector<float> expected;
    } cases[] = {
        {1000, 2, {1000.5, 1002.5, 1004.5}},
        {1000, 0.5, {1000, 1000, 1001, 1001}},
        {1000, 0.25, {1000, 1000.25, 1000.5, 1000, 1001}},
        {1000, -0.5, {999, 999, 998, 998}},
        {1000, -1, {999, 998}},
        {1000, 4, {1001.5, 1005.5}},
    };
    VoiceSet set(std::make_shared<VoiceList>(std::vector<PlayVoice>{{.pcm = numbers, .length = 3000}}));
    std::array<PcmFrame, rate_scratch_size> scratch;
    for (const auto& [position, rate, expected] : cases) {
        std::vector<PcmFrame> block(expected.size());
        render_voices_at_rate(set, position, rate, block, scratch);
        EXPECT_THAT(left(block), testing::Pointwise(FloatNear(0.001f), expected)) << rate;
    }
}

TEST(Voices, AreSilentWhileTheirSamplesAreNotInMemory) {
    PcmBuffer mapped = *constant(1);
    // For mapped sound, the voice may read just the ranges given in `windows`. None is set yet, so
    // the voice counts as starved and gives silence.
    mapped.is_mapped = true;
    const auto list = std::make_shared<VoiceList>(
        std::vector<PlayVoice>{{.pcm = std::make_shared<PcmBuffer>(mapped), .length = 48'000}});
    VoiceSet set(list);
    std::vector<PcmFrame> block(480);
    EXPECT_EQ(render_voices(set, 1000, block), 1u);
    EXPECT_THAT(left(block), Each(0.f));
    // Packs a range into one number, with its first frame in the upper 32 bits and its end in the
    // lower: 1000 to 2000.
    list->windows[0][1] = uint64_t(1000) << 32 | 2000;
    EXPECT_EQ(render_voices(set, 1000, block), 0u);
    // When its samples are back, the voice fades in over 480 frames instead of jumping in: 0 at
    // the start and 240 / 480 in the middle. The next block is at full volume.
    EXPECT_FLOAT_EQ(block[0].left, 0);
    EXPECT_FLOAT_EQ(block[240].left, 0.5f);
    EXPECT_EQ(render_voices(set, 1480, block), 0u);
    EXPECT_THAT(left(block), Each(1.f));
    EXPECT_EQ(render_voices(set, 1960, block), 1u);  // only partly in memory
}

TEST(Limiter, StaysBelowFullScaleAndLetsTheRestAlone) {
    Limiter limiter;
    std::vector<PcmFrame> mix(20'000, {0.5f, 0.5f});
    // Twice full scale, and with opposite signs, so that the limiter has to look at absolute
    // values.
    for (size_t i = 5000; i < 6000; ++i) mix[i] = {2, -2};
    limiter.process(mix);
    for (size_t i = 0; i < mix.size(); ++i) ASSERT_LE(std::abs(mix[i].right), 0.97001f) << i;
    // The first 240 frames come from the delay line, which starts out silent. The input's first
    // frame follows at index 240.
    EXPECT_EQ(mix[239].left, 0);
    EXPECT_EQ(mix[240].left, 0.5f);
    // The peak of 2 is multiplied by 0.97 / 2 = 0.485. The index includes the limiter's delay.
    EXPECT_NEAR(mix[5500 + 240].left, 0.97f, 1e-3);
    // Exactly equal, not just near: long after the peaks, the gain has to be 1 without any
    // rounding error left from the running sum.
    EXPECT_EQ(mix[19'000].left, 0.5f);
    for (size_t i = 241; i < mix.size(); ++i) {  // no jumps except the input's own
        // Here the input's own steps at 5000 and 6000 come out, 240 frames late.
        if (i == 5240 || i == 6240) continue;
        ASSERT_LT(std::abs(mix[i].left - mix[i - 1].left), 0.01f) << i;
    }
}

TEST(ResamplerTest, KeepsLevelAndPitch) {
    for (const uint32_t rate : {8000u, 44'100u, 96'000u, 192'000u}) {
        Resampler resampler(rate);
        // The step is the number of mixer frames per device frame, in fixed point with 32
        // fractional bits. For 96 kHz it is 0.5, stored as 2^31.
        EXPECT_EQ(resampler.step(), uint64_t(std::round(48'000.0 / rate * 0x1p32)));
        for (size_t phase = 0; phase <= Resampler::phases; phase += 64) {
            float sum = 0;
            for (const float tap : resampler.phase_taps(phase)) sum += tap;
            // Taps that add up to 1 leave a constant signal at its level, whatever the phase
            // between two frames.
            ASSERT_NEAR(sum, 1, 1e-5);
        }
        // Resamples a 1 kHz tone in pieces of varying size, and compares it with the exact values.
        const double step = 2 * M_PI * 1000 / mix_rate;
        // `frame` counts the input frames made so far, and `late` is the place in the input that
        // the first output frame of a piece belongs to.
        double frame = 0, late = 0;
        float worst = 0;
        std::vector<PcmFrame> input, output;
        // The pieces grow by one frame each time: 1, 2, 3 and so on, up to a tenth of a second in
        // all. State that isn't carried over correctly between calls would show up as a deviation.
        for (size_t piece = 1, done = 0; done < rate / 10; done += piece++) {
            // Has to be read before `needed` and the resampling, because it describes the next
            // output frame, and feeding the resampler moves that on.
            late = frame - resampler.delay();
            input.resize(resampler.needed(piece));
            for (PcmFrame& in : input) in.left = float(std::sin(step * frame++));
            output.resize(piece);
            resampler.resample_to_device(input, output);
            // Leaves out the beginning, where the filter still reaches back to before the start of
            // the tone.
            if (done > 100 * 4)
                worst = std::max(worst, std::abs(output[0].left - float(std::sin(step * late))));
        }
        EXPECT_LT(worst, 0.001f) << rate;
    }
}

// A callback on a test device, with one voice from 0 to 10 s.
struct Playing {
    // Opening the stream comes last, because the device calls the callback, which must be complete
    // by then.
    explicit Playing(DeviceFormat format = {}, PcmBufferPtr pcm = constant(0.5f))
        : device(format), callback(shared, format, voices(std::move(pcm))) {
        stream = *device.open(format, callback);
    }
    static VoiceListPtr voices(PcmBufferPtr pcm) {
        return std::make_shared<VoiceList>(
            std::vector<PlayVoice>{{.pcm = std::move(pcm), .length = 480'000, .fade_out = 1}});
    }
    void go(Transport transport) {
        transport.playing = true;
        shared.transport.write(transport);
    }

    // The order matters: the callback refers to `shared`, and the stream was opened with the
    // callback. Members are destroyed in reverse, so the stream goes first and `shared` last.
    AudioShared shared;
    TestDevice device;
    MixCallback callback;
    std::unique_ptr<OutputStream> stream;
};

TEST(Callback, WritesEveryFormat) {
    // Plays 100 ms and returns the last frame, which lies well behind the fade-in and the
    // limiter's delay.
    const auto last = [](DeviceFormat format, auto sample, PcmBufferPtr pcm) {
        Playing playing(format, std::move(pcm));
        playing.go({.epoch = 1, .end = 480'000});
        const auto samples = playing.device.play<decltype(sample)>(format.rate / 10);
        return std::vector(samples.end() - format.channels, samples.end());
    };
    using testing::ElementsAre;
    const PcmBufferPtr half = sound(std::vector<PcmFrame>(48'000, {0.5f, -0.25f}));
    EXPECT_THAT(last({.format = SampleFormat::F32}, 0.f, half), ElementsAre(0.5f, -0.25f));
    // 0.5 * 0x8000 = 0x4000, and -0.25 * 0x8000 = -0x2000.
    EXPECT_THAT(last({.format = SampleFormat::I16}, int16_t(), half), ElementsAre(0x4000, -0x2000));
    EXPECT_THAT(last({.format = SampleFormat::I32}, int32_t(), half), ElementsAre(0x4000'0000, -0x2000'0000));
    // The same values shifted by 0x8000. The third and fourth channels are silent, which is 0x8000
    // here.
    EXPECT_THAT(last({.channels = 4, .format = SampleFormat::U16}, uint16_t(), half),
                ElementsAre(0xc000, 0x6000, 0x8000, 0x8000));
    // A mono device gets the mean of both sides: (0.5 - 0.25) / 2 = 0.125.
    EXPECT_THAT(last({.channels = 1}, 0.f, half), ElementsAre(0.125f));
    EXPECT_THAT(last({.rate = 44'100}, 0.f, half),
                ElementsAre(FloatNear(0.5f, 1e-4), FloatNear(-0.25f, 1e-4)));
}

TEST(Callback, FollowsTheTransportInAnyBufferSize) {
    // 5000 is more than the callback mixes in one chunk, so that size also covers its loop.
    for (const size_t buffer : {1u, 37u, 480u, 5000u}) {
        Playing playing({}, counting(48'000));
        playing.device.buffer = buffer;
        // The samples are as large as their index. This brings the output down to a small fraction
        // of full scale.
        playing.shared.volume = 1e-5f;
        // Rounded down to whole buffers, so that the transport starts with the first frame of the
        // next one: for 37, these are 9990 frames.
        playing.device.play(10'000 / buffer * buffer);
        playing.go({.epoch = 1, .position = 1000, .end = 20'000});
        const auto heard = playing.device.play(3000);
        const PlaybackClock clock = playing.shared.clock.read();
        EXPECT_EQ(clock.epoch, 1u);
        EXPECT_EQ(clock.rate, 1);
        EXPECT_EQ(heard[0], 0);
        // The samples of both channels alternate, so frame n starts at index 2 * n.
        EXPECT_GT(heard[2 * 1500], 0);
        // The clock belongs to the start of the last buffer, which the limiter delays by 240 frames.
        const size_t begun = 2999 / buffer * buffer;
        // With buffers of 480 frames, the last one begins at 2880 and the clock shows 2640. With
        // 5000 there is one buffer, and the clock shows -240, as the sound isn't heard yet.
        EXPECT_EQ(clock.played, double(begun) - 240) << buffer;
    }
}

TEST(Callback, FadesWhereThePlayheadJumps) {
    Playing playing;
    playing.go({.epoch = 1, .end = 480'000});
    playing.device.play(4800);
    playing.go({.epoch = 2, .position = 96'000, .end = 480'000});
    auto heard = playing.device.play(4800);
    EXPECT_EQ(playing.shared.clock.read().epoch, 2u);
    EXPECT_NEAR(heard[2 * (240 + 240)], 0, 0.01);  // between the fades, after the limiter's delay
    // Compares samples of the same channel. A fade from 0.5 over 240 frames changes by about 0.002
    // per frame, so a jump would exceed the limit.
    for (size_t i = 2; i < heard.size(); ++i) ASSERT_LT(std::abs(heard[i] - heard[i - 2]), 0.004f);
    EXPECT_EQ(heard.back(), 0.5f);

    // Without `playing`, this is a stop, which fades out like a jump but doesn't come in again.
    playing.shared.transport.write({.epoch = 3});
    heard = playing.device.play(4800);
    EXPECT_EQ(heard[0], 0.5f);  // still from the limiter's buffer
    EXPECT_EQ(heard.back(), 0);
    playing.device.play(480);
    EXPECT_TRUE(playing.shared.idle);
}

TEST(Callback, EndsOrLoops) {
    Playing playing({}, sound(std::vector<PcmFrame>(480'000, {0.5f, 0.5f})));
    playing.go({.epoch = 1, .position = 1000, .end = 3000});
    auto heard = playing.device.play(4800);
    // The range lasts 2000 frames. Frame 1700 is 300 before its end, where the fade of 240 frames
    // hasn't begun.
    EXPECT_EQ(heard[2 * (1700 + 240)], 0.5f);
    EXPECT_NEAR(heard[2 * (1880 + 240)], 0.25f, 1e-5);  // 120 frames before its end
    EXPECT_EQ(heard[2 * (2000 + 240)], 0);
    playing.device.play(480);
    EXPECT_TRUE(playing.shared.clock.read().ended);
    EXPECT_TRUE(playing.shared.idle);

    playing.go({.epoch = 2, .position = 2500, .start = 1000, .end = 3000, .looped = true});
    heard = playing.device.play(48'000);
    const PlaybackClock clock = playing.shared.clock.read();
    EXPECT_FALSE(clock.ended);
    // The last buffer of 480 frames begins at 47'520, and the limiter's delay is taken off. The
    // count runs on although the loop is 2000 frames long.
    EXPECT_EQ(clock.played, 48'000 - 480 - 240);
    // After 500 frames the playhead is back at the loop's start, where the fade-in begins with
    // 1/240 rather than 0.
    EXPECT_NEAR(heard[2 * (500 + 240)], 0.5f / 240, 1e-4);
    EXPECT_EQ(heard[2 * (500 + 1000 + 240)], 0.5f);

    playing.go({.epoch = 3, .position = 5000, .rate = 5, .end = 480'000});
    heard = playing.device.play(4800);
    EXPECT_EQ(heard.back(), 0);  // too fast to be heard
    // The playhead moves on at its full rate even though nothing is heard.
    EXPECT_EQ(playing.shared.clock.read().rate, 5);
}

TEST(Callback, ComesInWhereALateTransportWouldBe) {
    Playing playing({}, constant(0.1f));
    constexpr int64_t ms = 1'000'000;
    playing.device.now = 1000 * ms;
    playing.device.latency = 20 * ms;
    playing.go({.epoch = 1, .end = 480'000, .anchor = 925 * ms});
    playing.device.play(480);
    // The transport is 75 ms late. The device adds 20 ms and the limiter 5 ms.
    const PlaybackClock clock = playing.shared.clock.read();
    EXPECT_EQ(clock.lead, 4800);
    // The lead is added to what has been played, so the late transport reads as if it had started
    // on time.
    EXPECT_EQ(clock.played, 4800 - 240);
    EXPECT_EQ(clock.heard_at, 1020 * ms);

    // The new sound could be heard after 20 ms of the device, 5 ms of fade-out and 5 ms of the
    // limiter. This is before the anchor, so there is no lead.
    playing.go({.epoch = 2, .end = 480'000, .anchor = playing.device.now + 120 * ms});
    // Two buffers, because the first still fades out the old transport and publishes its clock
    // before that.
    playing.device.play(960);
    EXPECT_EQ(playing.shared.clock.read().lead, 0);
}

TEST(Callback, ChangesVoicesAndVolumeWithoutClicks) {
    Playing playing;
    playing.go({.epoch = 1, .end = 480'000});
    playing.device.play(4800);
    // Hands the set over to the callback, which takes ownership when it empties `pending`.
    playing.shared.pending = new VoiceSet(Playing::voices(constant(0.25f)));
    auto heard = playing.device.play(4800);
    // The crossfade from 0.5 to 0.25 takes about 0.001 per frame.
    for (size_t i = 2; i < heard.size(); ++i) ASSERT_LT(std::abs(heard[i] - heard[i - 2]), 0.002f);
    EXPECT_EQ(heard.back(), 0.25f);
    EXPECT_TRUE(playing.shared.retired[0]);

    playing.shared.volume = 0;
    heard = playing.device.play(4800);
    // Volume falls by 1/960 per frame, so it is halved after 480. It is applied behind the
    // limiter, hence no 240 frames are added to the index.
    EXPECT_NEAR(heard[2 * 480], 0.125f, 0.001f);
    EXPECT_EQ(heard.back(), 0);
    // While no slot is free, the callback keeps its current voices.
    for (auto& slot : playing.shared.retired) {
        if (!slot) slot = new VoiceSet(Playing::voices(nullptr));
    }
    playing.shared.pending = new VoiceSet(Playing::voices(nullptr));
    playing.device.play(480);
    EXPECT_TRUE(playing.shared.pending);
    // Empties the slots, after which the waiting set is taken with the next buffer.
    playing.shared.free_retired();
    playing.device.play(480);
    EXPECT_FALSE(playing.shared.pending);
}

TEST(Callback, IsntSilencedByBadSamples) {
    std::vector<PcmFrame> frames(480'000, {0.5f, 0.5f});
    // Values that aren't finite, followed by finite ones near the largest float, which overflow as
    // soon as they are added up.
    frames[1000] = {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity()};
    frames[1001] = {3e38f, -3e38f};
    Playing playing({}, sound(frames));
    playing.go({.epoch = 1, .end = 480'000});
    const auto heard = playing.device.play(48'000);
    // NaN fails both comparisons, so this also shows that none gets through.
    EXPECT_THAT(heard, Each(testing::AllOf(testing::Ge(0.f), testing::Le(0.5f))));
    EXPECT_EQ(heard.back(), 0.5f);
}

TEST(Callback, CountsWhatGoesWrong) {
    Playing playing;
    // The first four calls aren't measured, so it takes more than four buffers to get a gap at
    // all.
    playing.device.play(480 * 6);
    EXPECT_EQ(playing.shared.late_callbacks, 0u);
    EXPECT_EQ(playing.shared.gap_max, 10'000'000);
    // Makes the next gap 10 + 7 = 17 ms, just above the limit of 16 ms for buffers of 10 ms.
    playing.device.now += 7'000'000;
    playing.device.play(480);
    EXPECT_EQ(playing.shared.late_callbacks, 1u);
    playing.device.make_trouble(StreamTrouble::Underrun);
    playing.device.make_trouble(StreamTrouble::Other);
    EXPECT_FALSE(playing.shared.reopen);
    playing.device.make_trouble(StreamTrouble::Lost);
    EXPECT_TRUE(playing.shared.reopen);
    // One of each kind. A lost device counts as neither.
    EXPECT_EQ(playing.shared.underruns + playing.shared.stream_errors, 2u);
}

}  // namespace
}  // namespace app
