// A video in a document. It is opened in the background, and read at several places at once if several layers
// show it.
#pragma once

#include <deque>
#include <future>
#include <memory>

#include "stage-doc/records/records.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"
#include "stage-media/source.h"
#include "stage-media/video/entry.h"

namespace stage {

// The picture that the video is opened for.
struct FirstPicture {
    double time;
    uint32_t threads = 0;  // see MediaEntry
};

// Opens a video in a thread of its own, which also starts ffmpeg for the first picture needed. Destroying
// this object stops the work.
class VideoOpening {
  public:
    VideoOpening(Ffmpeg ffmpeg, std::filesystem::path file, std::optional<FirstPicture> first);
    ~VideoOpening();
    VideoOpening(const VideoOpening&) = delete;

    bool done() const;
    // Call this only once. Cancelling `waiting` also ends the wait.
    MediaResult<MediaEntry> wait(const Ffmpeg& waiting);

  private:
    std::shared_ptr<CancelToken> cancel_;
    std::future<MediaResult<MediaEntry>> opened_;
};

struct VideoPicture {
    uint64_t number = 0;
    TimeRange shown;  // in seconds of the video
    ContentPtr content;
};

// One of the places where the video is being read.
struct VideoReader {
    MediaEntry entry;
    std::deque<VideoPicture> recent = {};  // the latest pictures, newest first
    uint64_t shown = 0, wanted = 0;        // the last moments that showed it, or were about to
};

struct OpenVideo {
    FileIdentity source;
    std::unique_ptr<VideoOpening> opening;   // until somebody asks for the video
    std::deque<VideoReader> readers = {};    // once it is open, there is at least one,
    std::optional<MediaError> failure = {};  // or this is set

    const VideoProbe& probe() const { return readers.front().entry.probe; }
};

// Waits until the video is open. Returns false if that failed.
bool finish_opening(OpenVideo& video, const Ffmpeg& ffmpeg);

// Chooses a reader that can reach this time without starting ffmpeg again, or else one that isn't needed now,
// or else a new one, if `may_grow`. `ahead` is for a picture that isn't shown yet: it must not take the
// reader of another such picture.
VideoReader& choose_reader(OpenVideo& video, double time, uint64_t moment, bool ahead, bool may_grow);

// The picture at a time of the video.
Result<VideoPicture, EngineError> read_video_picture(VideoReader& reader, double time);

}  // namespace stage
