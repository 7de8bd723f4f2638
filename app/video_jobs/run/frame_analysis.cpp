/*
 * Scans a job's pictures on request and decides when an older scan is worth more than a new one.
 * analyze_job_frames takes the job's place in the queue, loads the record, extracts pictures and
 * passes them to see_frames, which returns a fuller stored scan or asks the AI and stores the
 * answer. Once the record is loaded, each way out goes through `end`, which frees the job and
 * sends the last message.
 */
#include "video_jobs/run/frame_analysis.h"

#include "base/json/member.h"
#include "base/message.h"
#include "video_steps/learned.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {

using namespace stage;

namespace {

struct FoundJob {
    JsonValue record;
    std::string domain;
};

VideoAnswer<FoundJob> find_job(const std::string& id) {
    Database database = TRY(open_main_db());
    auto job = TRY(load_video_job(database, id));
    if (!job) return fail(std::string("분석 결과가 없어요"));
    // A missing job is an error, but an unreadable domain only falls back to "other".
    return FoundJob{*std::move(job), load_video_job_domain(database, id).value_or("other")};
}

VideoAnswer<void> store_scan(const std::string& id, const JsonValue& scan) {
    Database database = TRY(open_main_db());
    return put_video_enrich_data(database, id, own_keys.frame_scan, scan);
}

}  // namespace

VideoAnswer<std::optional<JsonValue>> find_fuller_scan(const std::string& id, const JsonValue& job,
                                                       const ScanFrameSet& set) {
    // With a `frame_count` of 600, a set of 600 pictures is complete and gets a new scan, while 40
    // leftovers look for a stored one. Renewed pictures count as complete whatever their number.
    const bool is_all = set.renewed || int64_t(set.frames.size()) >= whole_at(job, {"frame_count"});
    if (is_all) return std::nullopt;
    Database database = TRY(open_main_db());
    const JsonValue known = TRY(load_video_enrich(database, id));
    const JsonValue* scan = json_at(known, {"data"}).find(own_keys.frame_scan);
    // Without a usable stored scan, the caller has to analyse the few pictures that are left.
    return scan && scan->get<JsonValue::Object>() ? std::optional(*scan) : std::nullopt;
}

namespace {

VideoAnswer<JsonValue> see_frames(App& app, const std::string& id, const FoundJob& found,
                                  const ScanFrameSet& set, const VideoReport& tell) {
    if (auto known = TRY(find_fuller_scan(id, found.record, set))) return *std::move(known);
    // Made only when a new scan is needed, so a stored one can be returned without a client.
    const AiClient client = TRY(new_video_client(app, id));
    JsonValue seen =
        TRY(analyze_frames_in_batches(client, text_at(found.record, {"title"}), found.domain, set, tell));
    // The scan is stored before the new pictures are confirmed. If storing fails, they aren't
    // confirmed either.
    TRY(store_scan(id, seen));
    if (set.renewed) set.renewed->keep_new();
    return seen;
}

}  // namespace

VideoAnswer<JsonValue> analyze_job_frames(App& app, const std::string& id, const ScanRange& range) {
    const auto folder = TRY(video_job_dir(id));
    auto place = video_queue(app).take(id);
    if (!place) return fail(std::string("앱이 꺼지는 중이에요"));
    const FoundJob found = TRY(find_job(id));

    const VideoReport tell = [&](const auto& step, const auto& label, auto ratio) {
        emit_video_progress(app, {id, "enrich", step, label, ratio});
    };
    const auto end = [&](const std::string& label, std::optional<std::string> error = {}) {
        // Released before the message, so a page that reacts to it at once finds the job
        // available.
        place->release();
        const auto ratio = error ? std::nullopt : std::optional(1.0);
        emit_video_progress(app, {id, "enrich", "done", label, ratio, true, std::move(error)});
    };
    tell("frames", "사이드카 FFmpeg으로 프레임을 1장씩 추출하는 중...", {});
    const auto set = extract_scan_frames(folder, job_duration(found.record), range);
    // The comma runs `end` first and then returns the error, so the page and the caller both learn
    // of it.
    if (!set) return end("프레임 추출 실패", set.error()), fail(set.error());
    auto scan = see_frames(app, id, found, *set, tell);
    if (!scan) return end("프레임 이미지 분석 실패", scan.error()), fail(scan.error());
    end(fill("프레임 {}장 이미지 분석 완료", list_at(*scan, {"frames"}).size()));
    return scan;
}

}  // namespace app
