// Plays through a real sound server with a null device, and records what a user would hear.
#include <gtest/gtest.h>

#include "base/message.h"
#include "editor_audio/commands.h"
#include "editor_audio/device/sound_server.h"
#include "editor_audio/stats.h"
#include "files/test_folder.h"
#include "media/library.h"
#include "stage-media/test_media.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;

// Gives a test its own sound server, whose socket lies in the test's folder. `address` is
// initialized before the constructor's body runs, so the variable can already point clients there.
class Server : public InFolder {
  protected:
    Server() {
        set_app_data_dir(folder / "data");
        ::setenv("PULSE_SERVER", address.c_str(), 1);
    }
    ~Server() override { ::unsetenv("PULSE_SERVER"); }

    // `-n` skips the default setup, so the server has just the two modules named here: a silent
    // output, whose monitor can be recorded, and the socket at `address`. Without the idle option
    // it would exit while no client is connected.
    ChildProcess start(int channels) {
        ChildCommand command{"pulseaudio"};
        command.add({"-n", "--daemonize=no", "--exit-idle-time=-1"});
        command.add({fill("--load=module-null-sink sink_name=silent rate=48000 channels={}", channels)});
        command.add(
            {fill("--load=module-native-protocol-unix socket={}/sound auth-anonymous=1", folder.native())});
        command.environment = {{"HOME", folder}, {"XDG_RUNTIME_DIR", folder}};
        return *start_child(command);
    }
    // Polls for about ten seconds. A failed `ASSERT_TRUE` leaves this function but not the test
    // that called it.
    static void wait_for(const std::function<bool()>& is_so) {
        for (int i = 0; i < 1000 && !is_so(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        ASSERT_TRUE(is_so());
    }
    const std::string address = fill("unix:{}/sound", folder.native());
};

// Returns the positions of clicks, in samples.
std::vector<double> find_clicks(std::span<const float> heard) {
    std::vector<double> clicks;
    for (size_t i = 0; i < heard.size(); ++i) {
        // Half the height of the test's click, which is 0.5.
        if (heard[i] < 0.25f) continue;
        clicks.push_back(double(i));
        // Skips a tenth of a second at 48000 Hz, so that a click of 20 ms, which is 960 samples,
        // is counted once.
        i += 4800;
    }
    return clicks;
}

TEST_F(Server, IsNotWaitedForIfItNeverAnswers) {
    // Having no server counts as an answer too, because nothing has to be waited for.
    EXPECT_TRUE(does_sound_server_answer());  // there is none
    const ChildProcess server = start(2);
    wait_for([] { return sound_server().find().has_value(); });
    EXPECT_TRUE(does_sound_server_answer());
    // The stopped process keeps its socket but can't reply, which is the case that could block a
    // client.
    server.handle()->signal(SIGSTOP);
    EXPECT_FALSE(does_sound_server_answer());
    EXPECT_EQ(sound_server().find().error(), "소리 장치가 없어요");
    // Nor do pages wait for it.
    App app;
    ASSERT_TRUE(editor_audio_life.start(app));
    EXPECT_TRUE(does_sound_server_answer());
}

TEST_F(Server, PlaysClipsAtTheirPlaces) {
    EXPECT_EQ(sound_server().find().error(), "소리 장치가 없어요");
    std::optional server = start(2);
    const auto is_there = [] { return sound_server().find().has_value(); };
    wait_for(is_there);
    EXPECT_EQ(sound_server().find()->rate, 48'000u);

    test::run("-f lavfi -i aevalsrc=lt(t\\,0.02)/2:s=48000:d=1 " + (folder / "click.wav").native());
    // Not deleted, so it outlives whatever the test starts.
    static App& app = *new App;
    ASSERT_TRUE(import_editor_media_file(app, "p", "click", "click", folder / "click.wav"));
    const auto engine = *start_audio_engine(sound_server(), [](const Channel&, std::string) {});
    constexpr double places[] = {0.5, 0.8, 1.25, 2.001};
    PlanSpec plan = {.serial = 1};
    for (const double place : places)
        plan.voices.push_back({.media_id = "click", .at = place, .end = place + 0.2});
    ASSERT_TRUE(open_audio(*engine, {"main", 1}).native);
    // Sending the same plan again is how its progress is polled. The equal serial isn't older than
    // the current one, so the plan isn't ignored.
    wait_for([&] { return play_plan(*engine, plan).pending == 0; });

    // A null device may need two seconds to start.
    play_transport(*engine, {.epoch = 1, .playing = true, .at = 4, .to = 60});
    wait_for([&] { return engine->shared.callbacks > 10; });

    // Returns how far the clicks are from their places, in samples. A busy machine may cause gaps, so there
    // are ten tries.
    const auto play_clicks = [&](uint64_t epoch) {
        ChildCommand record{find_ffmpeg()->native()};
        record.add({"-v", "error", "-f", "pulse", "-i", "silent.monitor", "-ac", "1", "-f", "f32le", "-"});
        record.output = true;
        ChildProcess recorder = *start_child(record);
        // This is 2.6 s of sound. The last click comes 2.001 s after the start, which leaves about
        // 0.6 s for the delay before playback is heard.
        std::vector<float> heard(48'000 * 5 / 2 + 4800);
        const auto bytes = std::span(reinterpret_cast<uint8_t*>(heard.data()), heard.size() * sizeof(float));
        EXPECT_TRUE(recorder.read(bytes));  // now it is recording
        const uint64_t gaps = engine->shared.underruns + engine->shared.starved_blocks;
        // Plays from 0, as `at` is left out. The read below fills the buffer from its beginning
        // again, over what the first read put there.
        play_transport(*engine, {.epoch = epoch, .playing = true, .to = 9});
        EXPECT_EQ(recorder.read_full(bytes).value_or(0), bytes.size());
        const std::vector<double> clicks = find_clicks(heard);
        // A try that went wrong returns a distance far above the limit of 1.5, so the loop below
        // goes on to the next one.
        if (clicks.size() != std::size(places)) return 1e9;
        if (engine->shared.underruns + engine->shared.starved_blocks != gaps) return 1e9;
        double farthest = 0;
        for (size_t i = 1; i < clicks.size(); ++i) {
            // Measuring from the first click cancels the unknown delay between recording and
            // playback. The second click should come 0.3 s after the first, whenever that was
            // heard.
            const double off = clicks[i] - clicks[0] - (places[i] - places[0]) * mix_rate;
            farthest = std::max(farthest, std::abs(off));
        }
        return farthest;
    };
    double farthest = 1e9;
    // The epoch must grow with each try, or the transport would be ignored as old. Epochs 2 to 11
    // make ten tries.
    for (uint64_t epoch = 2; epoch < 12 && farthest > 1.5; ++epoch) farthest = play_clicks(epoch);
    EXPECT_LE(farthest, 1.5);

    // The server ends during playback, and returns with a device of eight channels.
    server.reset();
    wait_for([&] { return audio_engine_stats(*engine).mode == "fallback"; });
    server = start(8);
    wait_for(is_there);
    // The counter keeps its value across the two devices, so a rise above `before` shows that
    // callbacks run again.
    const uint64_t before = engine->shared.callbacks;
    EXPECT_TRUE(open_audio(*engine, {"main", 2}).native);
    wait_for([&] { return engine->shared.callbacks > before; });
}

}  // namespace
}  // namespace app
