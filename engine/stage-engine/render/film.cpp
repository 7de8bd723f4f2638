/*
 * Turns a range of a document's frames into an encoded film, with one frame of overlap: each call
 * of advance_film starts drawing the next frame and then writes the one that the previous call
 * left in film.pending. Before that, start_film checks the range, plans the sound and opens the
 * output, and at the end finish_film hands the planned sound over while closing it. FilmExport
 * carries the state between these calls, and its counters `drawn` and `written` decide when each
 * half of the work stops. is_plain picks one of two writers anew at the start, for each frame and
 * at the end, so the settings it looks at must not change in between.
 */
#include "stage-engine/render/film.h"

#include <new>

#include "base/loop_share.h"
#include "stage-engine/render/state.h"
#include "stage-engine/scene/build.h"
#include "stage-engine/sound/timeline.h"
#include "stage-engine/support/support.h"
#include "stage-gpu/pool.h"
#include "stage-media/resize.h"

namespace stage {
namespace {

// While the output's threads draw a frame, it holds all the pictures that it is made of. If these take more
// memory than this, each frame is finished before the next one begins.
constexpr uint64_t max_pixels_in_use = 1 << 30;

// The simple H.264 writer accepts the same settings as the others, but its frames are always opaque.
bool is_plain(const FilmSettings& settings) {
    return settings.codec == VideoCodec::H264 && settings.color == ColorMode::SdrLimited && !settings.alpha;
}

// Seconds that the clip lasts in the document. A time map already counts document time, so its
// last end is the length; otherwise 6 seconds of source at speed 2 last 3.
double played_length(const TimelineClip& clip) {
    if (!clip.time_map.empty()) return clip.time_map.back().doc_end;
    return (clip.source_out - clip.source_in) / clip.speed;
}

// Gives no plan if sound is off or no clip falls into the range. The GIF error comes after the
// cut, so a GIF of a range without clips is accepted even with sound turned on.
Result<std::optional<AudioMixPlan>, EngineError> plan_sound(PreparedDocument& document,
                                                            const FilmSettings& settings) {
    if (!settings.sound) return std::nullopt;
    const FpsParts fps = document.project().fps;
    AudioMixRequest sound = TRY(build_audio_clip_list(document));
    // The soundtrack becomes a track of its own. It is added before the cut, so it is shifted
    // together with the other clips and stays in time with the pictures.
    if (!settings.soundtrack.empty()) {
        TimelineClip more;
        more.path = settings.soundtrack;
        more.source_out = document.checked->duration;
        sound.tracks.push_back({.clips = {std::move(more)}});
    }
    sound = cut_sound(std::move(sound), time_of_frame(fps, settings.start), time_of_frame(fps, settings.end));
    if (sound.tracks.empty()) return std::nullopt;
    if (settings.codec == VideoCodec::Gif) return fail(make_gif_audio_error());
    return TRY(plan_audio_mix(settings.ffmpeg, sound));
}

RenderedFrame resized(StageGpu& gpu, RenderedFrame frame, FrameSize size) {
    const FrameSize drawn{frame.width, frame.height};
    if (drawn == size) return frame;
    // Widening the first factor makes the whole product a size_t.
    const std::shared_ptr<uint8_t> pixels = create_pixel_memory(gpu, size_t(size.width) * size.height * 4);
    resize_picture(frame.pixels.get(), drawn, pixels.get(), size, frame.transparent);
    return {pixels, size.width, size.height, frame.frame, frame.transparent};
}

// The output's threads draw several frames at once, so each gets a share of the cores.
PictureRows share_cores(PictureRows rows) {
    // Wrapping an empty function would give one that is not empty, and write_pending would then
    // skip reading the pixels.
    if (!rows) return rows;
    return [rows = std::move(rows)](uint32_t begin, uint32_t end, uint8_t* to) {
        // This has to be a named object: a temporary would be gone before the rows are drawn.
        const LoopShare share(2);
        rows(begin, end, to);
    };
}

// Hands the pending frame over in one of three ways: as a repeat of the last picture, as a
// function that draws rows on the output's threads, or as finished pixels. film.pending must hold
// a frame.
Result<void, EngineError> write_pending(FilmExport& film) {
    // The exchange empties film.pending before anything can fail, so the same frame is not written
    // twice.
    PendingFrame pending = *std::exchange(film.pending, {});
    const RenderedFrame& drawn = pending.frame;
    OutputFrame out{.width = drawn.width, .height = drawn.height, .alpha = drawn.transparent, .pixels = {}};
    // The renderer hands out the same encoded picture while nothing changes, which is how a repeat
    // is recognised. A frame with a started read is not treated as one, so its read is finished
    // and its buffer goes back to the renderer.
    out.again = !pending.read && film.last && film.last.same_as(pending.encoded);
    film.last = pending.encoded;
    // Rows come in the size that was drawn. If the film has another size, resized needs the whole
    // picture instead.
    if (!out.again && film.settings.size == FrameSize{drawn.width, drawn.height})
        out.rows = share_cores(pending.encoded.rows_here());
    if (!out.again && !out.rows) {
        const RenderedFrame frame = resized(
            *film.renderer->gpu, TRY(finish_frame(*film.renderer, std::move(pending))), film.settings.size);
        out.pixels = {frame.pixels, frame.bytes()};
    }
    // `drawn` refers into `pending`, which may have been moved away by now, so the size is taken
    // from the settings.
    out.width = film.settings.size.width, out.height = film.settings.size.height;
    TRY(is_plain(film.settings) ? write_mp4_frame(film.output, std::move(out))
                                : write_video_frame(film.output, std::move(out)));
    ++film.written;
    return {};
}

// For three frames the calls draw 0, draw 1 and write 0, draw 2 and write 1, and write 2. The
// fourth call returns false.
Result<bool, EngineError> draw_and_write(FilmExport& film) {
    std::optional<PendingFrame> next;
    if (film.drawn < film.frames) {
        Scene scene = TRY(plan_frame_scene(*film.document, film.settings.start + film.drawn, true));
        // Must be set before start_frame, since the renderer decides by it whether the background
        // is drawn.
        scene.frame.transparent = film.settings.alpha;
        next = TRY(start_frame(*film.renderer, scene));
        StageGpu& gpu = *film.renderer->gpu;
        if (!next->read && gpu.pool->pixels_in_use > max_pixels_in_use) next->encoded.draw(gpu);
        ++film.drawn;
    }
    if (film.pending) TRY(write_pending(film));
    // `next` waits in a local variable until here because write_pending takes its frame from
    // film.pending.
    film.pending = std::move(next);
    return film.written < film.frames;
}

}  // namespace

// Clips are moved but not trimmed: one from 1 to 3 seconds, cut to the range 2 to 4, starts at -1.
// Clips that only touch the range's ends are dropped, and so are tracks left without clips.
AudioMixRequest cut_sound(AudioMixRequest sound, double start, double end) {
    for (AudioTrack& track : sound.tracks) {
        std::erase_if(track.clips, [&](const TimelineClip& clip) {
            return clip.start >= end || clip.start + played_length(clip) <= start;
        });
        for (TimelineClip& clip : track.clips) clip.start -= start;
    }
    std::erase_if(sound.tracks, [](const AudioTrack& track) { return track.clips.empty(); });
    return sound;
}

Result<FilmExport, EngineError> start_film(FrameRenderer& renderer, PreparedDocument& document,
                                           FilmSettings settings) {
    FilmExport film = TRY(start_film(document, std::move(settings)));
    film.renderer = &renderer;
    return film;
}

Result<FilmExport, EngineError> start_film(PreparedDocument& document, FilmSettings settings) {
    document.caches.ffmpeg = settings.ffmpeg;  // so that cancelling ends its decoders too
    const Project& project = document.project();
    // This check and the sound plan come before the output is opened, so a document that is
    // refused starts no encoder.
    TRY(check_shown_combinations(*document.checked->version, {time_of_frame(project.fps, settings.start),
                                                              time_of_frame(project.fps, settings.end)}));
    // Filled in before the settings are passed on, as both the output and write_pending need the
    // real size.
    if (settings.size == FrameSize{}) settings.size = {project.width, project.height};
    const OutputSettings output{.codec = settings.codec,
                                .alpha = settings.alpha,
                                .color = settings.color,
                                .quality = settings.quality,
                                .size = settings.size,
                                .fps = project.fps};
    // The plan is needed first because the MP4 writer is told at its start whether sound will
    // follow.
    std::optional<AudioMixPlan> sound = TRY(plan_sound(document, settings));
    VideoOutput writer =
        TRY(is_plain(settings) ? start_mp4_output(settings.ffmpeg, settings.path, output, sound.has_value())
                               : start_video_output(settings.ffmpeg, settings.path, output));
    // A range that ends before it begins gives no frames rather than a negative count.
    const int64_t frames = std::max<int64_t>(settings.end - settings.start, 0);
    return FilmExport{nullptr, &document, std::move(settings), std::move(writer), std::move(sound), {},
                      {},      frames};
}

// The renderer already turns its own memory shortages into errors. This catches those in the steps
// around it, such as planning the scene or resizing.
Result<bool, EngineError> advance_film(FilmExport& film) {
    try {
        return draw_and_write(film);
    } catch (const std::bad_alloc&) {
        return frame_memory_error();
    }
}

Result<std::filesystem::path, EngineError> finish_film(FilmExport film) {
    // Points into this function's own film, which lives until the output has been finished.
    AudioMixPlan* sound = film.sound ? &*film.sound : nullptr;
    return TRY(is_plain(film.settings) ? finish_mp4_output(std::move(film.output), sound)
                                       : finish_video_output(std::move(film.output), sound));
}

}  // namespace stage
