// Sounds that are still to be made: at most three at once, and never two out of the same source.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <set>

#include "editor_audio/cache/make_pcm.h"

namespace app {

struct DecodeJob {
    std::filesystem::path media;
    std::string source;                                 // the name of its decoded sound
    std::string name;                                   // what is to be made
    std::shared_ptr<const AudioClips> clips = nullptr;  // out of that sound; none: the sound itself
};

class DecodeQueue {
  public:
    // Called on a worker after each job. It may add further ones.
    using Done = std::function<void(const DecodeJob& job, const PcmAnswer<void>& made)>;
    DecodeQueue(PcmFiles& files, Done done) : files_(files), done_(std::move(done)) {}
    DecodeQueue(const DecodeQueue&) = delete;
    ~DecodeQueue();

    // Once, however often it is asked for.
    void add(DecodeJob job);
    // Ends all programs. Nothing starts any more.
    void stop() { cancel_->cancel(); }

  private:
    static constexpr size_t max_workers = 3;

    std::optional<DecodeJob> take_job();  // with the lock held
    void decode_worker();
    PcmAnswer<void> make(const DecodeJob& job);

    PcmFiles& files_;
    const Done done_;
    const CancelPtr cancel_ = std::make_shared<stage::CancelToken>();
    std::mutex lock_;
    std::condition_variable ended_;
    std::deque<DecodeJob> jobs_;
    std::set<std::string> queued_, working_;  // what is to be made, and the sources that are in use
    size_t workers_ = 0;
};

}  // namespace app
