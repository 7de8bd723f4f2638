/*
 * Fetches viewers' comments with yt-dlp, has a model sum them up, and stores both with the video's
 * counts. A record is written after every step has succeeded, so a failed attempt leaves earlier
 * comments in place. The batch run picks videos whose record is missing or from an older record
 * version, and handles them one by one. It notes lasting failures in the same place as a record,
 * which keeps those videos out of later runs, while passing failures leave no trace and are tried
 * again.
 */
#include "video_jobs/site/comments.h"

#include <cstdio>

#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "system/tools.h"
#include "video_jobs/dataset/upload.h"
#include "video_jobs/run/analysis.h"
#include "video_steps/viewers.h"
#include "video_store/channels/addresses.h"
#include "video_store/enrich_data.h"
#include "video_store/known_texts.h"
#include "video_store/library/job_list.h"
#include "video_tools/site/site_page.h"

namespace app {

using namespace stage;

namespace {

// Raising this makes `fetch_missing_comments` fetch all records with a lower version again,
// including noted failures.
constexpr int64_t record_version = 2;
constexpr size_t max_stored = 200;

struct CommentedVideo {
    std::string address;
    VideoFacts facts;
};

VideoAnswer<CommentedVideo> find_video(const std::string& id, JobState state) {
    Database database = TRY(open_main_db());
    const auto [job, data] = TRY(load_learned_job(database, id, state));
    return CommentedVideo{video_address(job),
                          {std::string(text_at(job, {"title"})), {}, json_at(data, {"dataset"})}};
}

// Counts must be integers, or the list of all videos couldn't be read.
JsonValue count_of(const JsonValue& info, std::string_view name) {
    // A count that is missing, negative or not whole becomes null, for example 1.5, while 0
    // remains 0.
    const int64_t count = whole_at(info, {name}, -1);
    return count < 0 ? JsonValue() : JsonValue(count);
}

VideoAnswer<JsonValue> sum_up(App& app, const std::string& id, const VideoFacts& facts,
                              const JsonValue::Array& comments) {
    const std::string lines = comment_lines(comments);
    // Without any usable text there is nothing to sum up, so no model is asked and the analysis is
    // null.
    if (lines.empty()) return JsonValue();
    const AiClient client = TRY(new_video_client(app, id));
    return sum_up_comments(client, facts, lines);
}

// The note carries a time and the current version, so the video no longer counts as missing its
// comments. Failing to write the note isn't an error, but failing to open the database is.
VideoAnswer<void> note_failure(const std::string& id, const std::string& error) {
    Database database = TRY(open_main_db());
    // If renewing fails, existing comments are more useful than a note about it.
    (void)change_video_enrich_data(database, id, [&](VideoData data) -> VideoAnswer<void> {
        const JsonValue* known = data.members.get("comments");
        if (known && !list_at(*known, {"top"}).empty()) return {};
        data[knowledge("comments")] = JsonValue::Object{{"at", unix_time_ms()},
                                                        {"v", record_version},
                                                        {"error", error},
                                                        {"top", JsonValue::Array()},
                                                        {"analysis", nullptr}};
        return {};
    });
    return {};
}

Result<JsonValue, CommentsError> summarize(App& app, const std::string& id, JobState state) {
    const CommentedVideo video = TRY(find_video(id, state));
    const auto site_id = parse_youtube_video_id(video.address);
    // Checked before looking for yt-dlp, so videos from other sites succeed with null even if the
    // program isn't installed.
    if (!site_id) return JsonValue();
    const auto program = find_tool_in_search_path({"yt-dlp"});
    if (!program) return fail(std::string(no_yt_dlp));
    // The address comes from a stranger's page. Without this check, it could be an option.
    const JsonValue info = TRY(fetch_video_comments(
        *program, is_web_address(video.address) ? video.address
                                                : fill("https://www.youtube.com/watch?v={}", *site_id)));
    JsonValue::Array comments = read_comments(info);
    // Taken before the list is cut and moved away. With 250 comments, `fetched` is 250 and `top`
    // holds 200, while the model's summary is based on all 250.
    const size_t count = comments.size();
    JsonValue analysis = TRY(sum_up(app, id, video.facts, comments));
    comments.resize(std::min(count, max_stored));
    const JsonValue record = JsonValue::Object{{"at", unix_time_ms()},
                                               {"v", record_version},
                                               {"likes", count_of(info, "like_count")},
                                               {"views", count_of(info, "view_count")},
                                               {"total", count_of(info, "comment_count")},
                                               {"fetched", count},
                                               {"top", std::move(comments)},
                                               {"analysis", std::move(analysis)}};
    Database database = TRY(open_main_db());
    TRY(put_video_enrich_data(database, id, knowledge("comments"), record));
    return record;
}

}  // namespace

// Passes on the error without `is_lasting`, which matters only to the batch run.
VideoAnswer<JsonValue> summarize_video_comments(App& app, const std::string& id, JobState state) {
    return TRY(summarize(app, id, state));
}

// Returns an error only if the list can't be read, the program is ending, or a failure can't be
// noted. Failures of single videos are counted instead.
VideoAnswer<CommentCounts> fetch_missing_comments(App& app) {
    std::vector<VideoJobEntry> jobs;
    {
        Database database = TRY(open_main_db());
        jobs = TRY(query_video_job_list(database));
    }
    // Keeps videos that are fully analysed and have either no comment record or an outdated one.
    std::erase_if(jobs, [](const VideoJobEntry& job) {
        return job.enrich_state != "done" || (job.comments_at != 0 && job.comments_v >= record_version);
    });
    CommentCounts counts;
    for (const VideoJobEntry& job : jobs) {
        const auto known = summarize(app, job.id, JobState::Finished);
        // The error may only be there because the program is ending.
        if (video_queue(app).is_closed()) return fail(std::string("앱이 꺼지는 중이에요"));
        // Videos from other sites count as done. As nothing is stored for them, they come up again
        // in the next run, at little cost.
        ++(known ? counts.done : counts.failed);
        if (known) {
            renew_upload(app, job.id);
            continue;
        }
        std::fputs(fill("댓글을 가져오지 못했어요 ({}): {}\n", job.id, known.error().text).c_str(), stderr);
        // A passing problem, such as a lost connection, isn't noted, so the next run tries this
        // video again.
        if (known.error().is_lasting) TRY(note_failure(job.id, known.error().text));
    }
    return counts;
}

}  // namespace app
