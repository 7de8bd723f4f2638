// A document as a film: frame after frame into a running encoder, and the sound at the end.
//
//     FilmExport film = TRY(start_film(renderer, document, settings));
//     while (TRY(advance_film(film))) show(film.written, film.frames);
//     path = TRY(finish_film(std::move(film)));
//
// Cancelling settings.ffmpeg.cancel from another thread ends any of these calls, also while sound is read.
// Letting go of the film does too, and leaves nothing on the disk.
#pragma once

#include "stage-engine/prepared.h"
#include "stage-engine/render/renderer.h"
#include "stage-media/output/writer.h"

namespace stage {

struct FilmSettings {
    std::filesystem::path path;  // must be free
    Ffmpeg ffmpeg;
    VideoCodec codec = VideoCodec::H264;
    bool alpha = false;
    ColorMode color = ColorMode::SdrLimited;
    Quality quality;
    FrameSize size = {};         // of the film; none: the document's own
    int64_t start = 0, end = 0;  // frames of the document, the end not among them
    bool sound = true;
    // One more sound, from the document's beginning to its end. Checked by the caller; empty: none.
    std::filesystem::path soundtrack = {};
};

struct FilmExport {
    FrameRenderer* renderer;
    PreparedDocument* document;
    FilmSettings settings;
    VideoOutput output;
    std::optional<AudioMixPlan> sound;
    std::optional<PendingFrame> pending;  // drawn, but not written yet
    Picture last;                         // that was written
    int64_t frames = 0, drawn = 0, written = 0;
};

// The renderer and the document must outlive the film, and nobody else may use them meanwhile.
Result<FilmExport, EngineError> start_film(FrameRenderer& renderer, PreparedDocument& document,
                                           FilmSettings settings);
// The same for those who make `renderer` while the encoder starts, and set it before the first frame.
Result<FilmExport, EngineError> start_film(PreparedDocument& document, FilmSettings settings);
// Draws a frame and writes the one before it. False when all are written.
Result<bool, EngineError> advance_film(FilmExport& film);
Result<std::filesystem::path, EngineError> finish_film(FilmExport film);

// What sounds from `start` to `end` (seconds), moved to the beginning.
AudioMixRequest cut_sound(AudioMixRequest sound, double start, double end);

}  // namespace stage
