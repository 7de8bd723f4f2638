// Turns a page's plan into the list of voices that the callback plays.
#include "editor_audio/engine.h"

namespace app {

namespace fs = std::filesystem;

namespace {

// Finds the sounds for a list of voices. Each file is checked only once, as many clips may use it.
class SoundFinder {
  public:
    explicit SoundFinder(AudioEngine& engine) : engine_(engine) {}

    struct Sound {
        PcmBufferPtr pcm = nullptr;
        bool is_pending = false;
    };
    // The zero byte can't occur in a path, so plain and warped uses of one file stay apart. The
    // cache also keeps one rebuild from adding the same decode twice. References into the map
    // survive later insertions.
    const Sound& find(const fs::path& media, const std::string* warp,
                      const std::shared_ptr<const AudioClips>& clips) {
        std::string key = media.native();
        if (warp) key += '\0' + *warp;
        const auto [at, is_new] = sounds_.try_emplace(std::move(key));
        if (is_new) at->second = ask(media, clips);
        return at->second;
    }

  private:
    Sound ask(const fs::path& media, const std::shared_ptr<const AudioClips>& clips) {
        const auto key = media_pcm_key(media);
        if (!key) return {};
        const std::string source = pcm_file_name(*key);
        const std::string name = clips ? pcm_file_name(warp_pcm_key(*key, *clips)) : source;
        // Looks for the file first, so that a sound which turns up after a failure plays and its
        // failure is forgotten. Without a file, a failed name isn't decoded again.
        if (auto pcm = engine_.files.map_pcm_file(name)) {
            engine_.plan.failed.erase(name);
            return {std::move(pcm)};
        }
        if (engine_.plan.failed.contains(name)) return {};
        engine_.decodes.add({media, source, name, clips});
        return {.is_pending = true};
    }

