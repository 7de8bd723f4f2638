// An opened video, from which pictures can be had at any time.
#pragma once

#include <cstddef>
#include <deque>
#include <memory>
#include <optional>

#include "stage-media/picture.h"
#include "stage-media/process.h"
#include "stage-media/temp_dir.h"
#include "stage-media/video/probe.h"

namespace stage {

class FrameReader;  // a running ffmpeg that hands over frames in order

enum class AlphaOverride : uint8_t { Automatic, Straight, Premultiplied };
enum class FieldMode : uint8_t { Progressive, Top, Bottom };

// Used by one thread at a time.
struct MediaEntry {
    Ffmpeg ffmpeg;
    VideoProbe probe;
    // Holds "alpha.hevc" when the alpha is a layer of its own.
    std::shared_ptr<const TempMediaDir> alpha_dir;
    AlphaOverride alpha_override = AlphaOverride::Automatic;
    FieldMode field_mode = FieldMode::Progressive;
    uint32_t threads = 0;  // of its decoder; 0: one for each core

    size_t cache_capacity = 0;       // frames
    std::deque<DecodedFrame> cache;  // the most recently used first
    Pixels spare;                    // memory of a frame that nobody shows any more: fresh pages are slow
    std::unique_ptr<FrameReader> decoder;

    // How the last frames were asked for: a film that runs backwards, or in great steps, is read another way.
    int64_t last_frame = -1, last_step = 0;
    std::deque<DecodedFrame> behind;  // frames decoded ahead of a backward run, ascending

    MediaEntry();
    MediaEntry(MediaEntry&&) noexcept;
    MediaEntry& operator=(MediaEntry&&) noexcept;
    ~MediaEntry();
};

// Frames that an entry keeps for a picture size: 16 MiB of them, none when one is larger.
constexpr size_t default_cache_bytes = 16777216;

// Probes a video and prepares it for decoding.
MediaResult<MediaEntry> open_video(const Ffmpeg& ffmpeg, const std::filesystem::path& source,
                                   size_t cache_bytes = default_cache_bytes);

// The same video for another place in it: each has its own decoder, so that neither disturbs the other.
MediaEntry open_again(const MediaEntry& entry);

// How many frames must be decoded until the one of that time is there: 0 when it is at hand, none when ffmpeg
// has to be started anew for it.
std::optional<uint64_t> frames_until(const MediaEntry& entry, double time);

// Starts ffmpeg for the picture of that time, which will be asked for soon, and doesn't wait for it: true
// once it is there. If that fails, so does asking for the picture.
bool start_ahead(MediaEntry& entry, double time);

// Ends the decoder and lets go of all pictures. The next one to be asked for starts it anew.
void rest_video(MediaEntry& entry);

// The picture that is shown at a time, in seconds since the first frame. Reading on to the next frames is
// cheap; any other jump starts ffmpeg anew.
MediaResult<DecodedFrame> start_video_decoder(MediaEntry& entry, double time);

}  // namespace stage
