// Plays the timeline's sound: pages send a plan and move the playhead, and are told what is being heard.
//
//     page ─ plan, transport ─▶ AudioEngine ─ AudioShared ─▶ callback ─▶ device
//     page ◀─ ticks ─ engine thread ◀─ clock, peaks ─────────┘
#pragma once

#include <map>
#include <thread>
#include <unordered_map>

#include "command/events.h"
#include "editor_audio/cache/decode_queue.h"
#include "editor_audio/device/device.h"
#include "editor_audio/mix/shared.h"
#include "editor_audio/residency.h"
#include "editor_audio/specs.h"

namespace app {

// Longest time from receiving a transport until its playhead moves.
inline constexpr int64_t start_delay_ms = 80;

// Guarded by AudioEngine::lock, which must never be held for long, since the program's main thread uses it.
struct EngineState {
    std::optional<DeviceFormat> device = {};
    std::optional<std::string> device_error = {};  // no stream opens until a page opens the engine again
    Transport transport = {};
    std::optional<Transport> previous_transport = {};  // kept while it may still be heard
    VoiceListPtr voices = std::make_shared<VoiceList>();
    uint64_t pending = 0, failed = 0, opens = 0;
    std::optional<Channel> ticks = {};
    std::optional<int64_t> asked = {};  // when the page last opened the engine, played or stopped
    std::array<float, 2> last_peaks = {};
    float volume = 1;
    stage::JsonValue report = {};  // sent by the page, for the statistics
};

// The data from which the list of voices is built. Guarded by AudioEngine::order.
struct PlanState {
    struct Voice {
        VoiceSpec spec;
        std::optional<std::filesystem::path> media;
    };
    uint64_t serial = 0;
    std::vector<Voice> voices = {};
    std::map<std::string, std::shared_ptr<const AudioClips>> warps = {};
    std::set<std::string> failed = {};  // names of sounds that can't be made
};

// Finds media files and remembers where they are. If one is missing, it looks again after a while.
class MediaLookup {
  public:
    std::optional<std::filesystem::path> find(const std::string& id, const std::string& stamp);
    void clear();

  private:
    struct Found {
        std::optional<std::filesystem::path> path;
        std::chrono::steady_clock::time_point when;
    };
    std::mutex lock_;
    std::unordered_map<std::string, Found> known_;
};

struct AudioEngine {
    using Send = std::function<void(const Channel& channel, std::string json)>;
    AudioEngine(std::filesystem::path folder, OutputDevice& device, Send send);
    AudioEngine(const AudioEngine&) = delete;
    ~AudioEngine();

    OutputDevice& device;
    const Send send;
    AudioShared shared;

    // Held while sending anything to the callback, so that it arrives in order. The holder may wait for the
    // disk. Must be locked before `lock`.
    std::mutex order;
    PlanState plan;
    Residency residency;

    std::mutex lock;
    EngineState state;

    MediaLookup media;
    PcmFiles files;

    std::mutex wake_lock;
    std::condition_variable woken;
    bool is_woken = false, is_stopped = false;

    DecodeQueue decodes;
    std::jthread pruning, thread;
};

// The error is a text for users.
AudioAnswer<std::shared_ptr<AudioEngine>> start_audio_engine(OutputDevice& device, AudioEngine::Send send);

// ---- Called for pages

AudioOpening open_audio(AudioEngine& engine, const Channel& ticks);
void close_audio(AudioEngine& engine);
PlanReply play_plan(AudioEngine& engine, PlanSpec plan);
void play_transport(AudioEngine& engine, const TransportSpec& transport);
void set_audio_volume(AudioEngine& engine, double volume);
// Tells all threads and child processes to end, without waiting for them.
void stop_audio(AudioEngine& engine);

// ---- Shared by the engine's parts

int64_t audio_now();  // ns of the steady clock
void wake_engine(AudioEngine& engine);
void audio_engine_loop(AudioEngine& engine);

// Call these only with `order` held:
void apply_transport(AudioEngine& engine, const Transport& transport);
void refresh_residency_windows(AudioEngine& engine);
std::vector<std::string> rebuild_play_voices(AudioEngine& engine);  // returns missing warps

// Returns the playhead's position in frames of the film.
double transport_position_now(const Transport& transport, const PlaybackClock& clock, bool is_running,
                              int64_t now);
int64_t to_frames(double seconds);

}  // namespace app
