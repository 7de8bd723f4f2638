/*
 * Chooses the moments of a video and the stills that represent them. With a transcript a model
 * picks the moments; without one they are laid out at fixed distances and no question is asked.
 * The times in an answer are used as they come until with_moment_frames limits them to the film,
 * so call it before relying on a moment's start, end or frames.
 */
#include "video_steps/products/moments.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_moments = 30;

// A last second of 45 gives moments at 0, 20 and 40. The limit of 30 ends the list at second 580
// in longer films.
JsonValue::Array regular_moments(uint64_t last_second) {
    JsonValue::Array moments;
    for (uint64_t second = 0; second <= last_second && moments.size() < most_moments; second += 20) {
        moments.push_back(JsonValue::Object{{"start", double(second)},
                                            {"end", double(second)},
                                            {"summary", ""},
                                            {"mentioned", JsonValue::Array()}});
    }
    return moments;
}

std::vector<uint64_t> frame_seconds(double start, double end) {
    // Up to two seconds, the still nearest to the middle is enough.
    if (!(end - start > 2)) return {uint64_t(std::round((start + end) / 2))};
    std::vector<uint64_t> seconds;
    for (double part : {0.2, 0.5, 0.8}) {
        const auto second = uint64_t(std::round(start + part * (end - start)));
        // Seconds never decrease, so comparing with the last one finds duplicates: 0.2 to 2.7
        // rounds to 1, 1 and 2, and gives 1 and 2.
        if (seconds.empty() || seconds.back() != second) seconds.push_back(second);
    }
    return seconds;
}

}  // namespace

VideoAnswer<JsonValue::Array> select_moments(const AiClient& client, const AboutVideo& video,
                                             uint64_t last_second) {
    if (video.lines.empty()) return regular_moments(last_second);
    const std::string text = timed_text(video.lines);
    JsonValue answer =
        TRY(ask_step(client, moments_step,
                     {fill(moments_step.text(), most_moments, video.title,
                           truncate_chars(video.description, 3000), truncate_chars(text, 60'000))}));
    JsonValue::Array moments = list_at(answer, {"moments"});
    // Moments without a start go first. Sorting has to come before the cut, which then drops the
    // latest moments.
    std::ranges::stable_sort(moments, {}, [](const JsonValue& moment) {
        return json_at(moment, {"start"}).number().value_or(-INFINITY);
    });
    moments.resize(std::min(moments.size(), most_moments));
    return moments;
}

JsonValue with_moment_frames(JsonValue moment, const std::filesystem::path& folder, uint64_t last_second) {
    const double last = double(last_second);
    const double start = std::clamp(json_at(moment, {"start"}).number().value_or(0), 0.0, last);
    // The start is the lower limit, so an end before it becomes the start, and a missing end does
    // too. With a last second of 100, 90 to 120 becomes 90 to 100, with stills at 92, 95 and 98.
    const double end = std::clamp(json_at(moment, {"end"}).number().value_or(start), start, last);
    JsonValue::Array frames;
    for (uint64_t second : frame_seconds(start, end)) {
        frames.push_back(
            JsonValue::Object{{"second", second}, {"path", frame_file_path(folder, second).native()}});
    }
    auto& members = *moment.get<JsonValue::Object>();
    members["start"] = start;
    members["end"] = end;
    members["frames"] = std::move(frames);
    return moment;
}

}  // namespace app
