/*
 * Sends a video's chunk document to the back end, records the outcome with the video's data and
 * searches what was uploaded. Uploading several videos collects their errors in a report, while
 * renewing an upload logs its error and returns nothing to the caller.
 */
#include "video_jobs/dataset/upload.h"

#include <cstdio>

#include "backend/session.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_jobs/context.h"
#include "video_store/enrich_data.h"
#include "video_text/chunk_document.h"

namespace app {

using namespace stage;

namespace {

constexpr int most_hits = 20;

// The database is closed on return, so it isn't held open during the request that follows.
VideoAnswer<JsonValue> read_document(const std::string& id, JobState state) {
    Database database = TRY(open_main_db());
    JsonWriter text;
    write_json(text, TRY(build_video_chunks(database, id, state)));
    return parse_json(text.take()).value();
}

// A failed upload has neither version nor keys in its record, just a count of 0 and the error.
JsonValue upload_record(const BackendAnswer<JsonValue>& answer) {
    const int64_t now = int64_t(unix_time_ms());
    if (!answer) return JsonValue::Object{{"at", now}, {"count", 0}, {"error", answer.error()}};
    return JsonValue::Object{{"at", now},
                             {"count", whole_at(*answer, {"count"})},
                             {"error", nullptr},
                             {"v", upload_version},
                             {"dataset_key", json_at(*answer, {"dataset_key"})},
                             {"vectors_key", json_at(*answer, {"vectors_key"})}};
}

}  // namespace

VideoAnswer<int64_t> upload_video(App& app, const std::string& id, JobState state) {
    const JsonValue document = TRY(read_document(id, state));
    const auto answer = call_backend_json(app, "PUT", "/v1/video-data/videos/" + id, document);
    Database database = TRY(open_main_db());
    // Failures are recorded too, replacing the record of an earlier success. A document that
    // couldn't be built returns before this and leaves the old record alone.
    const auto stored = put_video_enrich_data(database, id, own_keys.upload, upload_record(answer));
    // The service's error comes first, even if storing the record failed as well.
    if (!answer) return fail(answer.error());
    TRY(stored);
    return whole_at(*answer, {"count"});
}

void renew_upload(App& app, const std::string& id, JobState state) {
    // The inner function gives `TRY` something to return to. Without a session it succeeds without
    // uploading.
    const auto upload = [&]() -> VideoAnswer<void> {
        if (TRY(load_backend_session(app))) TRY(upload_video(app, id, state));
        return {};
    };
    const auto renewed = upload();
    if (!renewed)
        std::fputs(fill("벡터 검색에 올리지 못했어요 ({}): {}\n", id, renewed.error()).c_str(), stderr);
}

VideoAnswer<UploadReport> upload_videos(App& app, const std::vector<std::string>& ids) {
    UploadReport report;
    for (const std::string& id : ids) {
        // The id becomes part of the request's path. One that isn't valid ends the whole run with
        // an error instead of being listed in the report.
        TRY(video_job_dir(id));
        const auto count = upload_video(app, id);
        if (count) {
            ++report.ok;
            report.chunks += *count;
        } else {
            report.errors.push_back({id, count.error()});
        }
    }
    return report;
}

VideoAnswer<JsonValue> search_uploaded_videos(App& app, const UploadedSearch& search) {
    JsonValue::Object body{{"query", trim_white_space(search.query)}, {"top_k", most_hits}};
    // Empty filters are left out of the request. The others are sent as they are; just the query
    // is trimmed.
    if (!search.domain.empty()) body["domain"] = search.domain;
    if (!search.category.empty()) body["category"] = search.category;
    if (!search.kind.empty()) body["kind"] = search.kind;
    return json_at(TRY(call_backend_json(app, "POST", "/v1/video-data/search", body)), {"data"});
}

}  // namespace app
