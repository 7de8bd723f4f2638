/*
 * Opens videos in background threads and hands out their pictures by time. A VideoOpening examines
 * the file and may start decoding; finish_opening turns its result into the first reader or a
 * failure. After that, choose_reader finds the reader for a time, and read_video_picture takes the
 * picture from it or decodes it. choose_reader needs an open video, because it uses the first
 * reader's probe. All openings share one semaphore, which limits how many work at once.
 */
#include "stage-engine/document/open_video.h"

#include <algorithm>
#include <cmath>
#include <semaphore>

#include "base/message.h"
#include "stage-engine/document/picture_content.h"
#include "stage-media/video/decoder.h"

namespace stage {
namespace {

constexpr double time_tolerance = 1e-6;

// Two, because frame blending needs the next picture as well.
constexpr size_t recent_pictures = 2;

// Starting ffmpeg keeps a core busy, so starting more at once wouldn't be faster.
std::counting_semaphore<8> free_openings(8);

// Returns false if the video is no longer wanted.
bool wait_for_turn(const CancelToken& cancel) {
    // A semaphore can't be woken by a cancel token, so the wait is cut into steps of 10
    // milliseconds, and the token is looked at after each.
    while (!free_openings.try_acquire_for(std::chrono::milliseconds(10)))
        if (cancel.cancelled()) return false;
    return true;
}

MediaResult<MediaEntry> open_in_turn(const Ffmpeg& ffmpeg, const std::filesystem::path& file,
                                     std::optional<FirstPicture> first) {
    if (!wait_for_turn(*ffmpeg.cancel)) return io_error(ECANCELED);
    // A shared_ptr calls its deleter even for a null pointer, so the turn is given back on every
    // way out of this function.
    const std::shared_ptr<void> turn(nullptr, [](void*) { free_openings.release(); });
    MediaResult<MediaEntry> entry = open_video(ffmpeg, file);
    if (!entry || !first) return entry;
    entry->threads = first->threads;
    // Still within the turn, so that starting the decoder counts towards the limit too.
    start_ahead(*entry, first->time);
    return entry;
}

VideoPicture give_recent(VideoReader& reader, std::deque<VideoPicture>::iterator picture) {
    // Moves the picture to the front and keeps the order of the others. If 5 and 4 are held and 4
    // is requested, the order becomes 4, 5, and 5 is the next to be dropped.
    std::rotate(reader.recent.begin(), picture, picture + 1);
    return reader.recent.front();
}

Result<DecodedFrame, EngineError> decode_video_frame_at(MediaEntry& entry, double time) {
    // Written as a negation so that NaN is refused as well, since every comparison with it is
    // false.
    if (!(time >= 0 && std::isfinite(time))) {
        return invalid(fill("원본 시각은 0초 이상의 유한한 값이어야 한다. 입력은 {}초다", time));
    }
    // Times after the end give the last moment: second 12 of a video of 10 seconds is read as 10.
    MediaResult<DecodedFrame> frame = start_video_decoder(entry, std::min(time, entry.probe.duration));
    if (frame) return *std::move(frame);
    MediaError error = std::move(frame).error();
    // Among many films people must know which one is damaged.
    if (auto* process = std::get_if<MediaError::Process>(&error.kind))
        process->text = fill("{}: {}", entry.probe.source.path.filename().native(), process->text);
    return fail(std::move(error));
}

// How many frames have to be decoded to reach the picture.
std::optional<uint64_t> frames_until(const VideoReader& reader, double time) {
    const uint64_t number = frame_at(reader.entry.probe, time);
    if (std::ranges::find(reader.recent, number, &VideoPicture::number) != reader.recent.end()) return 0;
    return frames_until(reader.entry, time);
}

}  // namespace

VideoOpening::VideoOpening(Ffmpeg ffmpeg, std::filesystem::path file, std::optional<FirstPicture> first)
    : cancel_(std::make_shared<CancelToken>()) {
    // Replaces the caller's token with one that belongs to this opening. The caller's token takes
    // effect only through wait.
    ffmpeg.cancel = cancel_;
    // If no more threads can be started, whoever waits for it opens it.
    opened_ = std::async(std::launch::async | std::launch::deferred,
                         [ffmpeg = std::move(ffmpeg), file = std::move(file), first] {
                             return open_in_turn(ffmpeg, file, first);
                         });
}

VideoOpening::~VideoOpening() {
    // Once wait has taken the result, the future is no longer valid and there is nothing to stop.
    // Otherwise the future's destructor blocks until the thread ends, so cancelling has to come
    // first.
    if (opened_.valid()) cancel_->cancel();
}

bool VideoOpening::done() const {
    // A deferred task never becomes ready by itself. It counts as done, or whoever polls for it
    // would wait forever.
    return opened_.wait_for(std::chrono::seconds(0)) != std::future_status::timeout;
}

MediaResult<MediaEntry> VideoOpening::wait(const Ffmpeg& waiting) {
    constexpr std::chrono::milliseconds step(10);
    // After cancelling, the loop goes on until the thread has really ended. A deferred task leaves
    // the loop at once and runs inside get.
    while (waiting.cancel && opened_.wait_for(step) == std::future_status::timeout)
        if (waiting.cancel->cancelled()) cancel_->cancel();
    return opened_.get();
}

bool finish_opening(OpenVideo& video, const Ffmpeg& ffmpeg) {
    // Taking the opening out means that it is waited for only once. Later calls just return the
    // stored outcome.
    if (const auto opening = std::exchange(video.opening, nullptr)) {
        MediaResult<MediaEntry> entry = opening->wait(ffmpeg);
        if (entry)
            video.readers.emplace_back(*std::move(entry));
        else
            video.failure = std::move(entry).error();
    }
    return !video.failure;
}

// Prefers the reader with the fewest frames to decode, then the nearest one that isn't needed. A
// needed reader is shared only if the picture is at most one frame away: at 1 frame it is taken,
// at 3 it is left alone.
VideoReader& choose_reader(OpenVideo& video, double time, uint64_t moment, bool ahead, bool may_grow) {
    VideoReader *soonest = nullptr, *nearest = nullptr;
    std::optional<uint64_t> fewest;
    const auto distance = [number = int64_t(frame_at(video.probe(), time))](const VideoReader& reader) {
        return std::abs(reader.entry.last_frame - number);
    };
    for (VideoReader& reader : video.readers) {
        const auto frames = frames_until(reader, time);
        // Pictures shown now may take a reader that was reserved for a coming one, but not the
        // other way round.
        const bool needed = reader.shown == moment || (ahead && reader.wanted == moment);
        // A reader that skips several frames loses them, though its own layer may want them next.
        if (frames && (!needed || *frames <= 1) && (!fewest || *frames < *fewest))
            soonest = &reader, fewest = frames;
        if (!needed && (!nearest || distance(reader) < distance(*nearest))) nearest = &reader;
    }
    if (soonest) return *soonest;
    if (nearest) return *nearest;
    // Takes the last one, so that the first layers keep theirs.
    if (!may_grow) return video.readers.back();
    // Growing a deque at its end leaves references to its elements valid, so readers returned
    // earlier can still be used.
    return video.readers.emplace_back(open_again(video.readers.front().entry));
}

Result<VideoPicture, EngineError> read_video_picture(VideoReader& reader, double time) {
    const VideoProbe& probe = reader.entry.probe;
    const double within = std::fmin(time, probe.duration);  // NaN is refused below
    if (within < -time_tolerance) {
        return fail(MediaError(MediaError::Invalid{fill("영상 범위 밖의 시각 {}초", within)}));
    }
    if (time >= 0 && std::isfinite(time)) {
        // Looks by frame number first, so that a picture still held is returned without touching
        // the decoder.
        auto known = std::ranges::find(reader.recent, frame_at(probe, within), &VideoPicture::number);
        if (known != reader.recent.end()) return give_recent(reader, known);
    }
    DecodedFrame frame = TRY(decode_video_frame_at(reader.entry, time));
    // The decoder may answer with another number than the one computed from the time. If that
    // picture is held already, its existing content is returned instead of a second copy.
    auto known = std::ranges::find(reader.recent, frame.number, &VideoPicture::number);
    if (known != reader.recent.end()) return give_recent(reader, known);

    if (reader.recent.size() == recent_pictures) reader.recent.pop_back();
    reader.recent.push_front(
        {frame.number,
         {frame.start, frame.end},
         make_picture_content(frame.pixels, {frame.width, frame.height}, probe.has_alpha)});
    return reader.recent.front();
}

}  // namespace stage
