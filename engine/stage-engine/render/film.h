// Writes a document as a film: passes frame after frame to an encoder, and adds the sound at the end.
//
//     FilmExport film = TRY(start_film(renderer, document, settings));
//     while (TRY(advance_film(film))) show(film.written, film.frames);
//     path = TRY(finish_film(std::move(film)));
//
// Cancelling settings.ffmpeg.cancel from another thread ends any of these calls, even while sound is being
// read. Destroying the film also stops the work, and leaves nothing on disk.
#pragma once

#include "stage-engine/prepared.h"
#include "stage-engine/render/renderer.h"
#include "stage-media/output/writer.h"

namespace stage {

struct FilmSettings {
    std::filesystem::path path;  // must not exist yet
    Ffmpeg ffmpeg;
    VideoCodec codec = VideoCodec::H264;
    bool alpha = false;
    ColorMode color = ColorMode::SdrLimited;
    Quality quality;
    FrameSize size = {};         // of the film; if empty, the document's own
    int64_t start = 0, end = 0;  // frames of the document, without the end
    bool sound = true;
    // An additional sound that lasts from the document's beginning to its end. The caller must have checked
    // it. Empty if there is none.
    std::filesystem::path soundtrack = {};
};

struct FilmExport {
    FrameRenderer* renderer;
    PreparedDocument* document;
    FilmSettings settings;
    VideoOutput output;
    std::optional<AudioMixPlan> sound;
    std::optional<PendingFrame> pending;  // drawn but not written yet
    Picture last;                         // written last
    int64_t frames = 0, drawn = 0, written = 0;
};

// The renderer and the document must outlive the film, and nobody else may use them until then.
Result<FilmExport, EngineError> start_film(FrameRenderer& renderer, PreparedDocument& document,
                                           FilmSettings settings);
// For callers who create `renderer` while the encoder starts, and set it before the first frame.
Result<FilmExport, EngineError> start_film(PreparedDocument& document, FilmSettings settings);
// Draws a frame and writes the one before it. Returns false when all have been written.
Result<bool, EngineError> advance_film(FilmExport& film);
Result<std::filesystem::path, EngineError> finish_film(FilmExport film);

// The sound from `start` to `end`, in seconds, moved to the beginning.
AudioMixRequest cut_sound(AudioMixRequest sound, double start, double end);

}  // namespace stage
