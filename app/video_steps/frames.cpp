/*
 * Has a model describe the frames of a video in batches and merges the answers into one record.
 * Each batch becomes a task, the tasks run in groups, and the descriptions are then matched to the
 * frames by index. The record therefore follows the frame set, not the answers: it has an entry
 * for each frame, even if the model skipped it. Thinning a long list of frames is a separate step
 * that shares no state with this.
 */
#include "video_steps/frames.h"

#include <cmath>
#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "system/tools.h"
#include "video_steps/groups.h"
#include "video_store/domains.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t frames_a_request = 8;

using Batch = std::span<const ScanFrame>;

// The batch must not be empty, since its first and last frames are read. Each picture's label
// repeats its index, by which the answer is matched later. `number` counts from 1.
StepInput batch_question(std::string_view title, std::string_view domain, std::string_view mode, Batch batch,
                         size_t number, size_t count) {
    StepInput input;
    std::string lines;
    for (const ScanFrame& frame : batch) {
        const std::string time = fixed_number(frame.time_sec, 2);
        lines += fill("- index={} ({}초)\n", frame.index, time);
        input.pictures.push_back({fill("프레임 #{} ({}초)", frame.index, time), frame.path});
    }
    const uint32_t first = batch.front().index, last = batch.back().index;
    input.prompt = fill(frames_step.text(), title, domain_display_name(domain), number, count, first, last,
                        mode, first, last, lines);
    input.label = fill("프레임 #{}~#{} 비전 분석", first, last);
    return input;
}

// Index, time and path come from the frame itself, never from the model. `seen` is null for a
// frame without a description, which leaves its texts empty. JSON has no infinity or NaN, so such
// a time becomes null.
JsonValue frame_record(const ScanFrame& frame, const JsonValue& seen) {
    const std::string_view scene = text_at(seen, {"scene_type"});
    return JsonValue::Object{
        {"index", frame.index},
        {"time_sec", std::isfinite(frame.time_sec) ? JsonValue(frame.time_sec) : JsonValue()},
        {"path", frame.path.native()},
        {"on_screen_text", text_at(seen, {"on_screen_text"})},
        {"scene_type", scene.empty() ? "프레임" : scene},
        {"visual", text_at(seen, {"visual"})},
        {"motion_delta", text_at(seen, {"motion_delta"})}};
}

}  // namespace

VideoAnswer<JsonValue> analyze_frames_in_batches(const AiClient& client, std::string_view title,
                                                 std::string_view domain, const ScanFrameSet& set,
                                                 const VideoReport& report) {
    const size_t total = set.frames.size();
    if (total == 0) return fail(std::string("분석할 프레임이 없어요"));
    // Rounds up: 17 frames give (17 + 7) / 8 = 3 batches, of 8, 8 and 1.
    const size_t count = (total + frames_a_request - 1) / frames_a_request;
    std::vector<std::function<VideoAnswer<JsonValue>()>> tasks;
    for (size_t i = 0; i < count; ++i) {
        const Batch batch =
            Batch(set.frames)
                .subspan(i * frames_a_request, std::min(frames_a_request, total - i * frames_a_request));
        // `batch` and `i` are copied because they change with each pass. The rest may be
        // references, as the tasks are finished before this function returns.
        tasks.push_back([&, batch, i] {
            return ask_step(client, frames_step,
                            batch_question(title, domain, set.label, batch, i + 1, count));
        });
    }
    // Called before each group with the number of tasks begun earlier. With 20 frames and 2 tasks
    // done, it reports 16 of 20, or 0.8.
    const auto answers = TRY(ask_in_groups<JsonValue>(frames_step.at_once, tasks, [&](size_t begun) {
        const size_t done = std::min(total, begun * frames_a_request);
        report("vision", fill("1프레임씩 썸네일 · 화면 자막 분석 중 ({}/{} 프레임)", done, total),
               double(done) / double(total));
    }));
    report("vision", fill("프레임 {}장 전수 이미지 분석 완료", total), 1);

    // if a picture is described twice, the last description is used
    std::map<uint64_t, const JsonValue*> seen;
    // The map points into `answers`, which must stay unchanged until the records are built.
    // Descriptions without a usable index are skipped, and those with an unknown index are never
    // looked up.
    for (const JsonValue& answer : answers) {
        for (const JsonValue& frame : list_at(answer, {"frames"})) {
            if (const auto* index = json_at<uint64_t>(frame, {"index"})) seen[*index] = &frame;
        }
    }
    JsonValue::Array frames;
    for (const ScanFrame& frame : set.frames) {
        const auto at = seen.find(frame.index);
        frames.push_back(frame_record(frame, at == seen.end() ? JsonValue() : *at->second));
    }
    return JsonValue::Object{{"mode", set.label},
                             {"fps", std::isfinite(set.fps) ? JsonValue(set.fps) : JsonValue()},
                             {"sidecar_ffmpeg", find_shipped_ffmpeg().has_value()},
                             {"frames_dir", set.dir.native()},
                             {"total_frames", total},
                             {"updated_at", unix_time_ms()},
                             {"frames", std::move(frames)}};
}

std::vector<ScanFrame> thin_frames(std::vector<ScanFrame> frames) {
    constexpr size_t most = 60, kept = 48;
    if (frames.size() <= most) return frames;
    std::vector<ScanFrame> thinned;
    // Multiplies before dividing to spread the rounding: 96 frames keep 0, 2, 4 up to 94. The
    // first frame is always kept, the last one never.
    for (size_t i = 0; i < kept; ++i) thinned.push_back(frames[i * frames.size() / kept]);
    return thinned;
}

}  // namespace app
