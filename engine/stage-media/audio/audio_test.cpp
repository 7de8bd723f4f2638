/*
 * Checks that clips on a timeline come out as the right samples, and that sound effects do what
 * their numbers say. The Sound tests share a folder with an eight-second WAV file whose samples
 * follow a formula, so the right answer for any moment can be computed instead of recorded. A test
 * takes a clip of such a file, changes it, plans the mix and decodes stretches of it into
 * interleaved left and right samples. Tests make any further files themselves, so their order
 * doesn't matter. The AudioEffects tests need no files and pass frames straight through the
 * effects.
 */
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>

#include "stage-media/audio/plan.h"
#include "stage-media/audio/plan_clip.h"
#include "stage-media/test_media.h"

namespace stage {
namespace {

namespace fs = std::filesystem;
using testing::Contains;
using testing::HasSubstr;

// Turns seconds into sample positions. Many tests also write positions out, such as 24000 for half
// a second, so they hold at a rate of 48000.
constexpr int64_t seconds = sample_rate;

// Gives each sample a value that differs from its neighbours'.
float left_at(int64_t i) {
    // The factor is odd, so no value comes back within 65536 samples and a shift by even one
    // sample is noticed. Sample 0 is -1 and sample 1 is (7919 - 32768) / 32768, about -0.758. The
    // values are whole steps of 1/32768, so 16 bits hold them exactly. Outside the eight seconds
    // the answer is silence.
    return i < 0 || i >= 8 * seconds ? 0 : float((i * 7919 % 65536) - 32768) / 32768;
}
float right_at(int64_t i) {
    // Another factor than on the left, so that swapped or mixed channels are noticed too. Sample 1
    // is about 0.196 here.
    return i < 0 || i >= 8 * seconds ? 0 : float((i * 104729 % 65536) - 32768) / 32768;
}

// Writes the lowest byte first, as WAV files need. 48000 is BB80 in hex, so four bytes of it are
// 80 BB 00 00. Bits above the asked number of bytes are dropped.
std::string number(uint64_t value, int bytes) {
    std::string out;
    for (int i = 0; i < bytes; ++i) out += char(value >> 8 * i);
    return out;
}

// The 44-byte head of a WAV file with two channels of 16-bit PCM. The first size leaves out the 8
// bytes up to and including itself, hence 36 more than the samples. A frame takes 4 bytes, so the
// bytes per second are the rate times 4. That product wraps around in 32 bits for huge rates,
// which is well defined for unsigned numbers.
std::string wave_head(uint32_t rate, size_t bytes) {
    return "RIFF" + number(bytes + 36, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(2, 2) +
           number(rate, 4) + number(rate * 4, 4) + number(4, 2) + number(16, 2) + "data" + number(bytes, 4);
}

// Holds the shared folder and the short cuts for making a clip, planning it and reading it. They
// are static because the folder outlives the single test objects.
class Sound : public testing::Test {
  protected:
    // Runs once before the first test of the suite, as writing and encoding the files for each
    // test would take long.
    static void SetUpTestSuite() {
        folder = new TempMediaDir(test::temp_dir());
        std::string samples;
        for (int64_t i = 0; i < 8 * seconds; ++i) {
            // Multiplying by 32768 undoes the division in left_at and right_at without rounding.
            // The lowest sample, -1, becomes -32768 and is stored as 00 80.
            samples += number(uint16_t(int16_t(left_at(i) * 32768)), 2) +
                       number(uint16_t(int16_t(right_at(i) * 32768)), 2);
        }
        test::write(folder->path() / "a.wav", wave_head(48000, samples.size()) + samples);
        // FLAC loses nothing, so the same formula gives the expected samples for both files.
        test::run(fill("-i {} -c:a flac {}", (folder->path() / "a.wav").native(),
                       (folder->path() / "a.flac").native()));
    }
    static void TearDownTestSuite() { delete folder; }

    // A clip of the first eight seconds of a file with all else at its default. Tests with longer
    // or shorter needs change source_out afterwards.
    static TimelineClip clip(std::string name = "a.wav") {
        TimelineClip clip;
        clip.path = folder->path() / name;
        clip.source_out = 8;
        return clip;
    }
    // Plans a mix of one track with these clips. Tests of refused clips call plan_audio_mix
    // themselves, because here an error counts as a failure.
    static AudioMixPlan plan(std::vector<TimelineClip> clips) {
        auto plan = plan_audio_mix(test::ffmpeg(), {{{std::move(clips)}}});
        EXPECT_TRUE(plan) << test::error_text(plan);
        return std::move(*plan);
    }
    // Reads count frames from the given position on. Frame i lies at 2i (left) and 2i + 1 (right).
    // The plan isn't const: decoding goes on from where the last call stopped, and that is why
    // tests read one plan several times.
    static std::vector<float> render(AudioMixPlan& plan, int64_t first, int64_t count) {
        std::vector<float> frames(size_t(count * 2));
        auto peak = decode_audio_pcm(plan, first, frames);
        EXPECT_TRUE(peak) << test::error_text(peak);
        return frames;
    }
    static TempMediaDir* folder;
};
TempMediaDir* Sound::folder = nullptr;

// One way to change a clip, and a formula for what should then be heard.
struct Expected {
    std::string name;
    std::function<void(TimelineClip&)> change;
    std::function<PcmFrame(int64_t)> frame;  // the expected frame at a time in the timeline
};

PcmFrame both(double left, double right) {
    return {float(left), float(right)};
}
// The frame of the file at this sample, or silence outside the file.
PcmFrame source(int64_t i, double gain = 1) {
    return both(left_at(i) * gain, right_at(i) * gain);
}

// A stretch without a loop. The first three values are the loop switch and the loop's start and
// end in the source, which the "looped" case fills in. A source end before its start plays
// backwards.
TimeSegment piece(double doc_start, double doc_end, double src_start, double src_end) {
    return {false, 0, 0, doc_start, doc_end, src_start, src_end};
}

// Reads each clip first in order and then at random positions. Both must return the same samples.
TEST_F(Sound, IsExactToTheSample) {
    // The positions follow from the seconds. "placed" starts at 0.5 s = 24000, lasts 4 - 1.25 =
    // 2.75 s = 132000 frames and reads from 1.25 s = 60000. In "panned" the sound moves to the
    // right, so the left side falls to 0.5 x (1 - 0.25) = 0.375 while the right keeps the volume
    // of 0.5.
    Expected cases[] = {
        {"plain", [](TimelineClip&) {}, [](int64_t i) { return source(i); }},
        {"placed", [](TimelineClip& c) { c.start = 0.5, c.source_in = 1.25, c.source_out = 4; },
         [](int64_t i) { return i < 24000 || i >= 24000 + 132000 ? PcmFrame{} : source(i - 24000 + 60000); }},
        {"begun before", [](TimelineClip& c) { c.start = -3; },
         [](int64_t i) { return source(i + 3 * seconds); }},
        {"backwards", [](TimelineClip& c) { c.reverse = true; },
         [](int64_t i) { return source(8 * seconds - 1 - i); }},
        {"twice as fast", [](TimelineClip& c) { c.speed = 2; }, [](int64_t i) { return source(2 * i); }},
        {"half as fast", [](TimelineClip& c) { c.speed = 0.5, c.source_in = 1; },
         [](int64_t i) {
             // At half speed, odd frames fall between two source samples and must be their
             // average. Frame 3 gives at = 48001 and next = 0.5, so half of 48001 and half of
             // 48002.
             int64_t at = i / 2 + seconds;
             double next = i % 2 * 0.5;
             return both(left_at(at) * (1 - next) + left_at(at + 1) * next,
                         right_at(at) * (1 - next) + right_at(at + 1) * next);
         }},
        {"panned", [](TimelineClip& c) { c.pan = 0.25, c.volume = 0.5; },
         [](int64_t i) { return both(left_at(i) * 0.375, right_at(i) * 0.5); }},
        {"faded", [](TimelineClip& c) { c.fade_in = 2, c.fade_out = 4; },
         [](int64_t i) {
             // The fade in reaches 1 after 2 s, so frame 48000 has a gain of 0.5. The fade out
             // counts back from the last sample, which is itself silent. The smallest of the three
             // wins.
             double gain =
                 std::min({1., double(i) / (2. * seconds), double(8 * seconds - 1 - i) / (4. * seconds)});
             return source(i, std::max(gain, 0.));
         }},
        {"with a curve",
         [](TimelineClip& c) {
             // Points of time and volume: 0.5 at 1 s, then 1 at 3 s.
             c.volume_curve = {{1, 0.5}, {3, 1}};
         },
         [](int64_t i) {
             // The volume is a straight line between the points, so it is 0.5 + 48000 / 192000 =
             // 0.75 at 2 s. Clamping keeps the first value before 1 s and the last one after 3 s.
             return source(i, std::clamp(0.5 + double(i - seconds) / (4. * seconds), 0.5, 1.));
         }},
        {"mapped",
         [](TimelineClip& c) {
             // Two stretches with a silent gap from 1 s to 2 s. The second plays its source
             // backwards, from 5 s to 4 s.
             c.time_map = {piece(0, 1, 2, 3), piece(2, 3, 5, 4)};
         },
         [](int64_t i) {
             // The backward stretch begins on the sample at 5 s itself, while a reversed clip
             // begins on the one before its end.
             if (i >= 2 * seconds)
                 return i < 3 * seconds ? source(5 * seconds - (i - 2 * seconds)) : PcmFrame{};
             return i < seconds ? source(2 * seconds + i) : PcmFrame{};
         }},
        {"looped",
         [](TimelineClip& c) {
             // Loops over the source from 1 s to 1.5 s, which is 24000 samples. The stretch starts
             // at 0.75 s, before the loop, and this wraps to 1.25 s. So frame 0 is source sample
             // 60000 and frame 12000 is back at 48000.
             c.time_map = {{true, 1, 1.5, 0, 6, 0.75, 6.75}};
         },
         [](int64_t i) { return i < 6 * seconds ? source(seconds + (i + 12000) % 24000) : PcmFrame{}; }},
        {"muted", [](TimelineClip& c) { c.muted = true; }, [](int64_t) { return PcmFrame{}; }},
        {"shorter than asked", [](TimelineClip& c) { c.source_in = 7, c.source_out = 20; },
         [](int64_t i) { return source(i + 7 * seconds); }},
    };
    test::each_at_once(cases, [](const Expected& c) {
        for (std::string name : {"a.wav", "a.flac"}) {
            if (name == "a.flac" && c.name != "plain" && c.name != "looped")
                continue;  // can only be read from the start
            SCOPED_TRACE(c.name + " " + name);
            TimelineClip changed = clip(name);
            c.change(changed);
            AudioMixPlan mix = plan({changed});
            // The second and third reads step back by 1000 frames, the later ones jump far in both
            // directions. The one at 2 s - 50 runs across the edge where the second stretch of
            // "mapped" begins, and the last repeats the first.
            std::vector<int64_t> places = {
                0, 4000, 8000, 5 * seconds, 100, 7 * seconds + 40000, 2 * seconds - 50, 0};
            for (int64_t first : places) {
                std::vector<float> frames = render(mix, first, 5000);
                double error = 0;
                for (int64_t i = 0; i < 5000; ++i) {
                    PcmFrame expected = c.frame(first + i);
                    error = std::max({error, std::abs(double(frames[size_t(i * 2)]) - expected.left),
                                      std::abs(double(frames[size_t(i * 2 + 1)]) - expected.right)});
                }
                // A step of a 16-bit sample is about 3e-5, so this allows for the rounding of
                // floats but not for a wrong sample.
                ASSERT_LE(error, 1e-6) << first;
            }
        }
    });
}

TEST_F(Sound, LongFilmsSoundAgainFromTheirStart) {
    // Loops the input once more, which makes a file of 16 seconds.
    test::run(fill("-stream_loop 1 -i {} {}", (folder->path() / "a.wav").native(),
                   (folder->path() / "long.wav").native()));
    TimelineClip twice = clip("long.wav");
    twice.source_out = 16;
    AudioMixPlan mix = plan({twice});
    const auto begun = render(mix, 0, 4800);
    // Plays on for 14 seconds, so that the start lies far behind. Reading it again must give the
    // very same samples.
    for (int64_t second = 0; second < 14; ++second) render(mix, second * 48000, 48000);
    EXPECT_EQ(render(mix, 0, 4800), begun);
}

TEST_F(Sound, TracksAddUpAndPeakIsSeenBeforeClipping) {
    // The first track has two clips and a volume of 0.5, the second has one clip at 1, and the
    // last number is the volume of the whole mix.
    AudioMixRequest request{{{{clip(), clip()}, 0.5}, {{clip()}, 1}}, 2};
    AudioMixPlan mix = *plan_audio_mix(test::ffmpeg(), request);
    std::vector<float> frames(200);
    // The peak is measured on the sum before it is limited to -1 and 1, while the frames hold the
    // limited values.
    double peak = *decode_audio_pcm(mix, 1000, frames), loudest = 0;
    for (int64_t i = 0; i < 100; ++i) {
        double sum = 4. * left_at(1000 + i);  // (0.5 + 0.5 + 1) x 2
        EXPECT_FLOAT_EQ(frames[size_t(i * 2)], float(std::clamp(sum, -1., 1.)));
        // The peak covers both channels, so the right one counts here although its samples aren't
        // compared.
        loudest = std::max({loudest, std::abs(sum), std::abs(4. * right_at(1000 + i))});
    }
    EXPECT_DOUBLE_EQ(peak, loudest);
    // Without this, the test could pass on sound that never needed limiting.
    EXPECT_GT(peak, 1);
    // A position of 2^52 frames must give an error and not a silent stretch.
    EXPECT_THAT(test::error_text(decode_audio_pcm(mix, int64_t(1) << 52, frames)),
                HasSubstr("소리 설정 오류: 출력 표본 범위"));
}

// Such files play up to where they break off, or on after a damaged place, as in any player.
TEST_F(Sound, PlaysWhatIsThere) {
    std::string whole = test::read(folder->path() / "a.wav"), flac = test::read(folder->path() / "a.flac");
    test::run(fill("-i {} {}", (folder->path() / "a.wav").native(), (folder->path() / "a.mp3").native()));
    const std::string mp3 = test::read(folder->path() / "a.mp3");
    // The cuts fall inside a frame on purpose. half.wav keeps 768023 bytes, of which 767979 are
    // samples, and that leaves 3 bytes of a frame that takes 4. last.wav lacks the last byte of
    // its last frame.
    const struct {
        std::string name, bytes;
        double lasts;  // seconds
    } cases[] = {{"half.wav", whole.substr(0, whole.size() / 2 + 1), 4},
                 {"last.wav", whole.substr(0, whole.size() - 1), 8},
                 {"half.flac", flac.substr(0, flac.size() / 2), 4},
                 {"half.mp3", mp3.substr(0, mp3.size() / 2), 4},
                 {"junk.mp3", mp3 + std::string(5000, 'x'), 8}};
    for (const auto& [name, bytes, lasts] : cases) {
        SCOPED_TRACE(name);
        test::write(folder->path() / name, bytes);
        EXPECT_TRUE(check_sound(test::ffmpeg(), folder->path() / name));
        AudioMixPlan mix = plan({clip(name)});
        // Asks for the full eight seconds even where the file has four. The missing part has to
        // come out as silence and not as an error.
        const std::vector<float> frames = render(mix, 0, 8 * seconds);
        // Searches from the end for the last sample that isn't 0. The distance to rend counts the
        // values up to and including it, 96000 for a second of two channels.
        const auto last = std::find_if(frames.rbegin(), frames.rend(), [](float v) { return v != 0; });
        EXPECT_NEAR(double(frames.rend() - last) / (2. * seconds), lasts, 0.2);
    }
}

TEST_F(Sound, RefusesWhatNobodyCanHear) {
    const std::string samples(20000, 'x');
    // The first file has 20000 / 4 = 5000 frames at one a second. At 48000 a second that would be
    // 240 million frames, or 1.92 GB as pairs of floats.
    const std::pair<std::string, std::string> cases[] = {
        {"slow.wav", wave_head(1, samples.size()) + samples},  // would become gigabytes
        {"still.wav", wave_head(0, samples.size()) + samples},
        {"fast.wav", wave_head(4'294'967'295, samples.size()) + samples},
        {"noise.mp3", samples}};
    for (const auto& [name, bytes] : cases) {
        test::write(folder->path() / name, bytes);
        // Both the check of a file and the planning of a mix must refuse it, and the message must
        // name the file.
        EXPECT_THAT(test::error_text(check_sound(test::ffmpeg(), folder->path() / name)), HasSubstr(name));
        EXPECT_THAT(test::error_text(plan_audio_mix(test::ffmpeg(), {{{{clip(name)}}}})), HasSubstr(name));
    }
}

// A tone must keep its pitch and loudness at any speed, and jumping must give the same sound as playing on.
TEST_F(Sound, StretchedSoundKeepsItsPitch) {
    // ffmpeg's sine has an amplitude of 1/8, which volume=8 raises to 1. Spreading mono over two
    // channels then lowers it to √2/2, about 0.707, the loudness expected below.
    test::make(*folder, "tone.wav",
               "-f lavfi -i sine=frequency=440:sample_rate=48000:duration=6 -af volume=8 -ac 2");
    test::each_at_once(std::array{0.5, 1.5, 3., -0.75}, [](double speed) {
        SCOPED_TRACE(speed);
        TimelineClip tone = clip("tone.wav");
        tone.preserve_pitch = true;
        tone.source_out = 6;
        // As long as six seconds of source last at this speed, but at most four. Speed 3 gives 2
        // s. Speed -0.75 gives 4 s, which play the source from 6 s back to 3 s.
        double length = std::min(6 / std::abs(speed), 4.);
        tone.time_map = {speed > 0 ? piece(0, length, 0, length * speed)
                                   : piece(0, length, 6, 6 + length * speed)};
        AudioMixPlan mix = plan({tone});
        std::vector<float> frames = render(mix, 0, int64_t(length * seconds));
        int crossings = 0;
        double loudness = 0;
        // Leaves out a tenth of a second at both ends, where the stretching starts and stops.
        size_t from = size_t(0.1 * seconds), to = size_t((length - 0.1) * seconds);
        for (size_t i = from; i < to; ++i) {
            // A tone rises through zero once a period, so the crossings in a second are its
            // frequency.
            crossings += frames[i * 2] < 0 && frames[i * 2 + 2] >= 0;
            loudness += frames[i * 2] * frames[i * 2];
        }
        EXPECT_NEAR(crossings / (length - 0.2), 440, 4);
        // The mean square of a sine is half of its squared amplitude, so doubling it before the
        // root gives the amplitude.
        EXPECT_NEAR(std::sqrt(2 * loudness / double(to - from)), std::numbers::sqrt2 / 2, 0.02);
        // A second plan has nothing left over from the first read. Its jump to frame 60000 must
        // match value 120000 of the whole sound exactly.
        AudioMixPlan other = plan({tone});
        std::vector<float> jumped = render(other, 60000, 100);
        EXPECT_TRUE(std::equal(jumped.begin(), jumped.end(), frames.begin() + 120000));
    });
}

// Each piece of 10 ms is fitted to the one before, even if that comes from another part of the source.
TEST_F(Sound, StretchedPartsDontDependOnTheWayThere) {
    TimelineClip changed = clip();
    changed.preserve_pitch = true;
    // The first stretch runs at (7.6 - 5) / 1.3 = 2 times the speed, the second at 1.2 times and
    // backwards, with a gap of 0.2 s between them.
    changed.time_map = {piece(0, 1.3, 5, 7.6), piece(1.5, 3, 3, 1.2)};
    AudioMixPlan played = plan({changed}), jumped = plan({changed});
    std::vector<float> whole = render(played, 0, 3 * seconds);
    // The first read starts a tenth of a second into the second stretch, with nothing played
    // before it. The next goes back and crosses the end of the first stretch at 1.3 s.
    for (int64_t first : {int64_t(1.6 * seconds), int64_t(1.25 * seconds)}) {
        std::vector<float> part = render(jumped, first, 9000);
        EXPECT_TRUE(std::equal(part.begin(), part.end(), whole.begin() + first * 2)) << first;
    }
}

// Sound that starts before or after the picture must stay in step with it.
TEST_F(Sound, StaysInStepWithThePicture) {
    std::string sound = (folder->path() / "a.wav").native();
    // The delay says how many frames the sound starts after the picture, and is negative if it
    // starts before.
    struct {
        std::string name, arguments;
        int64_t delay;
    } cases[] = {{"late.mkv", "-itsoffset 0.5 -i " + sound, 24000}, {"early.mkv", "-i " + sound, -24000}};
    for (const auto& [name, arguments, delay] : cases) {
        SCOPED_TRACE(name);
        // Both codecs lose nothing, so the samples can be compared with the formula.
        std::string film =
            "-f lavfi -i color=s=64x48:r=10:d=4 " + arguments + " -map 0 -map 1 -c:v ffv1 -c:a pcm_s16le";
        // An offset applies to the input that follows it. Put in front of the picture, it delays
        // the picture, which makes the sound early.
        if (delay < 0) film = "-itsoffset 0.5 " + film;
        test::make(*folder, name, film);
        AudioMixPlan mix = plan({clip(name)});
        std::vector<float> frames = render(mix, 0, 50000);
        // In the late film, 0 and 23999 are still silent and 24000 is the first sample of the
        // sound. In the early film, the sound begins with its sample 24000.
        for (int64_t i : {0, 23999, 24000, 30000})
            EXPECT_FLOAT_EQ(frames[size_t(i * 2)], left_at(i - delay)) << i;
    }
}

TEST_F(Sound, AsksFfmpegForWhatItNeeds) {
    // Returns the arguments for ffmpeg after a change to the planned clip. The change comes after
    // planning, so a test can set what planning would work out itself, such as seekable and delay.
    auto arguments = [&](std::function<void(PlanClip&)> change, int64_t first) {
        TimelineClip base = clip();
        base.preserve_pitch = true;
        AudioMixPlan mix = plan({base});
        change(mix.clips[0]);
        return plan_pcm_request(test::ffmpeg(), mix.clips[0], first)->command.arguments;
    };
    auto jump = arguments([](PlanClip&) {}, 10 * seconds);
    EXPECT_THAT(jump, Contains("8"));  // one second early, plus another to settle
    // The first cut drops the second that was read to settle. Ends count from where each part
    // begins: the clip ends at 8 s, which is 0 after the seek to 8 s and -48000 samples after 9 s.
    EXPECT_THAT(
        jump,
        Contains(
            "aresample=48000,atrim=start_sample=48000:end_sample=0,asetpts=N/SR/TB,atrim=end_sample=-48000"));
    // A step of atempo stays between 0.5 and 2 here, so a speed of 3 is split into 2 x 1.5.
    auto fast = arguments([](PlanClip& c) { c.clip.speed = 3, c.seekable = false; }, 0);
    EXPECT_THAT(fast, Contains(HasSubstr(",atempo=2,atempo=1.5,atrim=")));
    // 0.5 x 0.5 x 0.8 makes 0.2. The delay of 0.5 s is stretched along with the sound: 0.5 / 0.2 =
    // 2.5 s, or 120000 samples.
    auto slow = arguments([](PlanClip& c) { c.clip.speed = 0.2, c.delay = 0.5, c.seekable = false; }, 0);
    EXPECT_THAT(slow, Contains(HasSubstr(",atempo=0.5,atempo=0.5,atempo=0.8,adelay=120000S:all=1,atrim=")));
}

TEST_F(Sound, RefusesWhatCantBePlayed) {
    // Several values lie just outside their limit, such as a volume of 16.0001. A muted clip must
    // still name a file that exists, although nobody would hear it.
    struct {
        std::function<void(TimelineClip&)> change;
        std::string text;
    } cases[] = {
        {[](TimelineClip& c) { c.source_in = -1; }, "원본 구간, 빠르기 또는 좌우 위치"},
        {[](TimelineClip& c) { c.speed = 0.0099; }, "원본 구간, 빠르기 또는 좌우 위치"},
        {[](TimelineClip& c) { c.pan = NAN; }, "원본 구간, 빠르기 또는 좌우 위치"},
        {[](TimelineClip& c) { c.volume = 16.0001; }, "음량은 0~16"},
        {[](TimelineClip& c) { c.start = 1e12; }, "유효한 표본 시각이 필요하다"},
        {[](TimelineClip& c) { c.time_map = {piece(0, 1, 0, 1)}, c.reverse = true; },
         "시간 대응과 speed/reverse 중 하나만 지정한다"},
        {[](TimelineClip& c) {
             // The second stretch starts one sample before the first ends, the smallest possible
             // overlap.
             c.time_map = {piece(0, 1, 0, 1), piece(47999 / 48000., 2, 0, 1)};
         },
         "겹친 시간 대응 또는 반복 없는 음수 원본 시각"},
        {[](TimelineClip& c) { c.time_map = {piece(1, 1, 0, 1)}; }, "한 표본 이상의 양의 시간 구간"},
        {[](TimelineClip& c) { c.fade_in = -1; }, "페이드 길이"},
        {[](TimelineClip& c) {
             // Two points at the same time would leave the volume there undecided.
             c.volume_curve = {{1, 1}, {1, 1}};
         },
         "음량 표본 시각은 0 이상이며 증가해야 한다"},
        {[](TimelineClip& c) {
             // 24000 Hz is half of the sample rate, the first frequency that is too high for a
             // filter.
             c.effects = {{AudioEffectKind::LowPass, 24000}};
         },
         "소리 효과 인자 24000: 1~23999 필요"},
        {[](TimelineClip& c) { c.muted = true, c.path += "x"; }, "파일을 찾을 수 없다: "},
        {[](TimelineClip& c) { c.stream = 1; }, "소리 트랙이 없거나 손상됐다 ("},
    };
    for (const auto& [change, text] : cases) {
        TimelineClip changed = clip();
        change(changed);
        EXPECT_THAT(test::error_text(plan_audio_mix(test::ffmpeg(), {{{{changed}}}})), HasSubstr(text));
    }
}

// Other tracks of the file don't speak for the one that is played.
TEST_F(Sound, NamesTheTrackThatCantBePlayed) {
    // 64 bytes are 16 frames, or two seconds at a rate of 8.
    test::write(folder->path() / "slow.wav", wave_head(8, 64) + std::string(64, '\0'));
    const std::string& in = folder->path().native();
    // Copies both tracks without encoding them again, so the rate of 8 stays in the film.
    test::run(fill("-i {}/slow.wav -i {}/a.wav -map 0 -map 1 -c copy {}/two.mkv", in, in, in));
    TimelineClip first = clip("two.mkv"), second = first;
    second.stream = 1;
    EXPECT_THAT(test::error_text(plan_audio_mix(test::ffmpeg(), {{{{first}}}})),
                HasSubstr("two.mkv 트랙 0): 표본율이 너무 낮다"));
    // The same file plays if the other track is chosen, so the refusal belongs to the track and
    // not to the file.
    EXPECT_EQ(test::error_text(plan_audio_mix(test::ffmpeg(), {{{{second}}}})), "no error");
}

// Returns the largest value that a tone reaches once the effect has settled.
double response(const AudioEffectSpec& spec, double hertz) {
    std::vector<AudioEffect> effects = *build_clip_effects({&spec, 1});
    // Two seconds of a tone with amplitude 1. The first is for settling and only the second is
    // measured.
    std::vector<StereoFrame> frames(2 * sample_rate);
    for (size_t i = 0; i < frames.size(); ++i) {
        frames[i].left = frames[i].right = std::sin(2 * std::numbers::pi * hertz * double(i) / sample_rate);
    }
    apply_effects(effects, frames);
    double loudest = 0;
    for (size_t i = sample_rate; i < frames.size(); ++i) loudest = std::max(loudest, frames[i].left);
    // In decibels against the tone that went in, so an unchanged tone gives 0 and half of it about
    // -6.
    return 20 * std::log10(loudest);
}

TEST(AudioEffects, FiltersChangeTheirPartOfTheSound) {
    using enum AudioEffectKind;
    // At its own frequency a shelf has half of its decibels, 6 of 12, and a pass filter has lost
    // 3. The high pass falls by 12 dB an octave: 50 Hz is 4.3 octaves below 1000 Hz, which makes
    // -52. A peak of 0 dB must change nothing.
    struct {
        AudioEffectSpec spec;
        double low, middle, high;  // in decibels, at 50, 1000 and 15000 Hz
    } cases[] = {
        {{LowShelf, 1000, 12}, 12, 6, 0}, {{HighShelf, 1000, -12}, 0, -6, -12},
        {{HighPass, 1000}, -52, -3, 0},   {{LowPass, 1000}, 0, -3, -55},
        {{Peaking, 1000, 2, 9}, 0, 9, 0}, {{Peaking, 1000, 2, 0}, 0, 0, 0},
    };
    for (const auto& [spec, low, middle, high] : cases) {
        SCOPED_TRACE(int(spec.kind));
        EXPECT_NEAR(response(spec, 50), low, 0.5);
        EXPECT_NEAR(response(spec, 1000), middle, 0.1);
        EXPECT_NEAR(response(spec, 15000), high, 2);
    }
}

// Sends a single click through the effect, in pieces of varying size.
std::vector<StereoFrame> click(const AudioEffectSpec& spec, size_t count) {
    std::vector<AudioEffect> effects = *build_clip_effects({&spec, 1});
    std::vector<StereoFrame> frames(count);
    // The sides differ so that a mix-up of the channels shows.
    frames[0] = {1, 0.5};
    // Effects have to carry their state from one piece to the next. 240001 frames make 240 pieces
    // of 1000 and a last one of a single frame.
    for (size_t at = 0; at < count; at += 1000)
        apply_effects(effects, std::span(frames).subspan(at, std::min<size_t>(1000, count - at)));
    return frames;
}

TEST(AudioEffects, DelaysComeBackWhenTheyShould) {
    using enum AudioEffectKind;
    // 0.001 s is 48 frames. The echo there has a quarter of the click, 0.25 on the left and 0.125
    // on the right, and frame 96 is silent because the echo isn't repeated.
    auto echo = click({Echo, 0.001, 0.25}, 200);
    EXPECT_EQ(echo[48].left, 0.25);
    EXPECT_EQ(echo[48].right, 0.125);
    EXPECT_EQ(echo[96].left, 0);
    // A delay of 5 s is 240000 frames, far longer than a piece.
    EXPECT_EQ(click({Echo, 5, 1}, 240001)[240000].left, 1);

    // How many frames later a click is repeated, and the loudness of the original and of all repeats
    // together.
    struct {
        AudioEffectSpec spec;
        double first, direct, delayed;
    } swings[] = {
        {{Chorus, 1, 1}, 1080, 1, 0.5}, {{Vibrato, 1, 1}, 121, 0, 1}, {{Flanger, 1, 0.5}, 73, 1, 0.35}};
    for (const auto& [spec, first, direct, delayed] : swings) {
        SCOPED_TRACE(int(spec.kind));
        auto frames = click(spec, 2000);
        EXPECT_EQ(frames[0].left, direct);
        double sum = 0, center = 0;
        // The delay swings and can fall between two samples, which spreads a repeat over its
        // neighbours. So this adds up the values and finds their middle, weighted by loudness.
        for (size_t i = 1; i < size_t(first * 1.5); ++i)
            sum += frames[i].left, center += double(i) * frames[i].left;
        EXPECT_NEAR(sum, delayed, 0.05);
        EXPECT_NEAR(center / sum, first, first * 0.1);
    }

    auto hall = click({Reverb, 1, 0.5}, 72000);
    EXPECT_EQ(hall[0].left, 1);
    EXPECT_EQ(hall[1].left, 0);
    // The energy of a quarter of a second in decibels. The values are already squared, hence 10
    // and not 20.
    auto energy = [&](size_t from) {
        double sum = 0;
        for (size_t i = from; i < from + 12000; ++i) sum += hall[i].left * hall[i].left;
        return 10 * std::log10(sum);
    };
    // Reverb time is the time in which sound falls by 60 dB. The two stretches start 48000 frames
    // apart, the one second that was asked for.
    EXPECT_NEAR(energy(12000) - energy(60000), 60, 4);  // one second later
}

TEST(AudioEffects, TremoloAndMatrix) {
    using enum AudioEffectKind;
    // A constant input, so that the output shows the gain of the effect directly.
    auto run = [](AudioEffectSpec spec) {
        std::vector<AudioEffect> effects = *build_clip_effects({&spec, 1});
        std::vector<StereoFrame> frames(sample_rate, {1, 0.5});
        apply_effects(effects, frames);
        return frames;
    };
    // At one swing a second, the gain starts in the middle, reaches 0 after a quarter and 1 after
    // three quarters.
    auto swinging = run({Tremolo, 1, 1});
    EXPECT_DOUBLE_EQ(swinging[0].left, 0.5);
    EXPECT_NEAR(swinging[12000].left, 0, 1e-9);
    EXPECT_NEAR(swinging[36000].left, 1, 1e-9);
    // With a depth of 0 the sound stays as it is, even where the swing is lowest.
    EXPECT_EQ(run({Tremolo, 1, 0})[12000].left, 1);
    // This matrix swaps the channels: left becomes 0 x 1 + 1 x 0.5 = 0.5.
    EXPECT_EQ(run({ChannelMatrix, 0, 1, 1, 0})[0].left, 0.5);
    // A kind made from a bare number must act as a matrix too: right becomes 0.5 x 1 + 2 x 0.5 =
    // 1.5.
    EXPECT_EQ(run({AudioEffectKind(99), 1, 0, 0.5, 2})[0].right, 1.5);
}

}  // namespace
}  // namespace stage
