#include "media/frames.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <condition_variable>
#include <functional>
#include <future>
#include <map>
#include <thread>
#include <vector>

#include "base/message.h"
#include "base/text/number_text.h"
#include "media/pictures.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;
using namespace std::string_view_literals;
using Clock = std::chrono::steady_clock;

namespace {

// Numbers the frames of a video at an even rate, starting at its beginning. Clips that follow each other in a
// recording use the same numbers, so they can share a stream.
struct FrameGrid {
    std::string media, stamp;
    uint32_t rate = 0, speed = 1000;  // thousandths
    uint32_t shift = 0;               // offset of frame 0, in parts of a frame
    uint32_t height = 0;
    bool backwards = false;
    bool operator==(const FrameGrid&) const = default;

    static constexpr double parts = 64;
    double step() const { return double(speed) / rate; }  // seconds of the video
};

// Where ffmpeg starts reading for a frame, in seconds, and the filter that numbers its pictures.
struct FrameTiming {
    double seek = 0;
    std::string filter;
};
FrameTiming frame_timing(const FrameGrid& grid, uint64_t frame) {
    const double fps = grid.rate / 1000.0, speed = grid.speed / 1000.0;
    const double start = grid.shift / FrameGrid::parts * grid.step();
    const double seek = std::max(std::floor(start + double(frame) * grid.step() - 0.25), 0.0);
    // Slightly less than half a frame early, so that rounding up finds the frame that is shown.
    const double offset = seek - start - 0.5 / fps + 0.0000033;
    return {seek, fill("settb=AVTB,setpts='round(ceil((PTS*TB+{})*{}/{})/{}/TB)',settb=1/{},"
                       "fps={}:round=up:start_time={},",
                       fixed_number(offset, 9), sentence_number(fps), sentence_number(speed),
                       sentence_number(fps), sentence_number(fps), sentence_number(fps),
                       fixed_number(std::floor(double(frame) * 1e6 / fps) / 1e6, 6))};
}

constexpr size_t max_window = 40;     // frames that a stream keeps, with those that it has read ahead
constexpr uint64_t back_part = 36;    // frames to read at once for playing backwards
constexpr uint64_t max_shown = 3;     // frames to keep after they were shown, so that two parts fit
constexpr uint32_t steady_steps = 7;  // as many steps back in a row are taken for playing
constexpr uint64_t max_forward = 90;  // frames to read through rather than seek
constexpr size_t max_picture = 64 << 20;
constexpr std::string_view threads = "4";  // more threads need more memory but are hardly faster

// Runs ffmpeg and reads one picture after another from it.
class PictureReader {
  public:
    static std::optional<PictureReader> start(const MediaJob& job, uint32_t height, double seek,
                                              const std::shared_ptr<CancelToken>& cancel,
                                              std::string_view timing = {}) {
        const PictureForm form = picture_form(job.probe());
        const std::string time = sentence_number(seek);
        // Doesn't seek to the beginning, as that fails in recordings that broke off.
        auto command =
            seek > 0 ? picture_command(job, form, height,
                                       {"-v", "error", "-threads", threads, "-noaccurate_seek", "-ss", time},
                                       timing)
                     : picture_command(job, form, height, {"-v", "error", "-threads", threads}, timing);
        if (!command) return {};
        // Otherwise ffmpeg would repeat the first picture if the sound starts before it.
        command->add({"-fps_mode", "passthrough", "-threads", threads, "-q:v", "2", "-"});
        command->output = true;
        command->cancel = cancel;
        auto child = start_child(*command);
        return child ? std::optional(PictureReader(*std::move(child), form)) : std::nullopt;
    }
    FramePicture next() {
        for (size_t searched = 0;;) {
            const size_t end = buffer_.find(ending_, searched);
            if (end != buffer_.npos) {
                auto picture = std::make_shared<std::string>(buffer_, 0, end + ending_.size());
                buffer_.erase(0, end + ending_.size());
                return picture;
            }
            searched = buffer_.size() - std::min(buffer_.size(), ending_.size() - 1);
            uint8_t piece[65536];
            const auto size = child_.read(piece);
            if (!size || *size == 0 || buffer_.size() > max_picture) return nullptr;
            buffer_.append(reinterpret_cast<const char*>(piece), *size);
        }
    }
    // Waits for ffmpeg's end and returns its status like waitpid.
    int status() {
        if (!status_) {
            const auto end = child_.wait();
            status_ = end ? end->status : W_EXITCODE(1, 0);
        }
        return *status_;
    }
    // Another thread that is waiting for a picture gets none.
    void stop() { child_.kill(); }

