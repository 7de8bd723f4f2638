// A queue of sounds to be made. Up to three are made at once, but never two from the same source.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <set>

#include "editor_audio/cache/make_pcm.h"

namespace app {

struct DecodeJob {
    std::filesystem::path media;
    std::string source;                                 // name of the media's decoded sound
    std::string name;                                   // name of the sound to make
    std::shared_ptr<const AudioClips> clips = nullptr;  // if set, they are cut from the decoded sound
};

class DecodeQueue {
  public:
    // Called on a worker thread after each job, and may add more.
    using Done = std::function<void(const DecodeJob& job, const PcmAnswer<void>& made)>;
    DecodeQueue(PcmFiles& files, Done done) : files_(files), done_(std::move(done)) {}
    DecodeQueue(const DecodeQueue&) = delete;
    ~DecodeQueue();

    // Ignores jobs whose sound is already queued or being made.
    void add(DecodeJob job);
    // Cancels all jobs and refuses new ones.
    void stop() { cancel_->cancel(); }

  private:
    static constexpr size_t max_workers = 3;

    std::optional<DecodeJob> take_job();  // call with the lock held
    void decode_worker();
    PcmAnswer<void> make(const DecodeJob& job);

    PcmFiles& files_;
    const Done done_;
    const CancelPtr cancel_ = std::make_shared<stage::CancelToken>();
    std::mutex lock_;
    std::condition_variable ended_;
    std::deque<DecodeJob> jobs_;
    std::set<std::string> queued_, working_;  // names of the sounds to make, and of the sources in use
    size_t workers_ = 0;
};

}  // namespace app
