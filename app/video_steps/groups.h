// Requests that run beside each other, a few at a time.
#pragma once

#include <exception>
#include <future>
#include <span>

#include "video_store/query.h"

namespace app {

// The answers in the tasks' order. Starts a group, waits for all of it, and then starts the next; `starting`
// hears how many tasks were begun before it. After a failure no further group starts. A task that throws
// gives its error.
template <class T>
VideoAnswer<std::vector<T>> ask_in_groups(size_t at_once,
                                          std::span<const std::function<VideoAnswer<T>()>> tasks,
                                          const std::function<void(size_t)>& starting = {}) {
    std::vector<T> answers;
    for (size_t first = 0; first < tasks.size(); first += at_once) {
        if (starting) starting(first);
        std::vector<std::future<VideoAnswer<T>>> group;
        for (const auto& task : tasks.subspan(first, std::min(at_once, tasks.size() - first)))
            group.push_back(std::async(std::launch::async, task));
        std::optional<std::string> error;
        for (auto& running : group) {
            try {
                VideoAnswer<T> answer = running.get();
                if (answer) {
                    answers.push_back(*std::move(answer));
                } else if (!error) {
                    error = std::move(answer).error();
                }
            } catch (const std::exception& thrown) {
                if (!error) error = thrown.what();
            }
        }
        if (error) return stage::fail(*std::move(error));
    }
    return answers;
}

}  // namespace app
