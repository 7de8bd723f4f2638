// The work on the library's videos: three at once, in the order in which they came. One for each program.
//
//     std::optional<JobPlace> place = queue.try_take(id);
//     if (place) queue.run(std::move(*place), [](JobPlace place) { …; place.release(); tell(); });
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>

namespace app {

// Whoever holds it has the job for itself: its folder has one writer at a time. Lets go by itself.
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

class VideoQueue {
  public:
    using Work = std::move_only_function<void(JobPlace)>;

    VideoQueue();
    ~VideoQueue();  // once nothing runs any more

    // None when somebody has the job, or the program ends.
    std::optional<JobPlace> try_take(const std::string& id);
    // Waits for it; none when the program ends.
    std::optional<JobPlace> take(const std::string& id);
    bool is_taken(const std::string& id) const;

    // On a thread that may wait. Work lets go of its job before it tells anybody that it is done.
    void run(JobPlace place, Work work);

    // The program ends: nothing more starts, and what runs writes no end, so the next start takes it up.
    void close();
    bool is_closed() const;

  private:
    struct Waiting {
        JobPlace place;
        Work work;
    };
    void start_waiting();  // needs the lock

    std::shared_ptr<JobPlace::Taken> taken_;
    std::mutex lock_;
    std::condition_variable ended_;
    std::deque<Waiting> waiting_;
    int running_ = 0;
};

}  // namespace app
