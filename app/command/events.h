// What the program tells its pages and its own parts.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace app {

// Bytes for a page: a head, and pixels that are shared instead of copied. To the page they are one body.
struct PageBytes {
    std::string type = "application/octet-stream";
    std::string head = {};
    std::shared_ptr<const uint8_t> pixels = nullptr;
    uint32_t width = 0, height = 0;  // of the pixels: RGBA, 8 bits each

    size_t pixel_bytes() const { return pixels ? size_t(width) * height * 4 : 0; }
    std::string joined() const {
        std::string all = head;
        if (pixels) all.append(reinterpret_cast<const char*>(pixels.get()), pixel_bytes());
        return all;
    }
};
using PagePayload = std::variant<std::string, PageBytes>;  // JSON text, or bytes

// The way back to one call of a page: it can be written to long after the call was answered.
struct Channel {
    std::string window;
    uint64_t number = 0;
    bool operator==(const Channel&) const = default;
};

struct PageMessage {
    std::string window;               // its label; empty: all of our pages
    std::string event;                // or, when empty:
    std::optional<uint64_t> channel;  // the channel of that number
    PagePayload payload;
};

// Any thread may send; each page gets everything in the order in which it was sent.
class EventBus {
  public:
    // Whoever shows the pages takes their messages. It only queues them: senders may hold locks.
    void set_pages(std::function<void(PageMessage)> deliver);
    // Sees all that goes to pages, for tests.
    void watch_pages(std::function<void(const PageMessage&)> watcher);

    // To all of our pages and to the program's own listeners.
    void emit(std::string event, std::string json);
    void emit_to(std::string window, std::string event, std::string json);
    void send(const Channel& channel, PagePayload payload);

    // Called on the sending thread: it only queues too.
    void listen(std::string event, std::function<void(const std::string& json)> listener);

  private:
    void deliver(PageMessage message);

    std::mutex lock_;
    std::function<void(PageMessage)> pages_;
    std::function<void(const PageMessage&)> watcher_;
    std::multimap<std::string, std::function<void(const std::string&)>, std::less<>> listeners_;
};

}  // namespace app
