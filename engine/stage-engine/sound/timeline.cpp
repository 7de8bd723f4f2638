/*
 * Walks the artboards of all scenes and the overlay, and turns every audible media layer into a
 * clip. SoundWalk collects the clips while walk_artboard_audio and add_layer call each other for
 * nested artboards, handing down the pieces that lead from document time to the time of the
 * current artboard. At a media layer, build_media_layer_clip finds the file, reads the audio
 * properties and stores the times, either as one even speed or as a map of pieces. A single layer
 * can also be built without the walk.
 */
#include "stage-engine/sound/timeline.h"

#include <cmath>

#include "base/message.h"
#include "stage-core/limits.h"
#include "stage-engine/document/props.h"
#include "stage-engine/document/videos.h"
#include "stage-engine/sound/volume.h"

namespace stage {
namespace {

// Unlike a sample index, the result is still in seconds.
double to_whole_sample(double seconds) {
    return std::round(seconds * double(sample_rate)) / double(sample_rate);
}

// ---- The clip of a layer

// The file that is heard, and its length.
struct Source {
    std::filesystem::path path;
    double length;
};

// Stands in for the length of an audio file, which isn't opened here: the latest source time that
// any piece needs. A looped piece can reach the whole loop.
double reached_time(const TimeSegments& segments) {
    double reached = 0;
    for (const TimeSegment& segment : segments) {
        const double end = segment.looped ? segment.loop_end : std::max(segment.src_start, segment.src_end);
        reached = std::max(reached, end);
    }
    return reached;
}

// Returns nothing for pictures and for videos without sound.
Result<std::optional<Source>, EngineError> find_source(PreparedDocument& document, const DocLayer& layer,
                                                       const TimeSegments& segments) {
    const std::string& id = std::get<layer_kind::Media>(layer.kind).media;
    const DocMedia* media = find_media(*document.checked->version, id);
    if (!media) return invalid(fill("미디어 {}가 없다", id));
    if (media->kind == MediaKind::Image) return std::nullopt;
    if (media->kind == MediaKind::Video) {
        // Videos are opened, because only the probe tells whether they have sound and how long it
        // is.
        const VideoProbe& probe = TRY(open_media_entry(document, *media))->probe();
        if (!probe.has_audio) return std::nullopt;
        return Source{probe.source.path, probe.duration};
    }
    FileIdentity file = TRY(find_project_file(document.checked->folder, "미디어 " + id, media->path));
    return Source{std::move(file.path), reached_time(segments)};
}

// The speed of the source if it is constant, forwards and within the file.
std::optional<double> even_speed(const TimeSegments& segments, double source_length) {
    // There must be at least one piece. Callers return early if there is none.
    const TimeSegment& only = segments.front();
    if (segments.size() != 1 || only.looped || only.src_end > source_length) return std::nullopt;
    const double played = only.src_end - only.src_start, lasts = only.doc_end - only.doc_start;
    // If both lengths agree to the sample, the speed is exactly 1: rounding errors must not cause the sound
    // to be stretched.
    if (std::abs(played - lasts) * double(sample_rate) < 1) return 1;
    // A backwards piece gives a negative speed and so fails the range check below. Then it is
    // played through the time map.
    const double speed = played / lasts;
    return speed >= 0.01 && speed <= 100 ? std::optional(speed) : std::nullopt;
}

// The pieces must be in document order, as the first one sets the start of the clip.
void set_times(TimelineClip& clip, TimeSegments segments, double source_length) {
    clip.start = to_whole_sample(segments.front().doc_start);
    if (auto speed = even_speed(segments, source_length)) {
        clip.source_in = segments.front().src_start;
        clip.source_out = segments.front().src_end;
        clip.speed = *speed;
        return;
    }
    // With a map, the pieces choose what is played, so the clip offers the source up to its full
    // length.
    clip.source_out = source_length;
    for (TimeSegment& segment : segments) {
        // Times in the map count from the start of the clip. The second rounding removes what the
        // subtraction leaves behind. Neighbouring pieces that share a time still share it
        // afterwards.
        for (double* time : {&segment.doc_start, &segment.doc_end}) {
            *time = to_whole_sample(to_whole_sample(*time) - clip.start);
        }
    }
    clip.time_map = std::move(segments);
}

// `parents` lead from the document to the layer's artboard, and `segments` from there to its source.
Result<std::optional<TimelineClip>, EngineError> build_media_layer_clip(PreparedDocument& document,
                                                                        const CheckedLayer& checked,
                                                                        const TimeSegments& parents,
                                                                        TimeSegments segments) {
    const DocLayer& layer = *checked.layer;
    auto source = TRY(find_source(document, layer, segments));
    if (!source) return std::nullopt;
    TimelineClip clip;
    clip.path = std::move(source->path);
    clip.preserve_pitch = true;
    // No evaluated values are passed along, only the layer itself. Animated volume is handled
    // separately below.
    const EvaluatedLayerProps props = {.layer = &layer};
    clip.pan = TRY(read_number_prop(props, "audio.pan"));
    clip.volume = TRY(read_number_prop(props, "audio.volume"));
    clip.fade_in = TRY(read_number_prop(props, "audio.fade_in"));
    clip.fade_out = TRY(read_number_prop(props, "audio.fade_out"));

    auto volume = std::ranges::find(checked.channels, "audio.volume", &PropChannel::name);
    if (volume != checked.channels.end() && !volume->channel.keys.empty()) {
        // Must be read before the pieces are moved into the clip at the end.
        const SampleSpan sound = {std::llround(segments.front().doc_start * double(sample_rate)),
                                  std::llround(segments.back().doc_end * double(sample_rate))};
        // Volume keys are in the time of the artboard, so the curve is led through the parents and
        // not through the layer's own time mapping.
        clip.volume_curve = TRY(build_volume_curve(volume->channel, parents, sound));
        // The curve already holds the full volume, so the constant must not scale it again.
        clip.volume = 1;
    }
    set_times(clip, std::move(segments), source->length);
    return clip;
}

// ---- Finding the layers

Result<LayerTimeMapping, EngineError> read_layer_time_map(const CheckedLayer& layer) {
    // A mapping prepared with the layer wins. Without one, only media has its own offset and
    // speed, and an artboard runs along plainly.
    if (layer.time) return *layer.time;
    const bool is_media = layer_type(layer.layer->kind) == LayerType::Media;
    if (!is_media) return LayerTimeMapping{LinearTime()};
    return LayerTimeMapping{TRY(read_linear_time(*layer.layer, "media.source_in", "media.speed"))};
}

// State shared by the whole walk: the clips are appended in the order in which the layers are
// reached.
struct SoundWalk {
    PreparedDocument& document;
    AudioTimeline timeline = {};

