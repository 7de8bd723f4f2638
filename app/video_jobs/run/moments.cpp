/*
 * Selects moments from the transcript and then looks for products in each, several moments at a
 * time.
 */
#include "video_jobs/run/moments.h"

#include "base/message.h"
#include "video_steps/groups.h"
#include "video_steps/products/moments.h"
#include "video_steps/products/products.h"

namespace app {

using namespace stage;

VideoAnswer<JsonValue::Array> find_moments(const VideoJobContext& job, const AiClient& client,
                                           const AboutVideo& video, uint64_t frame_count,
                                           const VideoReport& report) {
    // `frame_count` must be at least 1, or this unsigned subtraction wraps around. Seconds start
    // at 0, so 60 stills end at second 59.
    const uint64_t last_second = frame_count - 1;
    if (!video.lines.empty()) report("moments", "자막에서 옷이 나오는 장면을 고르는 중", {});
    std::vector<std::function<VideoAnswer<JsonValue>()>> tasks;
    for (JsonValue& moment : TRY(select_moments(client, video, last_second))) {
        // Each task owns its moment, since the loop variable is gone when the task runs. The rest
        // is captured by reference and lasts until ask_in_groups has returned the results.
        tasks.push_back(
            [&, moment = with_moment_frames(std::move(moment), job.folder / "frames", last_second)] {
                return find_moment_products(client, video, moment);
            });
    }
    const size_t all = tasks.size();
    return TRY(ask_in_groups<JsonValue>(moment_products_step.at_once, tasks, [&](size_t begun) {
        report("vision", fill("장면을 보고 상품을 찾는 중 ({}/{})", begun, all), double(begun) / double(all));
    }));
}

}  // namespace app
