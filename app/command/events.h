// Events, from the program to its pages and to its own parts.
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

// Bytes for a page: a head followed by pixels, which are shared instead of copied. The page gets them as one
// body.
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
using PagePayload = std::variant<std::string, PageBytes>;  // JSON text or bytes

// Leads back to one call of a page. It can still be written to long after the call was answered.
struct Channel {
    std::string window;
    uint64_t number = 0;
    bool operator==(const Channel&) const = default;
};

struct PageMessage {
    std::string window;  // its label; empty: all of our pages
    std::string event;   // if empty, `channel` is used
    std::optional<uint64_t> channel;
    PagePayload payload;
};

// Any thread may send. Every page gets the messages in the order in which they were sent.
class EventBus {
  public:
    // Sets who takes messages to the pages. It must only queue them, as senders may hold locks.
    void set_pages(std::function<void(PageMessage)> deliver);
    // Shows tests everything that is sent to pages.
    void watch_pages(std::function<void(const PageMessage&)> watcher);

    // Sends an event to all of our pages and to the program's own listeners.
    void emit(std::string event, std::string json);
    void emit_to(std::string window, std::string event, std::string json);
    void send(const Channel& channel, PagePayload payload);

    // The listener is called on the sending thread, so it must only queue its work too.
    void listen(std::string event, std::function<void(const std::string& json)> listener);

  private:
    void deliver(PageMessage message);

    std::mutex lock_;
    std::function<void(PageMessage)> pages_;
    std::function<void(const PageMessage&)> watcher_;
    std::multimap<std::string, std::function<void(const std::string&)>, std::less<>> listeners_;
};

}  // namespace app
