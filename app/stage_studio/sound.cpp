#include "stage_studio/sound.h"

#include <cmath>

#include "files/asset_probe.h"
#include "files/project_files.h"
#include "media/cache.h"
#include "stage-core/id.h"
#include "stage-engine/sound/timeline.h"
#include "stage_session/errors.h"
#include "stage_studio/commands.h"
#include "stage_studio/render_queue.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

template <class T>
using SoundResult = Result<T, std::string>;

// Converts errors of the engine to texts for pages.
std::string text_of(const EngineError& error) {
    return fmt_engine_error(error);
}
std::string text_of(const MediaError& error) {
    return fmt_media_error(error);
}
template <class T, class Error>
SoundResult<T> or_text(Result<T, Error> result) {
    if (!result) return fail(text_of(result.error()));
    return *std::move(result);
}

SoundResult<void> check_layer_id(const std::string& id) {
    const auto checked = check_id(id);
    if (checked) return {};
    return fail(fmt_id_error(checked.error()));
}

const DocLayer* find_layer(const DocVersion& version, const std::string& id) {
    const auto place = find_layer_place(version.project, version.index, id);
    return place ? version.project.artboards[place->artboard].layers[place->layer].get() : nullptr;
}

// Returns the medium of a layer that can have sound, or nullptr for others.
const DocMedia* sounding_media(const Project& project, const DocLayer* layer) {
    const auto* shown = layer ? std::get_if<layer_kind::Media>(&layer->kind) : nullptr;
    const auto media =
        shown ? std::ranges::find(project.media, shown->media, &DocMedia::id) : project.media.end();
    return media == project.media.end() || media->kind == MediaKind::Image ? nullptr : &*media;
}

// Mutes everything in the film except one layer.
Project solo_project(Project project, const std::string& solo) {
    project.soundtrack.reset();
    for (DocArtboard& artboard : project.artboards) {
        for (size_t i = 0; i < artboard.layers.size(); ++i) {
            const DocLayer& layer = *artboard.layers[i];
            if (layer.id == solo || layer_type(layer.kind) != LayerType::Media) continue;
            auto muted = std::make_shared<DocLayer>(layer);
            muted->props["audio.muted"] = true;
            artboard.layers.set(i, std::move(muted));
        }
    }
    return project;
}

bool may_sound(const Project& project) {
    const auto sounds = [](const DocMedia& media) { return media.kind != MediaKind::Image; };
    return project.soundtrack || std::ranges::any_of(project.media, sounds);
}

struct SoundSource {
    Ffmpeg ffmpeg;
    PreparedDocument document;
};
SoundResult<SoundSource> prepare_sound(const DocumentSnapshot& snapshot,
                                       const std::optional<std::string>& solo) {
    const Ffmpeg ffmpeg = {TRY(or_text(locate_ffmpeg(find_ffmpeg())))};
    EngineCaches caches;
    caches.ffmpeg = ffmpeg;
    CheckedDocumentPtr checked =
        TRY(or_text(solo ? check_engine_document(solo_project(snapshot.document(), *solo), snapshot.folder())
                         : check_engine_document(snapshot.version, snapshot.folder())));
    PreparedDocument document = TRY(or_text(prepare_engine_document(std::move(checked), caches)));
    return SoundSource{ffmpeg, std::move(document)};
}

SoundSetup setup_of(AudioMixRequest request) {
    SoundSetup setup = {std::move(request), {}};
    for (const AudioTrack& track : setup.request.tracks) {
        for (const TimelineClip& clip : track.clips) setup.stamps.push_back(file_change_stamp(clip.path));
    }
    return setup;
}

SoundResult<void> plan_sound(const StageSession& session, const DocumentSnapshot& snapshot,
                             const std::optional<std::string>& solo, StudioAudio& audio) {
    if (solo) {
        TRY(check_layer_id(*solo));
        if (!sounding_media(snapshot.document(), find_layer(*snapshot.version, *solo))) {
            return fail(std::string("솔로 미리듣기 클립이 없습니다"));
        }
    }
    if (!may_sound(snapshot.document())) return audio.plan.reset(), SoundResult<void>();
    if (auto checked = check_project_files(session.projects(), snapshot.document()); !checked) {
        return fail(checked.error().text());
    }
    SoundSource source = TRY(prepare_sound(snapshot, solo));
    SoundSetup setup = setup_of(TRY(or_text(build_audio_clip_list(source.document))));
    if (setup.request.tracks.empty()) return audio.plan.reset(), SoundResult<void>();
    if (audio.plan && audio.setup == setup) return {};
    audio.plan = TRY(or_text(plan_audio_mix(source.ffmpeg, setup.request)));
    audio.setup = std::move(setup);
    return {};
}

}  // namespace

SoundResult<SnapshotPtr> snapshot_at(const StageSession& session, uint64_t revision) {
    SnapshotPtr snapshot = session.snapshot();
    if (snapshot->revision == revision) return snapshot;
    return fail(stage_edit_error_json(edit_error::StaleRevision{revision, snapshot->revision}).text());
}

SoundResult<std::vector<float>> render_studio_audio_chunk(const StageSession& session, StudioAudio& audio,
                                                          uint64_t revision, uint64_t start,
                                                          const std::optional<std::string>& solo) {
    std::lock_guard guard(audio.lock);
    const SnapshotPtr snapshot = TRY(snapshot_at(session, revision));
    if (audio.revision != revision || audio.solo != solo) {
        TRY(plan_sound(session, *snapshot, solo, audio));
        audio.revision = revision, audio.solo = solo;
    }
    if (!audio.plan) return std::vector<float>();
    std::vector<float> frames(sound_chunk * 2);
    TRY(or_text(decode_audio_pcm(*audio.plan, int64_t(std::min<uint64_t>(start, INT64_MAX / 2)), frames)));
    return frames;
}