    AudioEngine& engine_;
    std::unordered_map<std::string, Sound> sounds_;
};

std::vector<GainPoint> gain_points(const std::vector<std::array<double, 2>>& curve) {
    std::vector<GainPoint> points;
    for (const auto& [time, gain] : curve) {
        const GainPoint point = {to_frames(time), std::max(float(gain), 0.0f)};
        // `write_curve` divides by the distance between two points, so of two on the same frame
        // only the later one stays. This relies on times that don't go backwards, since just one
        // point is dropped.
        if (!points.empty() && points.back().frame >= point.frame) points.pop_back();
        points.push_back(point);
    }
    return points;
}

// The length is the difference of two converted times and not a converted duration, so a voice
// that ends when another starts meets it exactly. A warped voice uses `offset` instead of
// `source_in` and ignores `reverse`.
PlayVoice make_voice(const VoiceSpec& spec) {
    const int64_t start = to_frames(spec.at);
    PlayVoice voice = {.gain_points = gain_points(spec.gain),
                       .start = start,
                       .length = to_frames(spec.end) - start,
                       .source_offset = to_frames(spec.warp ? spec.offset : spec.source_in),
                       .fade_in = std::max<int64_t>(to_frames(spec.fade_in), 0),
                       .fade_out = std::max<int64_t>(to_frames(spec.fade_out), 0),
                       .volume = float(std::clamp(spec.volume, 0.0, 4.0)),
                       .reverse = spec.reverse && !spec.warp};
    if (voice.reverse) --voice.source_offset;  // starts with the last frame before `source_in`
    return voice;
}

void publish_voices(AudioEngine& engine, VoiceListPtr voices, uint64_t pending) {
    {
        std::lock_guard guard(engine.lock);
        engine.state.voices = voices;
        engine.state.pending = pending;
        engine.state.failed = engine.plan.failed.size();
    }
    // Must come before the callback can take the list: the windows of a new list are all zero, and
    // `add_voice` leaves out mapped voices that no window covers.
    refresh_residency_windows(engine);
    // The exchange returns a set that was still waiting in the slot, if there is one, and it's
    // freed here.
    delete engine.shared.pending.exchange(new VoiceSet(std::move(voices)), std::memory_order_acq_rel);
    wake_engine(engine);
}

}  // namespace

// Voices whose sound is pending are published too, and stay silent until a later rebuild finds the
// file. Those with an unknown warp are left out, and the warp is listed once for each of them. It
// uses `engine.plan`, so `play_plan` calls it with `engine.order` held.
std::vector<std::string> rebuild_play_voices(AudioEngine& engine) {
    SoundFinder sounds(engine);
    std::vector<PlayVoice> voices;
    std::vector<std::string> missing;
    uint64_t pending = 0;
    for (const auto& [spec, media] : engine.plan.voices) {
        if (!media) continue;
        PlayVoice voice = make_voice(spec);
        if (voice.length <= 0) continue;
        std::shared_ptr<const AudioClips> clips;
        if (spec.warp) {
            const auto known = engine.plan.warps.find(*spec.warp);
            if (known == engine.plan.warps.end()) {
                missing.push_back(*spec.warp);
                continue;
            }
            clips = known->second;
        }
        const auto& sound = sounds.find(*media, spec.warp ? &*spec.warp : nullptr, clips);
        voice.pcm = sound.pcm;
        // Counts voices and not files: three clips that wait for one file add 3.
        pending += sound.is_pending;
        voices.push_back(std::move(voice));
    }
    publish_voices(engine, std::make_shared<VoiceList>(std::move(voices)), pending);
    return missing;
}

// A found path is kept until `clear`, but a miss only for 2 s, after which the next call looks
// again. The lock isn't held during the lookup itself, so two threads may look up the same key,
// and the result stored last stays.
std::optional<fs::path> MediaLookup::find(const std::string& id, const std::string& stamp) {
    constexpr auto patience = std::chrono::seconds(2);
    const std::string key = id + "|" + stamp;
    const auto now = std::chrono::steady_clock::now();
    {
        std::lock_guard guard(lock_);
        const auto known = known_.find(key);
        if (known != known_.end() && (known->second.path || now - known->second.when <= patience)) {
            return known->second.path;
        }
    }
    auto path = require_media_with_audio(id);
    std::lock_guard guard(lock_);
    Found& found = known_[key];
    found = {path ? std::optional(*std::move(path)) : std::nullopt, now};
    return found.path;
}

void MediaLookup::clear() {
    std::lock_guard guard(lock_);
    known_.clear();
}

// Every change of speed adds a warp. If a page needs a forgotten one again, it is told that it is missing.
static void forget_unused_warps(PlanState& plan) {
    constexpr size_t max_warps = 1000;
    if (plan.warps.size() <= max_warps) return;
    // The views point into the specs of `plan.voices`, which must already be the new ones. Warps
    // in use stay even if there are more than 1,000.
    std::set<std::string_view> used;
    for (const PlanState::Voice& voice : plan.voices) {
        if (voice.spec.warp) used.insert(*voice.spec.warp);
    }
    std::erase_if(plan.warps, [&](const auto& warp) { return !used.contains(warp.first); });
}

PlanReply play_plan(AudioEngine& engine, PlanSpec plan) {
    std::vector<PlanState::Voice> voices;
    voices.reserve(plan.voices.size());
    for (VoiceSpec& spec : plan.voices) {
        // Done before taking `engine.order`, so that nobody waits there for a lookup.
        auto media = engine.media.find(spec.media_id, spec.stamp);
        voices.push_back({std::move(spec), std::move(media)});
    }
    std::lock_guard order(engine.order);
    PlanReply reply;
    // A plan older than the current one changes nothing. An equal serial is applied again, so a
    // page can resend a plan with the warps that were missing.
    if (plan.serial >= engine.plan.serial) {
        for (auto& [name, clips] : plan.warps) {
            engine.plan.warps[name] = std::make_shared<const AudioClips>(std::move(clips));
        }
        engine.plan.serial = plan.serial;
        engine.plan.voices = std::move(voices);
        forget_unused_warps(engine.plan);
        reply.missing = rebuild_play_voices(engine);
    }
    // `publish_voices` takes this lock itself, so it's taken here only after the rebuild.
    std::lock_guard guard(engine.lock);
    reply.pending = engine.state.pending;
    return reply;
}

}  // namespace app