  private:
    PictureReader(ChildProcess child, PictureForm form)
        : child_(std::move(child)),
          ending_(form == PictureForm::Png ? "IEND\xae\x42\x60\x82"sv : "\xff\xd9"sv) {}
    ChildProcess child_;
    std::optional<int> status_;
    std::string_view ending_;  // the bytes that end each picture
    std::string buffer_;
};

// Some films end earlier than their length says, so this looks further and further back.
FramePicture last_frame(const MediaJob& job, uint32_t height, const std::shared_ptr<CancelToken>& cancel) {
    for (const double back : {1.0, 10.0, 100.0, double(INFINITY)}) {
        const double seek = std::floor(std::max(job.duration - back, 0.0));
        auto reader = PictureReader::start(job, height, seek, cancel);
        FramePicture last;
        while (FramePicture frame = reader ? reader->next() : nullptr) last = std::move(frame);
        if (last || back >= job.duration) return last;
    }
    return nullptr;
}

class FrameStream {
  public:
    FrameStream() = default;
    FrameStream(const FrameStream&) = delete;
    ~FrameStream() {
        if (ahead_.valid()) drop_ahead();
    }
    FramePicture frame(const MediaJob& job, const FrameGrid& grid, uint64_t wanted) {
        std::lock_guard guard(lock_);
        if (wanted != last_) {
            goes_back_ = wanted < last_;
            // Reading ahead doesn't help a page that skips whole parts.
            steps_back_ = goes_back_ && last_ - wanted <= back_part ? steps_back_ + 1 : 0;
            last_ = wanted;
        }
        if (ahead_.valid() && !window_.contains(wanted)) {
            const bool is_there = wanted >= next_ && wanted < window_.begin()->first;
            is_there ? take_ahead() : drop_ahead();
        }
        FramePicture found = find(job, grid, wanted);
        if (steps_back_ >= steady_steps && window_.contains(wanted)) read_ahead(job, grid, wanted);
        return found;
    }
    // Whoever is waiting for a frame gets none. The stream can't be used again.
    void stop() { cancel_->cancel(); }

  private:
    using Pictures = std::map<uint64_t, FramePicture>;

    FramePicture find(const MediaJob& job, const FrameGrid& grid, uint64_t wanted) {
        if (const auto at = window_.find(wanted); reader_ && at != window_.end()) return at->second;
        const bool follows = reader_ && wanted >= next_ && (wanted - next_ < max_forward || ended_);
        if (!follows && !restart(job, grid, wanted)) return nullptr;
        // If ffmpeg was killed, for example because memory ran out, the film goes on after its last picture.
        for (bool again = false; !ended_ && next_ <= wanted;) {
            if (FramePicture frame = reader_->next()) {
                keep(std::move(frame));
            } else if (!WIFSIGNALED(reader_->status())) {
                ended_ = true;
            } else if (std::exchange(again, true) || !restart(job, grid, wanted)) {
                return reader_.reset(), nullptr;
            }
        }
        if (window_.empty()) {
            FramePicture last = reader_->status() == 0 ? last_frame(job, grid.height, cancel_) : nullptr;
            if (!last) return reader_.reset(), nullptr;
            keep(std::move(last));
        }
        const auto at = window_.find(wanted);
        return at == window_.end() ? window_.rbegin()->second : at->second;
    }

    // Starts a little before the frame, so that its neighbours are there too, and further back if the film is
    // played backwards.
    bool restart(const MediaJob& job, const FrameGrid& grid, uint64_t wanted) {
        window_.clear();
        return start(job, grid, wanted - std::min(wanted, grid.backwards || goes_back_ ? back_part : 6));
    }
    bool start(const MediaJob& job, const FrameGrid& grid, uint64_t first) {
        reader_.reset();
        ended_ = false;
        next_ = first;
        const FrameTiming timing = frame_timing(grid, next_);
        reader_ = PictureReader::start(job, grid.height, timing.seek, cancel_, timing.filter);
        return reader_.has_value();
    }
    void keep(FramePicture frame) {
        window_.emplace(next_++, std::move(frame));
        if (window_.size() > max_window) window_.erase(window_.begin());
    }

    // Reads the part before the window while the window is shown, and only as fast as frames of the window
    // can be dropped. Until `ahead_` has been taken, its thread owns the reader, and `next_` is its first
    // frame.
    void read_ahead(const MediaJob& job, const FrameGrid& grid, uint64_t shown) {
        const uint64_t end = window_.begin()->first;
        if (end == 0) return;
        window_.erase(window_.upper_bound(shown + max_shown), window_.end());
        make_room();
        if (ahead_.valid() || !start(job, grid, end - std::min(end, back_part))) return;
        ahead_ = std::async(std::launch::async, [this, first = next_, end] {
            Pictures part;
            for (uint64_t frame = first; frame < end; ++frame) {
                for (size_t room; part.size() >= (room = room_);) room_.wait(room);
                FramePicture picture = reader_->next();
                if (!picture) break;
                part.emplace(frame, std::move(picture));
            }
            return part;
        });
    }
    void make_room() {
        room_ = max_window - window_.size();
        room_.notify_one();
    }
    void take_ahead() {
        window_.clear();
        make_room();
        window_ = ahead_.get();
        next_ += window_.size();
    }
    void drop_ahead() {
        reader_->stop();
        take_ahead();
        reader_.reset();
    }

