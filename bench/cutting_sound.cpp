// link: editor_audio editor_speech
// Measures the sound of cut films: the audio callback, a change, the cache and finding beats.
#include "base/message.h"
#include "best_time.h"
#include "editor_audio/device/test_device.h"
#include "editor_audio/engine.h"
#include "editor_audio/mix/callback.h"
#include "editor_speech/beats.h"
#include "editor_speech/sound.h"
#include "ffmpeg.h"
#include "media/library.h"
#include "stage-media/temp_dir.h"
#include "system/tools.h"

using namespace app;
namespace fs = std::filesystem;

namespace {

// Returns whether the ratio keeps to its limit, which main turns into the exit code. A ratio equal
// to the limit passes.
bool report(const char* what, double ratio, double most) {
    std::printf("%s: %.3f (at most %g)\n", what, ratio, most);
    return ratio <= most;
}

// Of 1,000 voices, 64 play at any time. Each has fades and a volume curve.
bool mix_voices() {
    // A voice lasts 10 seconds and a new one starts every 64th of that, about 0.16 seconds, so 64
    // overlap once the first 10 seconds are over.
    constexpr int64_t length = 10 * mix_rate, step = length / 64;
    // All voices play this one buffer. Handing over the shared pointer as its memory keeps the
    // samples alive as long as the buffer.
    const auto samples = std::make_shared<std::vector<PcmFrame>>(length, PcmFrame{0.01f, 0.01f});
    const auto pcm = std::make_shared<PcmBuffer>(PcmBuffer{.frames = *samples, .memory = samples});
    std::vector<PlayVoice> voices;
    for (int i = 0; i < 1000; ++i) {
        voices.push_back(
            {.gain_points = {{0, 1}, {length, 0.5f}}, .pcm = pcm, .start = i * step, .length = length});
    }
    AudioShared shared;
    TestDevice device;
    MixCallback callback(shared, device.format, std::make_shared<VoiceList>(std::move(voices)));
    const auto stream = *device.open(device.format, callback);
    // Starts at 20 seconds, past the stretch where fewer than 64 voices have begun, and ends one
    // step after the last voice starts, before the overlap thins out.
    shared.transport.write({.epoch = 1, .position = 20 * mix_rate, .end = 1000 * step, .playing = true});
    const double ms = best_time([&] { return device.play(mix_rate).empty(); });
    // A run plays one second of sound, so dividing by 1,000 ms gives the share of real time: 0.05
    // allows 50 ms.
    return report("64 of 1,000 voices against their playing time", ms / 1000, 0.05);
}

bool change_plan(const fs::path& folder, const stage::Ffmpeg& ffmpeg) {
    App& app = *new App;
    // The ids "0" to "19" given here are the ones that the plans below ask for.
    for (int i = 0; i < 20; ++i) {
        const fs::path file = folder / stage::fill("{}.wav", i);
        run(ffmpeg, {"-f", "lavfi", "-i", "sine=d=2", file.native()});
        if (!import_editor_media_file(app, "p", std::to_string(i), "tone", file)) return false;
    }
    TestDevice device;
    const auto engine = *start_audio_engine(device, [](const Channel&, std::string) {});
    // Puts clips of half a second end to end, going round the twenty sounds: 1,000 clips last 500
    // seconds.
    const auto plan_of = [](int count) {
        PlanSpec plan = {.serial = 1};
        for (int i = 0; i < count; ++i) {
            plan.voices.push_back({.media_id = std::to_string(i % 20), .at = i * 0.5, .end = i * 0.5 + 0.5});
        }
        return plan;
    };
    // Both plans use the same twenty sounds. Waiting until none is pending for the smaller one
    // keeps their loading out of the times below.
    const PlanSpec few = plan_of(1000), many = plan_of(10'000);
    while (play_plan(*engine, few).pending > 0) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    double few_ms = 1e9, many_ms = 1e9;
    // Taking turns makes the plans replace each other, so that after the first call each one is a
    // real change.
    for (int i = 0; i < 15; ++i) {
        keep_best(few_ms, [&] { play_plan(*engine, few); });
        keep_best(many_ms, [&] { play_plan(*engine, many); });
    }
    std::printf("1,000 clips: %.2f ms, 10,000: %.2f ms\n", few_ms, many_ms);
    // Ten times the clips may take at most ten times as long, so growth may be linear but no
    // worse.
    return report("a change among 10,000 clips against 1,000", many_ms / few_ms, 10);
}

bool fill_cache(const fs::path& folder, const fs::path& song) {
    PcmFiles files(folder);
    double ours = 1e9, alone = 1e9;
    const auto cancel = std::make_shared<stage::CancelToken>();
    for (int i = 0; i < 3; ++i) {
        keep_best(ours, [&] {
            if (!decode_media(files, song, "song", cancel)) std::abort();
        });
        // Removes the result, so that the next round has to decode the song again rather than find
        // it there.
        fs::remove(files.path("song"));
        keep_best(alone, [&] {
            run({*find_ffmpeg()}, {"-i", song.native(), "-ar", "48000", "-ac", "2", "-f", "f32le",
                                   (folder / "alone").native()});
        });
        fs::remove(folder / "alone");
    }
    std::printf("the sound of an hour comes in %.0f ms\n", ours);
    return report("filling the cache against ffmpeg alone", ours / alone, 1.05);
}

bool find_beats(const fs::path& song) {
    double decoding = 1e9, beats = 1e9;
    std::vector<int16_t> samples;
    for (int i = 0; i < 2; ++i) {
        // Decoding comes first because it fills the samples in which the beats are then looked
        // for.
        keep_best(decoding, [&] { samples = decode_mono_16k(song).value(); });
        keep_best(beats, [&] { (void)detect_beats(samples); });
    }
    std::printf("an hour decodes in %.0f ms\n", decoding);
    return report("beats of an hour against decoding it", beats / decoding, 1);
}

}  // namespace

int main() {
    const auto folder = *stage::make_system_temp_dir("bench");
    // Has to come before change_plan imports media, to keep the app's data inside the temporary
    // folder.
    set_app_data_dir(folder.path() / "data");
    const stage::Ffmpeg ffmpeg{*find_ffmpeg()};
    const fs::path part = folder.path() / "part.mp3", song = folder.path() / "song.mp3";
    // A 440 Hz tone that starts afresh every half second and fades to about 2% by the next start,
    // which makes 120 beats a minute for five minutes.
    run(ffmpeg,
        {"-f", "lavfi", "-i", "aevalsrc='sin(440*t*6.28)*exp(-8*mod(t,0.5))':s=44100:d=300", part.native()});
    // Repeats the part 11 times after its first play: 12 x 300 seconds make an hour. Copying the
    // stream avoids encoding it again.
    run(ffmpeg, {"-stream_loop", "11", "-i", part.native(), "-c", "copy", song.native()});
    bool fits = mix_voices();
    // The call stands before "&& fits", so each measurement still runs when an earlier one missed
    // its limit.
    fits = change_plan(folder.path(), ffmpeg) && fits;
    fits = fill_cache(folder.path(), song) && fits;
    fits = find_beats(song) && fits;
    return !fits;
}
