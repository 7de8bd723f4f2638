// Messages on their way to pages, as `window.hear` of a page takes them: a JSON array of
//
//     ["event", name, payload]     ["channel", number, payload]
//     ["bytes", number, base64]    ["fetch", number, id]
//
// Bytes that are too long for a script wait here until their page fetches them, once.
#pragma once

#include <deque>
#include <mutex>
#include <unordered_map>

#include "command/events.h"

namespace app {

class PageFeed {
  public:
    // `wake` is called when there is something to take again, under locks: it only queues.
    explicit PageFeed(std::function<void()> wake) : wake_(std::move(wake)) {}

    void push(PageMessage message);       // from any thread
    std::vector<PageMessage> take_all();  // in order

    // The item of one message. May keep its bytes.
    std::string item(PageMessage message);
    // None when they were fetched already, belong to another window, or made room for later ones.
    std::optional<PageBytes> fetch(const std::string& window, uint64_t id);

    static constexpr size_t max_inline_bytes = 4096;
    static constexpr size_t max_waiting = 64;  // bodies; frames have 8 MB

  private:
    struct Waiting {
        uint64_t id;
        std::string window;
        PageBytes bytes;
    };
    std::function<void()> wake_;
    std::mutex lock_;
    std::vector<PageMessage> messages_;
    std::deque<Waiting> waiting_;
    uint64_t last_id_ = 0;
};

}  // namespace app
