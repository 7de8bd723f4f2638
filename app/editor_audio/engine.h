// The sound while cutting: plays what pages plan, where they put the playhead, and tells them what is heard.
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

inline constexpr int64_t start_delay_ms = 80;  // from a transport until its playhead moves, at the latest

// Guarded by AudioEngine::lock, which is held for moments only: the program's main thread waits for it.
struct EngineState {
    std::optional<DeviceFormat> device = {};
    std::optional<std::string> device_error = {};  // no stream is opened until a page opens the engine again
    Transport transport = {};
    std::optional<Transport> previous_transport = {};  // may still be heard
    VoiceListPtr voices = std::make_shared<VoiceList>();
    uint64_t pending = 0, failed = 0, opens = 0;
    std::optional<Channel> ticks = {};
    std::optional<int64_t> asked = {};  // when a page came, played or stopped last; none: there is no page
    std::array<float, 2> last_peaks = {};
    float volume = 1;
    stage::JsonValue report = {};  // of the page, for the statistics
};

// What the list of voices is made of. Guarded by AudioEngine::order.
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

// Where media lie. One that wasn't found is looked for again after a while.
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

    // Held by whoever gives the callback something new, so that it comes in order: it may wait for the disk.
    // Taken before `lock`.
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

// ---- What pages ask for

AudioOpening open_audio(AudioEngine& engine, const Channel& ticks);
void close_audio(AudioEngine& engine);
PlanReply play_plan(AudioEngine& engine, PlanSpec plan);
void play_transport(AudioEngine& engine, const TransportSpec& transport);
void set_audio_volume(AudioEngine& engine, double volume);
// Ends all threads and programs soon.
void stop_audio(AudioEngine& engine);

// ---- Between the engine's parts

int64_t audio_now();  // ns of the steady clock
void wake_engine(AudioEngine& engine);
void audio_engine_loop(AudioEngine& engine);

// With `order` held:
void apply_transport(AudioEngine& engine, const Transport& transport);
void refresh_residency_windows(AudioEngine& engine);
std::vector<std::string> rebuild_play_voices(AudioEngine& engine);  // gives the warps that are missing

// In frames of the film.
double transport_position_now(const Transport& transport, const PlaybackClock& clock, bool is_running,
                              int64_t now);
int64_t to_frames(double seconds);

}  // namespace app
