/*
 * Sets up and shuts down the sound engine, and carries out the calls that open it, close it or
 * change its volume. These calls change shared state, which the engine's thread reads in its next
 * round to decide whether the device's stream is opened or closed. Each finished decode comes back
 * through the queue's callback and leads to a new voice list. Where both locks are needed, `order`
 * is taken before `lock`.
 */
#include "editor_audio/engine.h"

#include "base/message.h"
#include "base/saturate.h"
#include "files/tool_error.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Returns a folder in the user's cache, or in the data folder if that was chosen explicitly.
Result<fs::path, std::string> cache_folder() {
    const char* caches = std::getenv("XDG_CACHE_HOME");
    const char* home = std::getenv("HOME");
    if (is_app_data_dir_chosen() || (!home && !caches)) return TRY(app_data_dir()) / "cache" / "editor-audio";
    // A relative XDG_CACHE_HOME is ignored: with "cache" there and HOME=/home/u, the base is
    // /home/u/.cache.
    const fs::path folder =
        caches && *caches == '/' ? fs::path(caches) : fs::path(home ? home : "/") / ".cache";
    return folder / app_identifier / "editor-audio";
}

void take_made_sound(AudioEngine& engine, const DecodeJob& job, const PcmAnswer<void>& made) {
    std::lock_guard order(engine.order);
    if (!made) {
        std::fputs(fill("[editor_audio] {}: {}\n", job.media.native(), made.error()).c_str(), stderr);
        // The name is kept so that the rebuild below, which runs after failures too, can tell this
        // sound from a pending one.
        engine.plan.failed.insert(job.name);
    }
    rebuild_play_voices(engine);
}

}  // namespace

AudioEngine::AudioEngine(fs::path folder, OutputDevice& device, Send send)
    : device(device),
      send(std::move(send)),
      files(std::move(folder)),
      decodes(files, [this](const DecodeJob& job,
                            const PcmAnswer<void>& made) { take_made_sound(*this, job, made); }),
      pruning([this] { files.prune_pcm_cache(); }),
      thread([this] { audio_engine_loop(*this); }) {}

AudioEngine::~AudioEngine() {
    // The loop ends only through this flag. Without it, joining `thread` would block forever.
    stop_audio(*this);
}

AudioAnswer<std::shared_ptr<AudioEngine>> start_audio_engine(OutputDevice& device, AudioEngine::Send send) {
    const fs::path folder = TRY(cache_folder());
    if (!find_ffmpeg()) return fail(std::string("내장 FFmpeg 을 찾지 못했어요"));
    if (const auto made = make_private_folder(folder); !made) {
        return fail(fill("{}: {}", folder.native(), made.error()));
    }
    return std::make_shared<AudioEngine>(folder, device, std::move(send));
}

int64_t audio_now() {
    return std::chrono::steady_clock::now().time_since_epoch().count();
}

int64_t to_frames(double seconds) {
    constexpr double most = 1e15;  // so that sums of several can't overflow
    return saturate<int64_t>(std::clamp(std::round(seconds * mix_rate), -most, most));
}

void wake_engine(AudioEngine& engine) {
    std::lock_guard guard(engine.wake_lock);
    // The flag keeps a wake-up that comes while the loop is busy and not yet waiting.
    engine.is_woken = true;
    engine.woken.notify_all();
}

void stop_audio(AudioEngine& engine) {
    engine.decodes.stop();
    std::lock_guard guard(engine.wake_lock);
    engine.is_stopped = true;
    engine.woken.notify_all();
}

AudioOpening open_audio(AudioEngine& engine, const Channel& ticks) {
    const auto device = engine.device.find();
    std::lock_guard guard(engine.lock);
    // Set before the error check, so that a page without a device still gets ticks.
    engine.state.ticks = ticks;
    if (!device) {
        engine.state.device_error = device.error();
        return {.reason = device.error()};
    }
    engine.state.device_error.reset();
    engine.state.asked = audio_now();
    return {.native = true, .device = device->name, .sample_rate = device->rate};
}

void close_audio(AudioEngine& engine) {
    std::lock_guard order(engine.order);
    uint64_t epoch = 0;
    {
        std::lock_guard guard(engine.lock);
        // One above the current epoch, so that the stopped transport counts as newer.
        epoch = engine.state.transport.epoch + 1;
        engine.state.ticks.reset();
        engine.state.asked.reset();
    }
    apply_transport(engine, {.epoch = epoch});
    engine.plan.voices.clear();
    engine.plan.warps.clear();
    engine.media.clear();
    rebuild_play_voices(engine);
}

void set_audio_volume(AudioEngine& engine, double volume) {
    // NaN would pass through clamp, so it's caught first. 2.5 becomes 1, and NaN or infinity 0.
    const float usable = std::isfinite(volume) ? float(std::clamp(volume, 0.0, 1.0)) : 0;
    {
        std::lock_guard guard(engine.lock);
        engine.state.volume = usable;
    }
    engine.shared.volume = usable;
}

}  // namespace app
