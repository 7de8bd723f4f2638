// Tests the whole engine with a simulated device: plans, the playhead and the decoding of files.
#include "editor_audio/engine.h"

#include <gmock/gmock.h>

#include "base/message.h"
#include "command/ask.h"
#include "editor_audio/commands.h"
#include "editor_audio/device/test_device.h"
#include "editor_audio/stats.h"
#include "editor_audio/ticks.h"
#include "files/test_folder.h"
#include "media/library.h"
#include "stage-media/test_media.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

// Runs a real engine on a device that plays only on request. Sounds are made and decoded by
// ffmpeg, so tests must wait for the figures in the statistics before they listen.
class Audio : public InFolder {
  protected:
    Audio() { set_app_data_dir(folder / "data"); }

    // `samples` is ffmpeg's formula for the sound. Each media has different values, so that tests can tell
    // which one is heard, and when.
    void import_media(const std::string& id, const std::string& samples, double seconds) {
        const fs::path path = folder / (id + ".wav");
        // Float samples keep the formula's values. With "t/4" the value tells the place in the
        // source: 0.5 is heard at its second 2.
        test::run(
            fill("-f lavfi -i aevalsrc={}:s=48000:d={} -c:a pcm_f32le {}", samples, seconds, path.native()));
        static App& app = *new App;  // never destroyed, as it is notified later when the waveform is ready
        ASSERT_TRUE(import_editor_media_file(app, "p", id, id, path));
    }
    void wait_for(uint64_t AudioStats::*figure, uint64_t value) {
        // Polls for at least 10 s before giving up. The assertion after it only leaves this
        // helper, so the calling test goes on.
        for (int i = 0; i < 2000 && audio_engine_stats(*engine).*figure != value; ++i) sleep(5);
        ASSERT_EQ(audio_engine_stats(*engine).*figure, value);
    }
    static void sleep(int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

    // Returns the left sample that is heard at this second of the film.
    float heard_at(double second) {
        device.now = audio_now();  // so that it is never late
        // Starts 50 ms early, which is 2400 frames. With the 480 frames for the fade, the last
        // frame played lies at `second`. The epoch must grow with each call, or the transport
        // would count as an old one.
        play_transport(*engine, {.epoch = ++epoch, .playing = true, .at = second - 0.05, .to = 10});
        EXPECT_TRUE(device.wait_open());
        const auto heard = device.play(2400 + 480);  // the previous transport fades out first
        // The samples are interleaved in stereo, so the last but one is the left sample of the
        // last frame.
        return heard[heard.size() - 2];
    }

    // Guards `ticks`, which the engine's thread fills. This lock, the ticks and the device are
    // declared before the engine, so they are destroyed after its threads have ended.
    std::mutex lock;
    std::vector<std::string> ticks;
    TestDevice device;
    std::shared_ptr<AudioEngine> engine =
        *start_audio_engine(device, [this](const Channel&, std::string json) {
            std::lock_guard guard(lock);
            ticks.push_back(std::move(json));
        });
    uint64_t epoch = 0;
};

TEST_F(Audio, PlaysEachClipAtItsPlace) {
    import_media("low", "0.25", 3);
    import_media("ramp", "t/4", 4);
    import_media("mono", "0.125", 1);
    ASSERT_TRUE(open_audio(*engine, {"main", 1}).native);
    // Takes seconds 1 to 3 of the source at double speed, so it fills one second of the film.
    const AudioClip fast = {.media_id = "ramp", .at = 0, .source_in = 1, .source_len = 2, .speed = 2};
    PlanSpec plan = {.serial = 5,
                     .voices = {{.media_id = "low", .at = 0.5, .end = 1},
                                {.media_id = "ramp", .at = 1, .end = 2, .source_in = 2},
                                {.media_id = "ramp", .at = 2, .end = 3, .source_in = 2, .reverse = true},
                                {.media_id = "ramp", .at = 3, .end = 4, .warp = "fast"},
                                {.media_id = "nothing", .at = 0, .end = 9},
                                {.media_id = "low", .at = 1, .end = 1.000005},
                                {.media_id = "low", .at = 0, .end = 9, .warp = "unknown"}},
                     .warps = {{"fast", {fast}}}};
    const PlanReply reply = play_plan(*engine, plan);
    // Only the first four voices count. "nothing" was never imported, the clip of 0.000005 s is
    // 0.24 frames long and rounds to none, and the unknown warp is only reported as missing.
    EXPECT_EQ(reply.pending, 4u);
    EXPECT_THAT(reply.missing, ElementsAre("unknown"));
    wait_for(&AudioStats::pending_clips, 0);

    // "low" begins at 0.5, so there is silence just before it and its constant value just after.
    EXPECT_EQ(heard_at(0.48), 0);
    EXPECT_EQ(heard_at(0.52), 0.25f);
    // Each of these is 0.25 s into its clip. Forwards from 2 that is source second 2.25, in
    // reverse 1.75, and in the warp 1 + 0.25 * 2 = 1.5. The ramp's value is a quarter of that.
    EXPECT_NEAR(heard_at(1.25), 2.25 / 4, 0.003);
    EXPECT_NEAR(heard_at(2.25), 1.75 / 4, 0.003);
    EXPECT_NEAR(heard_at(3.25), 1.5 / 4, 0.01);
    EXPECT_EQ(heard_at(4.1), 0);

    // An older plan that arrives late is ignored, but another one with the same serial is used.
    plan = {.serial = 4};
    EXPECT_TRUE(play_plan(*engine, plan).missing.empty());
    EXPECT_EQ(audio_engine_stats(*engine).clips, 4u);
    // Names the warp "fast" without sending it again, since the engine still knows it from the
    // first plan.
    plan = {
        .serial = 5,
        .voices = {{.media_id = "mono", .at = 0, .end = 1}, {.media_id = "ramp", .end = 1, .warp = "fast"}}};
    EXPECT_TRUE(play_plan(*engine, plan).missing.empty());
    wait_for(&AudioStats::pending_clips, 0);
    // Both voices sound at once and are added: 0.125 from "mono", and 0.5 from the warp, which has
    // reached source second 1 + 0.5 * 2 = 2.
    EXPECT_NEAR(heard_at(0.5), 0.125 + 2.0 / 4, 0.01);

    // Unused warps are forgotten once there are too many.
    plan = {.serial = 6};
    // No voice uses these warps or "fast", so "fast" is dropped and the next plan that names it
    // gets it back as missing.
    for (int i = 0; i < 1000; ++i) plan.warps[std::to_string(i)] = {fast};
    play_plan(*engine, plan);
    plan = {.serial = 6, .voices = {{.media_id = "ramp", .end = 1, .warp = "fast"}}};
    EXPECT_THAT(play_plan(*engine, plan).missing, ElementsAre("fast"));
    // Playback continues when another device takes over.
    play_plan(*engine, {.serial = 6, .voices = {{.media_id = "low", .at = 0, .end = 3}}});
    EXPECT_EQ(heard_at(0.2), 0.25f);
    // The engine asks for the format only when it opens a stream, so the new rate takes effect
    // through the trouble reported next.
    device.format.rate = 44'100;
    device.make_trouble(StreamTrouble::Lost);
    wait_for(&AudioStats::opens, 2);
    EXPECT_TRUE(audio_engine_stats(*engine).resampling);
    // No transport was sent since the device changed. Sound here means that the new stream went on
    // from the old playhead.
    EXPECT_NE(device.play(4410).back(), 0);
    close_audio(*engine);
    // Leaves 0.1 s for the sound to fade out before silence is expected.
    device.play(4410);
    EXPECT_EQ(device.play(4410).back(), 0);
}

TEST_F(Audio, TellsPagesOfTheDeviceAndThePlayhead) {
    device.fault = "소리 장치가 없어요";
    EXPECT_EQ(open_audio(*engine, {"main", 1}).reason, device.fault);
    play_transport(*engine, {.epoch = 7, .playing = true, .to = 10});
    sleep(30);
    EXPECT_EQ(audio_engine_stats(*engine).mode, "fallback");
    // The device is back, but the stored error still blocks every attempt until open_audio()
    // clears it.
    device.fault.clear();
    sleep(30);
    EXPECT_EQ(audio_engine_stats(*engine).opens, 0u);  // only once a page asks
    EXPECT_TRUE(open_audio(*engine, {"main", 2}).native);
    play_transport(*engine, {.epoch = 6, .playing = false});  // older than the current one
    // Without a stream the loop may sleep for up to 400 ms, so it is woken to open one now.
    wake_engine(*engine);
    ASSERT_TRUE(device.wait_open());
    // Plays about 200 ms at roughly real speed. The loop runs about every 15 ms meanwhile and
    // ticks for a moving playhead come about every 33 ms, which gives enough of them for the check
    // below.
    for (int i = 0; i < 20; ++i) {
        device.play(480);
        sleep(10);
    }
    std::lock_guard guard(lock);
    ASSERT_GE(ticks.size(), 4u);
    EXPECT_THAT(ticks.front(), HasSubstr(R"("native":false)"));
    // The late transport with epoch 6 would have stopped playback. Epoch 7 at rate 1.0 shows that
    // it was dropped.
    EXPECT_THAT(ticks.back(),
                testing::AllOf(HasSubstr(R"({"epoch":7,"played":)"), HasSubstr(R"("rate":1.0)")));

    device.format.rate = 7999;
    set_audio_volume(*engine, 2.5);
    EXPECT_EQ(engine->shared.volume, 1);
    set_audio_volume(*engine, -1);
    EXPECT_EQ(engine->shared.volume, 0);
}

TEST_F(Audio, ASoundThatCannotBeReadStaysSilent) {
    import_media("bad", "0.25", 1);
    // Overwritten only after the import, so that the media is known and the failure comes from
    // decoding.
    std::ofstream(folder / "bad.wav") << "no sound at all";
    play_plan(*engine,
              {.serial = 1, .voices = {{.media_id = "bad", .end = 1}, {.media_id = "bad", .end = 1}}});
    wait_for(&AudioStats::pending_clips, 0);
    // Both voices use the same sound, and failures are kept as a set of names, so one is counted.
    EXPECT_EQ(audio_engine_stats(*engine).failed_sounds, 1u);
    // A sound that has failed is not queued again by a later plan, so nothing is pending.
    EXPECT_EQ(play_plan(*engine, {.serial = 2, .voices = {{.media_id = "bad", .end = 1}}}).pending, 0u);
}

// A changing speed is described by many short clips, more than ffmpeg can mix in one run.
TEST_F(Audio, ManyClipsBecomeOneSound) {
    import_media("ramp", "t/4", 4);
    AudioClips clips;
    // Each clip puts 0.05 s of the source at its own old place. Together they must give back the
    // first 3 s of the ramp unchanged.
    for (int i = 0; i < 60; ++i) {
        clips.push_back(
            {.media_id = "ramp", .at = i * 0.05, .source_in = i * 0.05, .source_len = 0.05, .seam = true});
    }
    // The clips arrive last one first, so the result can't depend on their order in the list.
    std::ranges::reverse(clips);
    const auto cancel = std::make_shared<CancelToken>();
    ASSERT_TRUE(decode_media(engine->files, folder / "ramp.wav", "source", cancel));
    const auto made = render_warp(engine->files, "source", clips, "warp", cancel);
    ASSERT_TRUE(made) << made.error();
    const PcmBufferPtr pcm = engine->files.map_pcm_file("warp");
    ASSERT_GE(pcm->frames.size(), 3 * 48'000u);
    for (size_t i = 480; i < 3 * 48'000; i += 100) {
        // Frame 48,000 is second 1 of the ramp and must be near 0.25. A gap or a shift between
        // clips would show here.
        ASSERT_NEAR(pcm->frames[i].left, double(i) / 48'000 / 4, 0.002) << i;
    }
    EXPECT_EQ(render_warp(engine->files, "none", clips, "other", cancel).error(), "바탕 소리가 아직 없어요");
    cancel->cancel();
    EXPECT_FALSE(render_warp(engine->files, "source", clips, "other", cancel));
    // Neither the failed run nor the cancelled one may leave a partial file behind.
    for (const auto& file : fs::directory_iterator(engine->files.folder()))
        EXPECT_EQ(file.path().extension(), ".pcm");
}

TEST(PcmKeys, ChangeWithAllThatIsHeard) {
    const AudioClip clip = {.media_id = "m", .at = 1, .source_len = 2};
    std::set<std::string> keys = {warp_pcm_key("a", {clip}), warp_pcm_key("b", {clip})};
    // The plus turns each lambda into a plain function pointer. Lambdas have different types and
    // couldn't share one list otherwise.
    for (const auto change : {+[](AudioClip& c) { c.speed = 2; }, +[](AudioClip& c) { c.volume = 0.5; },
                              +[](AudioClip& c) {
                                  c.gain = {{0, 1}};
                              },
                              +[](AudioClip& c) { c.reverse = true; }}) {
        AudioClip changed = clip;
        change(changed);
        keys.insert(warp_pcm_key("a", {changed}));
    }
    // Two keys for the two base sounds and one for each of the four changes. Fewer would mean that
    // different sounds share a file.
    EXPECT_EQ(keys.size(), 6u);
    EXPECT_EQ(media_pcm_key("/nowhere"), std::nullopt);
    EXPECT_THAT(pcm_file_name("x"), testing::MatchesRegex("[0-9a-f]{24}"));
}

class PcmFolder : public InFolder {
  protected:
    // Writes a file of zeros and sets its modification time back by `age`, since pruning goes by
    // that time.
    void put(const std::string& name, size_t size, std::chrono::seconds age) {
        std::ofstream(folder / name) << std::string(size, '\0');
        fs::last_write_time(folder / name, fs::file_time_type::clock::now() - age);
    }
    std::set<std::string> names() {
        std::set<std::string> names;
        for (const auto& file : fs::directory_iterator(folder)) names.insert(file.path().filename());
        return names;
    }
};

TEST_F(PcmFolder, ForgetsWhatNobodyUses) {
    using namespace std::chrono_literals;
    PcmFiles files(folder);
    put("held.pcm", 800, 40 * 24h);
    const PcmBufferPtr held = files.map_pcm_file("held");
    // A frame is two floats of 4 bytes, so 800 bytes hold 100 frames.
    ASSERT_EQ(held->frames.size(), 100u);
    // While someone holds the buffer, mapping the file again returns the same one.
    EXPECT_EQ(files.map_pcm_file("held"), held);
    // The file is 40 days old once more, so only being held can explain that it survives.
    put("held.pcm", 800, 40 * 24h);
    put("a.pcm", 800, 3h);
    put("b.pcm", 800, 2h);
    put("c.pcm", 4, 1h);
    put("ancient.pcm", 8, 31 * 24h);
    put("old.1-1.part", 8, 2h);
    put("new.1-1.part", 8, 59min);
    EXPECT_EQ(files.map_pcm_file("none"), nullptr);
    // "ancient" goes for its age, although its 8 bytes would fit. The others add up to 800 * 3 + 4
    // = 2404 bytes, so the oldest that isn't held, "a", goes too, which leaves 1604. Of the
    // partial files only the one from the last hour stays.
    files.prune_pcm_cache(1700);
    EXPECT_THAT(names(), ElementsAre("b.pcm", "c.pcm", "held.pcm", "new.1-1.part"));
    // 4 bytes are less than one frame, so the buffer exists but is empty.
    EXPECT_TRUE(files.map_pcm_file("c")->frames.empty());
}

TEST(ResidencyTest, HoldsWhatIsHeardNext) {
    constexpr int64_t s = mix_rate;
    const auto ranges = [](Transport transport) {
        transport.start = s, transport.end = 100 * s;
        return ranges_to_hold(transport, 10 * s, {}, 0.5);
    };
    // At 10 s and normal speed, 0.3 s behind the playhead and 3 s ahead of it are held. At rate -2
    // both distances double and swap sides: 6 s before and 0.6 s after.
    EXPECT_THAT(ranges({}), ElementsAre(FilmRange{465'600, 13 * s}, FilmRange{}, FilmRange{}));
    EXPECT_THAT(ranges({.rate = -2, .playing = true}),
                ElementsAre(FilmRange{4 * s, 508'800}, FilmRange{}, FilmRange{}));
    // In a loop the beginning is held as well, from 144 frames (3 ms) before the start to 3 s
    // after it.
    EXPECT_THAT(ranges({.playing = true, .looped = true})[1], (FilmRange{s - 144, 4 * s}));

    const auto samples = std::make_shared<std::vector<PcmFrame>>(100);
    const auto pcm =
        std::make_shared<PcmBuffer>(PcmBuffer{.frames = *samples, .is_mapped = true, .memory = samples});
    const auto list = std::make_shared<VoiceList>(std::vector<PlayVoice>{
        {.pcm = pcm, .start = 1000, .length = 100}, {.pcm = pcm, .start = 5000, .length = 100}});
    Residency residency;
    residency.hold(list, {{{1050, 4000}}});
    // A window packs its first frame into the upper 32 bits and its end into the lower ones,
    // counted from the voice's start: 1050 - 1000 = 50 and 4000 - 1000 = 3000. The end isn't cut
    // to the voice's length, and 0 means that nothing is held.
    EXPECT_EQ(list->windows[0][0], uint64_t(50) << 32 | 3000);
    EXPECT_EQ(list->windows[1][0], 0u);
    residency.hold(list, {{{4000, 6000}}});
    EXPECT_EQ(list->windows[0][0], 0u);
    // The range begins before this voice, so the window starts at 0 and ends at 6000 - 5000 =
    // 1000.
    EXPECT_EQ(list->windows[1][0], 1000u);
}

TEST(Transports, KnowWhereTheyAre) {
    constexpr int64_t second = 1'000'000'000;
    const PlaybackClock clock = {.epoch = 1, .rate = 1, .heard_at = second};
    Transport transport = {
        .epoch = 1, .position = 3 * mix_rate, .start = 2 * mix_rate, .end = 4 * mix_rate, .playing = true};
    const auto at = [&](double seconds, double rate = 1) {
        PlaybackClock now = clock;
        now.rate = rate;
        return transport_position_now(transport, now, true, second + int64_t(seconds * second)) / mix_rate;
    };
    // Starts at 3 in a film range from 2 to 4. After 3 s it would be at 6, which is cut to 4, or
    // wraps round to 2 when looped. Backwards, 1.5 wraps to 3.5.
    EXPECT_EQ(at(0.5), 3.5);
    EXPECT_EQ(at(3), 4);
    transport.looped = true;
    EXPECT_EQ(at(3), 2);
    EXPECT_EQ(at(3.5), 2.5);
    EXPECT_EQ(at(1.5, -1), 3.5);
    transport.epoch = 2;
    // The clock still belongs to epoch 1, so it says nothing about this transport, which stays at
    // its own position.
    EXPECT_EQ(at(3), 3);
    // These are 0.4992 and 0.504 frames, on either side of the rounding limit.
    EXPECT_EQ(to_frames(0.0000104), 0);
    EXPECT_EQ(to_frames(0.0000105), 1);
    EXPECT_LT(to_frames(1e300), INT64_MAX / 4);
}

TEST(Ticks, ComeWhenThereIsNews) {
    constexpr int64_t ms = 1'000'000;
    TickPace pace;
    const auto is_sent = [&](AudioTick tick, int64_t now, bool is_valid = true) {
        tick.now = double(now);
        // Calls turn() and take() in the same order as the engine's thread does.
        return pace.take(tick, pace.turn(tick, is_valid, now), now);
    };
    const AudioTick idle = {.epoch = 1}, moving = {.epoch = 1, .rate = 1},
                    loud = {.epoch = 1, .peak = {0.5, 0.5}};
    EXPECT_TRUE(is_sent(idle, 0));
    EXPECT_FALSE(is_sent(idle, 500 * ms));
    // A changed rate is told at once. While it moves, 19 ms after the last tick is too soon and 33
    // ms is enough.
    EXPECT_TRUE(is_sent(moving, 501 * ms));
    EXPECT_FALSE(is_sent(moving, 520 * ms));
    EXPECT_TRUE(is_sent(moving, 534 * ms));
    EXPECT_TRUE(is_sent(loud, 535 * ms));  // it stopped
    EXPECT_FALSE(is_sent(idle, 550 * ms, false));
    EXPECT_TRUE(is_sent(idle, 568 * ms, false));
    EXPECT_FALSE(is_sent(idle, 900 * ms, false));
}

// Sends commands as a page would. They act on this App and not on the engine that the base class
// has made.
class AudioCommands : public Audio {
  protected:
    std::string ask(std::string name, std::string args = "{}") {
        return ask_command(app, editor_audio_commands, "editor_audio_" + std::move(name), std::move(args));
    }
    App app;
};

TEST_F(AudioCommands, AnswerBeforeThereIsAnEngine) {
    for (const auto& [name, args] : {std::pair("volume", R"({"volume":1})"),
                                     {"report", R"({"report":[1]})"},
                                     {"close", "{}"},
                                     {"transport", R"({"transport":[1,true,0,1,0,9,false]})"}}) {
        EXPECT_EQ(ask(name, args), "null") << name;
    }
    EXPECT_EQ(ask("stats"), R"({"mode":"idle"})");
    EXPECT_THAT(ask("transport", R"({"transport":{"epoch":-1}})"), HasSubstr("refused"));
    // A voice written as an object must have all its fields, and the answer names the one that is
    // absent.
    EXPECT_THAT(ask("plan", R"({"plan":{"serial":1,"voices":[{"media_id":"a","at":0,"end":1}]}})"),
                HasSubstr("volume"));
    // The same voice may come as an array. "a" isn't imported, so nothing is pending, and the
    // statistics below are no longer idle.
    EXPECT_EQ(ask("plan", R"({"plan":{"serial":1,"voices":[["a","",0,1,1]]}})"),
              R"({"pending":0,"missing":[]})");
    EXPECT_EQ(ask("report", R"({"report":{"drift":1}})"), "null");
    // The page's report comes back under "clock_sync", and 80 is `start_delay_ms`.
    EXPECT_THAT(ask("stats"),
                testing::AllOf(HasSubstr(R"("clock_sync":{"drift":1)"), HasSubstr(R"("start_cap_ms":80)")));
}

}  // namespace
}  // namespace app