    const std::shared_ptr<CancelToken> cancel_ = std::make_shared<CancelToken>();
    std::mutex lock_;
    std::optional<PictureReader> reader_;
    uint64_t next_ = 0;  // the frame that the reader returns next
    Pictures window_;
    bool ended_ = false;
    uint64_t last_ = 0;        // the last frame requested
    bool goes_back_ = false;   // whether a later one was requested before it
    uint32_t steps_back_ = 0;  // how many short steps back there were in a row
    std::future<Pictures> ahead_;
    std::atomic<size_t> room_ = 0;  // how many frames may be read ahead
};

// ---- All streams

struct KnownStream {
    const FrameGrid grid;
    const std::string clip;                 // the clip that it was started for
    const size_t bytes;                     // memory that its ffmpeg may need
    uint64_t at = 0;                        // the last frame requested
    std::vector<FrameViewer> waiting = {};  // those who wait for a frame
    Clock::time_point used = {};
    FrameStream stream = {};

    bool is_idle(std::chrono::seconds time) const { return waiting.empty() && Clock::now() - used >= time; }
    // Whether the frame is still there, or near enough to read on to it.
    bool reaches(uint64_t frame) const { return frame < at + max_forward && frame + max_window > at + 6; }
    uint64_t distance(uint64_t frame) const { return std::max(frame, at) - std::min(frame, at); }
};
using StreamPtr = std::shared_ptr<KnownStream>;
using Streams = std::vector<StreamPtr>;

std::mutex table_lock;
std::condition_variable freed;  // signalled when a caller has its frame
Streams& streams = *new Streams;
bool reaper_runs = false;

// Returns the streams that it removes, so that callers can release the lock before they are destroyed: ending
// ffmpeg may take a moment.
template <class Test>
Streams take_out(Test&& test) {
    const auto taken = std::ranges::stable_partition(streams, std::not_fn(test));
    Streams out(std::make_move_iterator(taken.begin()), std::make_move_iterator(taken.end()));
    streams.erase(taken.begin(), taken.end());
    return out;
}

void reap_streams() {
    for (bool any = true; any;) {
        std::this_thread::sleep_for(2s);
        Streams old;
        std::lock_guard guard(table_lock);
        old = take_out([](const StreamPtr& each) { return each->is_idle(20s); });
        any = reaper_runs = !streams.empty();
    }
}

// Limits the memory of all streams together to a quarter of the machine's.
size_t most_bytes() {
    static const size_t most = size_t(sysconf(_SC_PHYS_PAGES)) / 4 * size_t(sysconf(_SC_PAGESIZE));
    return most;
}
// ffmpeg needs about 55 bytes per pixel, whatever the codec.
size_t needed_bytes(const MediaProbe& probe) {
    return (size_t(60) << 20) + size_t(probe.width) * probe.height * 55;
}

// Makes room for another stream by removing the ones unused for longest. Those used a moment ago are removed
// only if there is no other way. Returns false if all streams are in use.
bool make_room(size_t bytes, Streams& gone) {
    const size_t limit = std::clamp(std::thread::hardware_concurrency(), 6u, 12u);
    for (;;) {
        size_t taken = bytes;
        for (const StreamPtr& each : streams) taken += each->bytes;
        const bool is_full = !streams.empty() && (taken > most_bytes() || streams.size() >= 2 * limit);
        if (!is_full && streams.size() < limit) return true;
        auto victim = streams.end();
        for (auto at = streams.begin(); at != streams.end(); ++at) {
            const bool is_older = victim == streams.end() || (*at)->used < (*victim)->used;
            if ((*at)->is_idle(is_full ? 0s : 3s) && is_older) victim = at;
        }
        if (victim == streams.end()) return !is_full;
        gone.push_back(std::move(*victim));
        streams.erase(victim);
    }
}

// Prefers the stream closest to the frame, then one of the same clip, which has to seek. Streams of other
// clips aren't moved, since those may need their place in the video.
StreamPtr find_stream(const FrameGrid& grid, const std::string& clip, uint64_t frame) {
    StreamPtr near, own;
    for (const StreamPtr& each : streams) {
        if (each->grid != grid) continue;
        if (each->reaches(frame) && (!near || each->distance(frame) < near->distance(frame))) near = each;
        if (each->waiting.empty() && each->clip == clip) own = each;
    }
    return near ? near : own;
}

// Ends streams that only earlier turns of this page are waiting for, except one that is about to read this
// frame.
void stop_outdated(const FrameGrid& grid, uint64_t frame, const FrameViewer& viewer, Streams& gone) {
    const auto is_old = [&](const FrameViewer& other) {
        return other.page == viewer.page && other.turn < viewer.turn;
    };
    Streams old = take_out([&](const StreamPtr& each) {
        const bool comes = each->grid == grid && frame >= each->at && each->reaches(frame);
        return !comes && !each->waiting.empty() && std::ranges::all_of(each->waiting, is_old);
    });
    for (StreamPtr& each : old) {
        each->stream.stop();
        gone.push_back(std::move(each));
    }
}

// Marks a stream as in use while a caller waits for a frame.
class StreamUse {
  public:
    StreamUse(const MediaJob& job, const FrameGrid& grid, const std::string& clip, uint64_t frame,
              const FrameViewer& viewer)
        : viewer_(viewer) {
        const size_t bytes = needed_bytes(job.probe());
        Streams gone;
        std::unique_lock guard(table_lock);
        if (!viewer.page.empty()) stop_outdated(grid, frame, viewer, gone);
        while (!(known_ = find_stream(grid, clip, frame))) {
            if (make_room(bytes, gone)) {
                known_ = streams.emplace_back(std::make_shared<KnownStream>(grid, clip, bytes));
                break;
            }
            if (gone.empty()) freed.wait(guard);
            guard.unlock();
            gone.clear();
            guard.lock();
        }
        if (!std::exchange(reaper_runs, true)) std::thread(reap_streams).detach();
        known_->waiting.push_back(viewer), known_->at = frame;
        guard.unlock();
    }
    StreamUse(const StreamUse&) = delete;
    ~StreamUse() {
        {
            std::lock_guard guard(table_lock);
            known_->waiting.erase(std::ranges::find(known_->waiting, viewer_));
            known_->used = Clock::now();
        }
        freed.notify_all();
    }
    FrameStream& stream() { return known_->stream; }