// ---- Peaks

namespace {
constexpr int64_t frames_a_peak = 240, max_peaks = 16384;
}

SoundPeaks::SoundPeaks(double seconds) : frames_(std::llround(std::max(seconds, 0.0) * sample_rate)) {
    peaks_.resize(size_t(std::min((frames_ + frames_a_peak - 1) / frames_a_peak, max_peaks)));
}

void SoundPeaks::add(int64_t first, std::span<const float> stereo) {
    const int64_t peaks = int64_t(peaks_.size());
    for (size_t i = 0; i + 1 < stereo.size() && first < frames_; i += 2, ++first) {
        const float loudest = std::fmax(std::abs(stereo[i]), std::abs(stereo[i + 1]));  // ignores NaN
        const auto value = uint8_t(std::min(std::round(255 * (loudest > 0 ? loudest : 0)), 255.0f));
        char& peak = peaks_[size_t(first * peaks / frames_)];
        if (value > uint8_t(peak)) peak = char(value);
    }
}

// ---- Commands

namespace {

SoundResult<std::string> film_peaks(const StageSession& session, uint64_t revision) {
    const SnapshotPtr snapshot = TRY(snapshot_at(session, revision));
    double end = 0;
    for (const DocScene& scene : snapshot->document().scenes) end = std::max(end, scene.range.end);
    SoundPeaks peaks(end);
    StudioAudio audio;  // separate, so that playback isn't disturbed
    for (int64_t at = 0; at < peaks.frames(); at += sound_chunk) {
        const std::vector<float> frames =
            TRY(render_studio_audio_chunk(session, audio, revision, uint64_t(at), {}));
        if (frames.empty()) return std::string();
        peaks.add(at, frames);
    }
    return peaks.take();
}

SoundResult<std::string> layer_peaks(const StageSession& session, uint64_t revision, const std::string& id) {
    const SnapshotPtr snapshot = session.snapshot();
    if (snapshot->revision != revision) return fail(std::string("문서가 변경되었습니다"));
    TRY(check_layer_id(id));
    const DocLayer* layer = find_layer(*snapshot->version, id);
    if (!layer) return fail(std::string("레이어를 찾을 수 없습니다"));
    const auto* shown = std::get_if<layer_kind::Media>(&layer->kind);
    if (!shown) return std::string();
    const Project& project = snapshot->document();
    if (std::ranges::find(project.media, shown->media, &DocMedia::id) == project.media.end()) {
        return fail(std::string("소리 원본을 찾을 수 없습니다"));
    }
    const DocMedia* media = sounding_media(project, layer);
    if (!media) return std::string();
    const AssetKind kind = media->kind == MediaKind::Video ? AssetKind::Video : AssetKind::Audio;
    const auto file = resolve_project_asset_path(session.projects(), media->path, kind);
    if (!file) return fail(file.error().text());

    SoundSource source = TRY(prepare_sound(*snapshot, {}));
    auto clip = TRY(or_text(build_layer_audio_clips(source.document, id)));
    if (!clip) return std::string();
    AudioMixRequest request;
    request.tracks.push_back({.clips = {*std::move(clip)}});
    AudioMixPlan plan = TRY(or_text(plan_audio_mix(source.ffmpeg, request)));
    SoundPeaks peaks(layer->range.end - layer->range.start);
    std::vector<float> frames(sound_chunk * 2);
    for (int64_t at = 0; at < peaks.frames(); at += sound_chunk) {
        TRY(snapshot_at(session, revision));
        TRY(or_text(decode_audio_pcm(plan, at, frames)));
        peaks.add(at, frames);
    }
    return peaks.take();
}

Answer<std::shared_ptr<StageSession>> session_of(const Caller& caller) {
    if (auto session = caller.find<StageSession>()) return session;
    return fail(Refusal(no_session_error()));
}

Answer<PageBytes> stage_audio(Caller& caller, uint64_t revision, uint64_t start,
                              const std::optional<std::string>& solo) {
    const auto session = TRY(session_of(caller));
    caller.app.state.manage(std::make_shared<StudioAudio>());  // does nothing if there is one already
    const std::vector<float> frames =
        TRY(render_studio_audio_chunk(*session, *caller.find<StudioAudio>(), revision, start, solo));
    return PageBytes{.head = {reinterpret_cast<const char*>(frames.data()), frames.size() * sizeof(float)}};
}

Answer<std::optional<double>> stage_audio_duration(Caller& caller, const std::string& path) {
    const auto session = TRY(session_of(caller));
    const auto measure = [&]() -> ToolResult<std::optional<double>> {
        return verify_asset_content(
            TRY(resolve_project_asset_path(session->projects(), path, AssetKind::Audio)), AssetKind::Audio);
    };
    const auto duration = measure();
    if (!duration) return fail(Refusal(duration.error().text()));
    return *duration;
}

Answer<PageBytes> stage_waveform(Caller& caller, uint64_t revision, const std::optional<std::string>& layer) {
    const auto session = TRY(session_of(caller));
    std::string peaks = TRY(layer ? layer_peaks(*session, revision, *layer) : film_peaks(*session, revision));
    return PageBytes{.head = std::move(peaks)};
}

constexpr CommandRow rows[] = {
    row<stage_audio, "revision", "start", "solo">("stage_audio"),
    row<stage_audio_duration, "path">("stage_audio_duration"),
    row<stage_waveform, "revision", "layer">("stage_waveform"),
};

}  // namespace

const std::span<const CommandRow> stage_sound_commands = rows;

}  // namespace app
