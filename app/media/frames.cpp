#include "media/frames.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <thread>

#include "base/message.h"
#include "base/text/number_text.h"
#include "media/derived.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

// Where ffmpeg begins to read for a frame, in seconds, and how it puts what it reads on the grid of frames.
struct FrameTiming {
    double seek = 0;
    std::string filter;
};
FrameTiming frame_timing(const FrameStreamKey& key, uint64_t frame) {
    const double fps = key.rate / 1000.0, speed = key.speed / 1000.0, start = double(key.source_start) / 1e6;
    const double seek = std::max(std::floor(start + double(frame) * speed / fps - 0.25), 0.0);
    // Half a frame early, and a little less, so that rounding up finds the frame that is shown.
    const double offset = seek - start - 0.5 / fps + 0.0000033;
    return {seek, fill("settb=AVTB,setpts='round(ceil((PTS*TB+{})*{}/{})/{}/TB)',settb=1/{},"
                       "fps={}:round=up:start_time={}",
                       fixed_number(offset, 9), sentence_number(fps), sentence_number(speed),
                       sentence_number(fps), sentence_number(fps), sentence_number(fps),
                       fixed_number(std::floor(double(frame) * 1e6 / fps) / 1e6, 6))};
}

constexpr size_t max_window = 40;     // frames kept of a stream
constexpr uint64_t max_forward = 90;  // frames that are read on instead of seeking
constexpr size_t max_jpeg = 64 << 20;

// A running ffmpeg that gives one JPEG after the other.
class JpegReader {
  public:
    static std::optional<JpegReader> start(const MediaJob& job, uint32_t height, double seek,
                                           const std::string& filter = {}) {
        const std::string time = sentence_number(seek);
        // The beginning needs no search, which fails in recordings that broke off.
        auto command =
            seek > 0 ? jpeg_command(job, height, {"-v", "error", "-noaccurate_seek", "-ss", time}, filter)
                     : jpeg_command(job, height, {"-v", "error"}, filter);
        if (!command) return {};
        command->add({"-vsync", "passthrough", "-q:v", "2", "-"});
        command->output = true;
        auto child = start_child(*command);
        return child ? std::optional(JpegReader(*std::move(child))) : std::nullopt;
    }
    FrameJpeg next() {
        for (size_t searched = 0;;) {
            const size_t end = buffer_.find("\xff\xd9", searched);
            if (end != buffer_.npos) {
                auto jpeg = std::make_shared<std::string>(buffer_, 0, end + 2);
                buffer_.erase(0, end + 2);
                return jpeg;
            }
            searched = buffer_.empty() ? 0 : buffer_.size() - 1;
            uint8_t piece[65536];
            const auto size = child_.read(piece);
            if (!size || *size == 0 || buffer_.size() > max_jpeg) return nullptr;
            buffer_.append(reinterpret_cast<const char*>(piece), *size);
        }
    }
    bool succeeded() {
        const auto end = child_.wait();
        return end && end->succeeded();
    }

  private:
    explicit JpegReader(ChildProcess child) : child_(std::move(child)) {}
    ChildProcess child_;
    std::string buffer_;
};

// Some files end before their length says so: looks ever further from there.
FrameJpeg last_frame(const MediaJob& job, uint32_t height) {
    for (const double back : {1.0, 10.0, 100.0, double(INFINITY)}) {
        const double seek = std::floor(std::max(job.duration - back, 0.0));
        auto reader = JpegReader::start(job, height, seek);
        FrameJpeg last;
        while (FrameJpeg frame = reader ? reader->next() : nullptr) last = std::move(frame);
        if (last || back >= job.duration) return last;
    }
    return nullptr;
}

class FrameStream {
  public:
    FrameJpeg frame(const MediaJob& job, const FrameStreamKey& key, uint64_t wanted) {
        std::lock_guard guard(lock_);
        if (const auto at = window_.find(wanted); reader_ && at != window_.end()) return at->second;
        const bool follows = reader_ && wanted >= next_ && (wanted - next_ < max_forward || ended_);
        if (!follows && !restart(job, key, wanted)) return nullptr;
        while (!ended_ && next_ <= wanted) {
            FrameJpeg frame = reader_->next();
            frame ? keep(std::move(frame)) : void(ended_ = true);
        }
        if (window_.empty()) {
            FrameJpeg last = reader_->succeeded() ? last_frame(job, key.height) : nullptr;
            if (!last) return reader_.reset(), nullptr;
            keep(std::move(last));
        }
        const auto at = window_.find(wanted);
        return at == window_.end() ? window_.rbegin()->second : at->second;
    }

