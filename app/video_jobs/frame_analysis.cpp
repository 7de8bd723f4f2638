/*
 * Extracts frames from a job's video, has a model analyze them in batches and stores the scan with
 * the video's data. It takes a place in the video queue before reading the job, and reports
 * progress to the pages along the way.
 */
#include "video_jobs/frame_analysis.h"

#include "base/json/member.h"
#include "base/message.h"
#include "video_steps/learned.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {

using namespace stage;

VideoAnswer<JsonValue> analyze_job_frames(App& app, const std::string& id, const ScanRange& range) {
    const auto folder = TRY(video_job_dir(id));
    const auto tell = [&](const std::string& step, const std::string& label, std::optional<double> ratio,
                          bool done = false, std::optional<std::string> error = {}) {
        emit_video_progress(app, {id, "enrich", step, label, ratio, done, std::move(error)});
    };
    // Sends a closing event that carries the error, then returns the same error, so that callers
    // can end with one statement.
    const auto give_up = [&](const char* label, const std::string& error) {
        tell("done", label, {}, true, error);
        return fail(error);
    };
    const auto place = video_queue(app).take(id);
    if (!place) return fail(std::string("앱이 꺼지는 중이에요"));

    auto database = open_videos();
    if (!database) return fail(database.error());
    const auto job = load_video_job(*database, id);
    if (!job) return fail(job.error());
    if (!*job) return fail(std::string("분석 결과가 없어요"));
    // A domain that can't be loaded doesn't stop the analysis; "other" is used.
    const std::string domain = load_video_job_domain(*database, id).value_or("other");

    tell("frames", "사이드카 FFmpeg으로 프레임을 1장씩 추출하는 중...", {});
    const auto set = extract_scan_frames(folder, job_duration(**job), range);
    if (!set) return give_up("프레임 추출 실패", set.error());
    const auto key = load_anthropic_api_key(app);
    // A missing key and a client that can't be made end up in the same check below.
    const auto client = key ? new_ai_client(*key, folder, id) : fail(key.error());
    if (!client) return fail(client.error());
    auto scan = analyze_frames_in_batches(
        *client, text_at(**job, {"title"}), domain, *set,
        [&](const auto& step, const auto& label, auto ratio) { tell(step, label, ratio); });
    if (!scan) return give_up("프레임 이미지 분석 실패", scan.error());
    if (auto stored = put_video_enrich_data(*database, id, "frame_scan", *scan); !stored)
        return fail(stored.error());
    // Has to follow the storing: if that fails, the function returns before the new frames are
    // confirmed, so they aren't kept without their scan.
    if (set->renewed) set->renewed->keep_new();
    tell("done", fill("프레임 {}장 이미지 분석 완료", set->frames.size()), 1, true);
    return *std::move(scan);
}

}  // namespace app
