// Makes each sound only once, since that costs time or money. Others who ask for the same one meanwhile wait,
// and then find it.
#pragma once

#include <condition_variable>
#include <mutex>
#include <set>
#include <string>

namespace app {

class SoundTurn {
  public:
    explicit SoundTurn(std::string key) : key_(std::move(key)) {
        std::unique_lock guard(lock_);
        ended_.wait(guard, [this] { return running_.insert(key_).second; });
    }
    SoundTurn(const SoundTurn&) = delete;
    ~SoundTurn() {
        {
            std::lock_guard guard(lock_);
            running_.erase(key_);
        }
        ended_.notify_all();
    }

  private:
    std::string key_;
    static inline std::mutex lock_;
    static inline std::condition_variable ended_;
    static inline std::set<std::string> running_;
};

}  // namespace app