    Result<void, EngineError> walk_artboard_audio(std::string_view id, const TimeSegments& parents,
                                                  uint32_t depth);
    Result<void, EngineError> add_layer(const CheckedLayer& layer, const TimeSegments& parents,
                                        uint32_t depth);
};

Result<void, EngineError> SoundWalk::walk_artboard_audio(std::string_view id, const TimeSegments& parents,
                                                         uint32_t depth) {
    // Also ends the walk if artboards contain each other. Scenes and the overlay start at depth 1.
    if (depth > max_nesting) return invalid("그림판 중첩이 너무 깊다");
    const DocArtboard* artboard = TRY(find_artboard(*document.checked, id));
    for (const LayerPtr& layer : artboard->layers) {
        const LayerType type = layer_type(layer->kind);
        // Groups are passed over, since their layers are in the same list and their effect on time
        // is part of the visible range.
        if (type != LayerType::Media && type != LayerType::Artboard) continue;
        TRY(add_layer(*document.checked->find_layer(layer->id), parents, depth));
    }
    return {};
}

Result<void, EngineError> SoundWalk::add_layer(const CheckedLayer& checked, const TimeSegments& parents,
                                               uint32_t depth) {
    const DocLayer& layer = *checked.layer;
    const TimeRange visible = find_visible_range(*document.checked, layer);
    if (visible.start >= visible.end) return {};
    const auto* inner = std::get_if<layer_kind::Artboard>(&layer.kind);
    const PropValue* muted = layer.props.get("audio.muted");
    // Muting is read only from media layers. On a nested artboard it has no effect here.
    if (!inner && muted && *muted == PropValue(true)) return {};

    const LayerTimeMapping mapping = TRY(read_layer_time_map(checked));
    TimeSegments segments;
    // A looped artboard leads to several parents, and the layer may be heard in each of them.
    for (const TimeSegment& parent : parents) {
        // The source counts from the layer's own start, even if a group lets it appear later.
        TRY(map_segment_through_layer(segments, parent, {layer.range.start, visible, mapping}));
    }
    if (segments.empty()) return {};
    if (inner) {
        TimeSegments unrolled;
        // The layers inside need straight parents. A media layer keeps its loop as a single piece
        // instead.
        for (const TimeSegment& segment : segments) TRY(unroll_loops(unrolled, segment));
        return walk_artboard_audio(inner->artboard, unrolled, depth + 1);
    }
    auto clip = TRY(build_media_layer_clip(document, checked, parents, std::move(segments)));
    if (clip) timeline.push_back(std::move(*clip));
    return {};
}

// Runs from the start of the document to its end, whatever the scenes show. The project must have
// a soundtrack.
Result<TimelineClip, EngineError> soundtrack_clip(const CheckedDocument& document) {
    TimelineClip clip;
    clip.path = TRY(find_project_file(document.folder, "soundtrack", *document.project().soundtrack)).path;
    clip.source_out = document.duration;
    clip.preserve_pitch = true;
    return clip;
}

// Both sides run at the same speed. A range that ends before it starts gives a source of no
// length, which yields no sound later on.
TimeSegment plain_segment(double doc_start, double doc_end, double src_start) {
    return {.doc_start = doc_start,
            .doc_end = doc_end,
            .src_start = src_start,
            .src_end = src_start + std::max(doc_end - doc_start, 0.0)};
}

}  // namespace

Result<AudioTimeline, EngineError> build_audio_timeline(PreparedDocument& document) {
    const Project& project = document.project();
    const double duration = document.checked->duration;
    open_all_videos(document);
    SoundWalk walk = {document};
    if (project.soundtrack && duration > 0) {
        walk.timeline.push_back(TRY(soundtrack_clip(*document.checked)));
    }
    for (const DocScene& scene : project.scenes) {
        // A scene from 2 to 4 with source_in 0.5 shows the artboard's time 0.5 to 2.5.
        const TimeSegments whole = {plain_segment(scene.range.start, scene.range.end, scene.source_in)};
        TRY(walk.walk_artboard_audio(scene.artboard, whole, 1));
    }
    if (project.overlay && duration > 0) {
        TRY(walk.walk_artboard_audio(*project.overlay, {plain_segment(0, duration, 0)}, 1));
    }
    // The timeline is a member of a local object, so without the move it would be copied.
    return std::move(walk.timeline);
}

Result<AudioMixRequest, EngineError> build_audio_clip_list(PreparedDocument& document) {
    AudioMixRequest request;
    for (TimelineClip& clip : TRY(build_audio_timeline(document))) {
        request.tracks.push_back({.clips = {std::move(clip)}});
    }
    return request;
}

// Uses the layer's own range and skips the visible range and the muted property, so hidden, muted
// or grouped layers are covered too.
Result<std::optional<TimelineClip>, EngineError> build_layer_audio_clips(PreparedDocument& document,
                                                                         std::string_view id) {
    const CheckedLayer* checked = document.checked->find_layer(id);
    if (!checked) return invalid(fill("레이어 {}가 없다", id));
    const DocLayer& layer = *checked->layer;
    const TimeRange range = layer.range;
    if (layer_type(layer.kind) != LayerType::Media || range.start >= range.end) return std::nullopt;

    const LayerTimeMapping mapping = TRY(read_layer_time_map(*checked));
    // Document time 0 is the layer's start: a layer from 2 to 3 gives the piece 0 to 1 with
    // artboard times 2 to 3. Volume keys stay in artboard time this way.
    const TimeSegments parents = {plain_segment(0, range.end - range.start, range.start)};
    TimeSegments segments;
    TRY(map_segment_through_layer(segments, parents.front(), {range.start, range, mapping}));
    if (segments.empty()) return std::nullopt;
    return build_media_layer_clip(document, *checked, parents, std::move(segments));
}

}  // namespace stage
