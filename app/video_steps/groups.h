// Runs several requests at the same time.
#pragma once

#include <exception>
#include <future>
#include <span>

#include "video_store/query.h"

namespace app {

// Returns the answers in the order of the tasks. Waits for each group of tasks before it starts the next one.
// `starting` gets the number of tasks begun earlier. After a failure, no further group starts. An exception
// becomes the task's error.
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
