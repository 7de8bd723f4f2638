// A video of a document: it is opened beside other work, and read at several places at once where several
// layers show it.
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

// What a video is opened for.
struct FirstPicture {
    double time;
    uint32_t threads = 0;  // see MediaEntry
};

// Opens it on a thread of its own, which also starts ffmpeg for the picture that is wanted first. Letting go
// of it ends that.
class VideoOpening {
  public:
    VideoOpening(Ffmpeg ffmpeg, std::filesystem::path file, std::optional<FirstPicture> first);
    ~VideoOpening();
    VideoOpening(const VideoOpening&) = delete;

    bool done() const;
    // Once. Cancelling `waiting` ends it too.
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

// One of the places at which it is read.
struct VideoReader {
    MediaEntry entry;
    std::deque<VideoPicture> recent = {};  // those handed out last, the newest first
    uint64_t shown = 0, wanted = 0;        // the last moments that showed it, and that were about to
};

struct OpenVideo {
    FileIdentity source;
    std::unique_ptr<VideoOpening> opening;   // until it is looked at
    std::deque<VideoReader> readers = {};    // from then on there is one,
    std::optional<MediaError> failure = {};  // or there is this

    const VideoProbe& probe() const { return readers.front().entry.probe; }
};

// Waits until it is open. False when that failed.
bool finish_opening(OpenVideo& video, const Ffmpeg& ffmpeg);

// The reader that comes to a time of the video without starting ffmpeg anew, else one that this moment
// doesn't need, else another one, as long as `may_grow`. `ahead`: for a picture that isn't shown yet, and
// mustn't take the reader of another such one.
VideoReader& choose_reader(OpenVideo& video, double time, uint64_t moment, bool ahead, bool may_grow);

// The picture at a time of the video.
Result<VideoPicture, EngineError> read_video_picture(VideoReader& reader, double time);

}  // namespace stage
