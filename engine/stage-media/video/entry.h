// An open video that returns pictures for any time.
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

class FrameReader;  // runs ffmpeg and returns frames in order

enum class AlphaOverride : uint8_t { Automatic, Straight, Premultiplied };
enum class FieldMode : uint8_t { Progressive, Top, Bottom };

// Not thread-safe.
struct MediaEntry {
    Ffmpeg ffmpeg;
    VideoProbe probe;
    // Contains "alpha.hevc" if the alpha is stored as a separate layer.
    std::shared_ptr<const TempMediaDir> alpha_dir;
    AlphaOverride alpha_override = AlphaOverride::Automatic;
    FieldMode field_mode = FieldMode::Progressive;
    uint32_t threads = 0;  // for its decoder; 0 means one per core

    // Only the frames before this one can be read, since the file breaks off there. The last one stays.
    uint64_t readable = UINT64_MAX;

    size_t cache_capacity = 0;       // frames
    std::deque<DecodedFrame> cache;  // most recently used first
    Pixels spare;                    // memory of an unused frame, since new memory is slow at first
    std::unique_ptr<FrameReader> decoder;

    // Shows how recent frames were requested. Films that run backwards or in large steps are read
    // differently.
    int64_t last_frame = -1, last_step = 0;
    std::deque<DecodedFrame> behind;  // frames decoded in advance while running backwards, in ascending order

    MediaEntry();
    MediaEntry(MediaEntry&&) noexcept;
    MediaEntry& operator=(MediaEntry&&) noexcept;
    ~MediaEntry();
};

// Each entry caches as many frames as fit into 16 MiB, or none if a single frame is larger.
constexpr size_t default_cache_bytes = 16777216;

// Reads a video's properties and prepares it for decoding.
MediaResult<MediaEntry> open_video(const Ffmpeg& ffmpeg, const std::filesystem::path& source,
                                   size_t cache_bytes = default_cache_bytes);

// Opens the same video for use at another position. Each entry has its own decoder, so they don't disturb
// each other.
MediaEntry open_again(const MediaEntry& entry);

// Returns how many frames must be decoded to reach the one at this time: 0 if it is available, or nothing if
// ffmpeg would have to be restarted.
std::optional<uint64_t> frames_until(const MediaEntry& entry, double time);

// Prepares the picture for this time, which will be needed soon, without waiting for it. Returns true when it
// is ready. Any error is reported when the picture is requested.
bool start_ahead(MediaEntry& entry, double time);

// Stops the decoder and releases all pictures. The next request starts it again.
void rest_video(MediaEntry& entry);

// Returns the picture shown at this time, in seconds since the first frame. Moving on to the next frames is
// fast, while other jumps restart ffmpeg.
MediaResult<DecodedFrame> start_video_decoder(MediaEntry& entry, double time);

}  // namespace stage
