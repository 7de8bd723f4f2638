// Runs the work on the library's videos, three jobs at a time, in order. Downloads have an order of their
// own, so that nothing else waits for slow sites. Each program has one queue.
//
//     std::optional<JobPlace> place = queue.try_take(id);
//     if (place) queue.run(std::move(*place), [](JobPlace place) { …; place.release(); tell(); });
#pragma once

#include <array>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>

namespace app {

// Exclusive access to a job, so that only one writer uses its folder. It ends automatically.
class JobPlace {
  public:
    JobPlace(JobPlace&&) noexcept = default;
    JobPlace& operator=(JobPlace&&) = delete;
    ~JobPlace() { release(); }
    void release();

    const std::string& id() const { return id_; }

  private:
    friend class VideoQueue;
    struct Taken;
    JobPlace(std::shared_ptr<Taken> taken, std::string id) : taken_(std::move(taken)), id_(std::move(id)) {}
    std::shared_ptr<Taken> taken_;
    std::string id_;
};

enum class VideoWork : uint8_t { Here, Download };

class VideoQueue {
  public:
    using Work = std::move_only_function<void(JobPlace)>;

    VideoQueue();
    ~VideoQueue();  // waits until nothing is running

    // Returns nothing if the job is in use or the program is ending.
    std::optional<JobPlace> try_take(const std::string& id);
    // Waits for access. Returns nothing if the program is ending.
    std::optional<JobPlace> take(const std::string& id);
    bool is_taken(const std::string& id) const;

    // The work runs on a thread that may wait. It must release its job before it tells anybody that it is
    // done.
    void run(JobPlace place, Work work, VideoWork kind = VideoWork::Here);
    // Whether more of this kind is to be done than can run at once.
    bool has_waiting(VideoWork kind);

    // Called when the program ends. Nothing new starts, and running work doesn't record its end, so that it
    // is continued at the next start.
    void close();
    bool is_closed() const;

  private:
    struct Waiting {
        JobPlace place;
        Work work;
    };
    struct Line {
        std::deque<Waiting> waiting;
        int running = 0;
    };
    void start_waiting(Line& line);  // the lock must be held

    std::shared_ptr<JobPlace::Taken> taken_;
    std::mutex lock_;
    std::condition_variable ended_;
    std::array<Line, 2> lines_;  // for each kind
};

}  // namespace app