  private:
    const FrameViewer& viewer_;
    StreamPtr known_;
};

FramePicture read_frame(const MediaJob& job, const FrameGrid& grid, const std::string& clip, uint64_t frame,
                        const FrameViewer& viewer) {
    return StreamUse(job, grid, clip, frame, viewer).stream().frame(job, grid, frame);
}

}  // namespace

FramePicture editor_frame_by_index(const MediaJob& job, const ClipFrame& wanted, const FrameViewer& viewer) {
    FrameGrid grid = {.media = job.cache.key,
                      .stamp = job.cache.stamp,
                      .rate = uint32_t(std::round(wanted.fps * 1000)),
                      .speed = uint32_t(std::round(wanted.speed * 1000)),
                      .height = wanted.height};
    const double parts = std::round(wanted.source_start / grid.step() * FrameGrid::parts);
    grid.shift = uint32_t(std::fmod(parts, FrameGrid::parts));
    const uint64_t first = uint64_t(parts / FrameGrid::parts);
    return read_frame(job, grid, sentence_number(wanted.source_start), first + wanted.frame, viewer);
}

FramePicture editor_frame_at_time(const MediaJob& job, const SourceMoment& wanted,
                                  const FrameViewer& viewer) {
    const MediaProbe& probe = job.probe();
    // High enough that no picture is lost, but no higher than people can see.
    const double own =
        std::min(std::max(probe.fps, std::min(probe.finest_fps, std::max(wanted.fps, 60.0))), 240.0);
    const FrameGrid grid = {.media = job.cache.key,
                            .stamp = job.cache.stamp,
                            .rate = uint32_t(std::round((own >= 1 ? own : wanted.fps) * 1000)),
                            .height = wanted.height,
                            .backwards = wanted.backwards};
    const double frame =
        std::floor((std::max(wanted.time, 0.0) + 0.5 / wanted.fps - 0.0000033) * (grid.rate / 1000.0));
    return read_frame(job, grid, fill("k{}", wanted.mapping), uint64_t(std::clamp(frame, 0.0, max_frame)),
                      viewer);
}

void drop_frame_streams(const std::string& media) {
    Streams dropped;
    std::lock_guard guard(table_lock);
    dropped = take_out([&](const StreamPtr& each) { return each->grid.media == media; });
}

void clear_frame_streams() {
    Streams dropped;
    std::lock_guard guard(table_lock);
    dropped.swap(streams);
}

}  // namespace app