  private:
    // A little before the frame, so that its neighbours are there too.
    bool restart(const MediaJob& job, const FrameStreamKey& key, uint64_t wanted) {
        reader_.reset();
        window_.clear();
        ended_ = false;
        next_ = wanted - std::min<uint64_t>(wanted, key.reverse ? 36 : 6);
        const FrameTiming timing = frame_timing(key, next_);
        reader_ = JpegReader::start(job, key.height, timing.seek, timing.filter + ",");
        return reader_.has_value();
    }
    void keep(FrameJpeg frame) {
        window_.emplace(next_++, std::move(frame));
        if (window_.size() > max_window) window_.erase(window_.begin());
    }

    std::mutex lock_;
    std::optional<JpegReader> reader_;
    uint64_t next_ = 0;  // the frame that the reader gives next
    std::map<uint64_t, FrameJpeg> window_;
    bool ended_ = false;
};

// ---- All streams

struct KnownStream {
    std::shared_ptr<FrameStream> stream = std::make_shared<FrameStream>();
    Clock::time_point used = Clock::now();
    bool is_idle(std::chrono::seconds time) const {
        return stream.use_count() == 1 && Clock::now() - used >= time;
    }
};
using Streams = std::map<FrameStreamKey, KnownStream>;

std::mutex table_lock;
Streams& streams = *new Streams;
bool reaper_runs = false;

// Streams end when they are let go of, which may take a moment: never under the table's lock.
template <class Test>
Streams take_out(Test&& test) {
    Streams taken;
    for (auto at = streams.begin(); at != streams.end();) {
        const auto each = at++;
        if (test(*each)) taken.insert(streams.extract(each));
    }
    return taken;
}

void reap_streams() {
    for (bool any = true; any;) {
        std::this_thread::sleep_for(2s);
        Streams old;
        std::lock_guard guard(table_lock);
        old = take_out([](const auto& each) { return each.second.is_idle(20s); });
        any = reaper_runs = !streams.empty();
    }
}

// Makes room for one more: the longest unused goes, one just used only when there are far too many.
Streams evict() {
    const size_t limit = std::clamp(std::thread::hardware_concurrency(), 6u, 12u);
    Streams evicted;
    while (streams.size() >= limit) {
        const auto oldest = [](std::chrono::seconds idle) {
            auto found = streams.end();
            for (auto at = streams.begin(); at != streams.end(); ++at) {
                const bool is_older = found == streams.end() || at->second.used < found->second.used;
                if (at->second.is_idle(idle) && is_older) found = at;
            }
            return found;
        };
        auto victim = oldest(3s);
        if (victim == streams.end() && streams.size() >= 2 * limit) victim = oldest(0s);
        if (victim == streams.end()) break;
        evicted.insert(streams.extract(victim));
    }
    return evicted;
}

std::shared_ptr<FrameStream> find_stream(const FrameStreamKey& key) {
    Streams evicted;
    std::lock_guard guard(table_lock);
    if (!std::exchange(reaper_runs, true)) std::thread(reap_streams).detach();
    if (!streams.contains(key)) evicted = evict();
    KnownStream& known = streams[key];
    known.used = Clock::now();
    return known.stream;
}

}  // namespace

FrameJpeg editor_frame_by_index(const MediaJob& job, const FrameStreamKey& key, uint64_t frame) {
    return find_stream(key)->frame(job, key, frame);
}

FrameJpeg editor_frame_at_time(const MediaJob& job, uint32_t height, uint32_t mapping, bool reverse,
                               double time, double rate) {
    const MediaProbe& probe = job.probe();
    // A rate at which no picture is lost, but not more of them than anybody sees.
    const double own = std::min(std::max(probe.fps, std::min(probe.finest_fps, std::max(rate, 60.0))), 240.0);
    const FrameStreamKey key = {.media = job.cache.key,
                                .stamp = job.cache.stamp,
                                .rate = uint32_t(std::round((own >= 1 ? own : rate) * 1000)),
                                .height = height,
                                .mapping = mapping,
                                .reverse = reverse};
    const double frame = std::floor((std::max(time, 0.0) + 0.5 / rate - 0.0000033) * (key.rate / 1000.0));
    return editor_frame_by_index(job, key, uint64_t(std::clamp(frame, 0.0, max_frame)));
}

void drop_frame_streams(const std::string& media) {
    Streams dropped;
    std::lock_guard guard(table_lock);
    dropped = take_out([&](const auto& each) { return each.first.media == media; });
}

void clear_frame_streams() {
    Streams dropped;
    std::lock_guard guard(table_lock);
    dropped.swap(streams);
}

}  // namespace app
