// Queues messages for pages. A page's `window.hear` takes them as a JSON array with items such as
//
//     ["event", name, payload]     ["channel", number, payload]
//     ["bytes", number, base64]    ["fetch", number, id]
//
// Bytes that are too long for a script are kept here until their page fetches them, once.
#pragma once

#include <deque>
#include <mutex>
#include <unordered_map>

#include "command/events.h"

namespace app {

class PageFeed {
  public:
    // `wake` is called under locks when there are new messages, so it must only queue work.
    explicit PageFeed(std::function<void()> wake) : wake_(std::move(wake)) {}

    void push(PageMessage message);       // from any thread
    std::vector<PageMessage> take_all();  // in order

    // Returns the JSON for one message. Long bytes are kept here until they are fetched.
    std::string item(PageMessage message);
    // Returns nothing if they were fetched already, belong to another window, or were dropped for later ones.
    std::optional<PageBytes> fetch(const std::string& window, uint64_t id);

    static constexpr size_t max_inline_bytes = 4096;
    static constexpr size_t max_waiting = 64;  // bodies; a frame takes about 8 MB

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
