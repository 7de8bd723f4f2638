/*
 * Passes messages from any thread to the pages. emit, emit_to and send each build a PageMessage
 * and hand it to deliver, which calls the watcher and then the pages callback under the lock that
 * also guards the listeners. Neither callback may call the bus again, as the mutex can't be locked
 * twice by one thread.
 */
#include "command/events.h"

namespace app {

void EventBus::set_pages(std::function<void(PageMessage)> deliver) {
    std::lock_guard guard(lock_);
    pages_ = std::move(deliver);
}

void EventBus::watch_pages(std::function<void(const PageMessage&)> watcher) {
    std::lock_guard guard(lock_);
    watcher_ = std::move(watcher);
}

void EventBus::deliver(PageMessage message) {
    // Sent under the lock, so that all pages hear everything in the same order.
    std::lock_guard guard(lock_);
    // The watcher comes first, since the message is moved away by the next line.
    if (watcher_) watcher_(message);
    if (pages_) pages_(std::move(message));
}

void EventBus::emit(std::string event, std::string json) {
    // Listeners are copied and then called without the lock, so that they may use the bus
    // themselves.
    std::vector<std::function<void(const std::string&)>> listeners;
    {
        std::lock_guard guard(lock_);
        const auto [begin, end] = listeners_.equal_range(event);
        for (auto at = begin; at != end; ++at) listeners.push_back(at->second);
    }
    for (const auto& listener : listeners) listener(json);
    deliver({.window = {}, .event = std::move(event), .channel = {}, .payload = std::move(json)});
}

void EventBus::emit_to(std::string window, std::string event, std::string json) {
    deliver({std::move(window), std::move(event), {}, std::move(json)});
}

void EventBus::send(const Channel& channel, PagePayload payload) {
    deliver({channel.window, {}, channel.number, std::move(payload)});
}

void EventBus::listen(std::string event, std::function<void(const std::string&)> listener) {
    std::lock_guard guard(lock_);
    listeners_.emplace(std::move(event), std::move(listener));
}

}  // namespace app
