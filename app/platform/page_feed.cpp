/*
 * Queues messages for pages and writes each as a JSON array of kind, channel or event name, and
 * content. Bytes too large to go inline stay here under a number, which the page's window then
 * trades for them through fetch. Both queues share one lock.
 */
#include "platform/page_feed.h"

#include <algorithm>
#include <utility>

#include "base/json/write.h"
#include "base/text/base64.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t max_waiting_bytes = 256 << 20;

size_t size_of(const PageBytes& bytes) {
    return bytes.head.size() + bytes.pixel_bytes();
}

}  // namespace

void PageFeed::push(PageMessage message) {
    std::lock_guard guard(lock_);
    messages_.push_back(std::move(message));
    // Only the first message in an empty queue wakes the reader; later ones leave with the same
    // take_all, which empties the queue and so arms the next wake.
    if (messages_.size() == 1) wake_();
}

std::vector<PageMessage> PageFeed::take_all() {
    std::lock_guard guard(lock_);
    return std::exchange(messages_, {});
}

std::string PageFeed::item(PageMessage message) {
    auto* bytes = std::get_if<PageBytes>(&message.payload);
    const bool is_short = bytes && size_of(*bytes) <= max_inline_bytes;
    JsonWriter out;
    out.text(!bytes ? message.channel ? "channel" : "event" : is_short ? "bytes" : "fetch");
    std::string item = "[" + out.take() + ",";
    if (message.channel) {
        item += std::to_string(*message.channel);
    } else {
        out = JsonWriter();
        out.text(message.event);
        item += out.take();
    }
    item += ",";
    if (!bytes) {
        const std::string& json = std::get<std::string>(message.payload);
        // Empty text becomes null so the array stays valid JSON, as in ["channel",5,null].
        item += json.empty() ? "null" : json;
    } else if (is_short) {
        item += '"' + base64_text(bytes->joined()) + '"';
    } else {
        std::lock_guard guard(lock_);
        waiting_.push_back({++last_id_, std::move(message.window), std::move(*bytes)});
        item += std::to_string(last_id_);
        size_t total = 0;
        for (const Waiting& one : waiting_) total += size_of(one.bytes);
        // Drops the oldest first, but size alone never drops the newest: 200 MiB followed by 100
        // MiB leaves the 100, while a single 300 MiB entry stays.
        while (waiting_.size() > max_waiting || (total > max_waiting_bytes && waiting_.size() > 1)) {
            total -= size_of(waiting_.front().bytes);
            waiting_.pop_front();
        }
    }
    return item + "]";
}

std::optional<PageBytes> PageFeed::fetch(const std::string& window, uint64_t id) {
    std::lock_guard guard(lock_);
    const auto at = std::ranges::find(waiting_, id, &Waiting::id);
    // A request from another window looks like an unknown number and leaves the bytes waiting for
    // their own window.
    if (at == waiting_.end() || at->window != window) return {};
    PageBytes bytes = std::move(at->bytes);
    // Bytes can be fetched once; a second request finds nothing.
    waiting_.erase(at);
    return bytes;
}

}  // namespace app
