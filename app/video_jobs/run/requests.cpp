/*
 * Queues analyses and enrichments, runs them and records how they end. A web address goes through
 * a download first and then, like a file, through the analysis; the JobPlace moves along from
 * stage to stage, so the job stays reserved in between. A finished job is written to the database,
 * then released, then announced. A job cut off by quitting is left unfinished in the database,
 * which is how recover_video_jobs finds it to continue and mark_interrupted_work finds it to mark
 * as failed.
 */
#include "video_jobs/run/requests.h"

#include <cstdio>

#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "system/workers.h"
#include "video_jobs/run/analysis.h"
#include "video_jobs/run/enrichment.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {

using namespace stage;

namespace {

constexpr const char* waiting_label = "차례를 기다리는 중";
constexpr const char* slow_label = "사이트가 느려서 다른 영상을 먼저 받고 이어서 받을게요";

int64_t now_ms() {
    return int64_t(unix_time_ms());
}

std::optional<std::string> error_of(const VideoAnswer<void>& done) {
    return done ? std::nullopt : std::optional(done.error());
}

// ---- One request

// When the last message is sent, the row must be finished and the job available.
void finish_analysis(const VideoJobContext& job, JobPlace place, const std::optional<std::string>& error) {
    const std::string label = error ? "분석하지 못했어요" : "분석이 끝났어요";
    write_job_status(job, "done", label, true, error);
    // A database error is ignored here, so that the job is still released and the page still gets
    // its last message.
    if (auto database = open_main_db()) (void)finish_video_job(*database, job.id, error, now_ms());
    place.release();
    emit_video_progress(job.app, {.job = job.id,
                                  .kind = "analyze",
                                  .step = "done",
                                  .label = label,
                                  .ratio = 1,
                                  .done = true,
                                  .error = error});
}

void start_analysis(const VideoJobContext& job, JobPlace place, std::string source, DownloadedVideo video) {
    auto work = [job, source = std::move(source), video = std::move(video)](JobPlace place) mutable {
        const auto done = ingest_video_source(job, source, std::move(video));
        // When the app is quitting, the row keeps `done = 0`, so the next start can pick the job
        // up again.
        if (!job.is_over()) finish_analysis(job, std::move(place), error_of(done));
    };
    video_queue(job.app).run(std::move(place), std::move(work));
}

// Downloads are queued as their own kind of work. The analysis is queued separately afterwards and
// doesn't run inside the download's turn.
void start_download(const VideoJobContext& job, JobPlace place, std::string address) {
    auto work = [job, address = std::move(address)](JobPlace place) {
        auto video = fetch_video_source(job, address);
        if (job.is_over()) return;
        // Two levels of result: an error finishes the job, while a success without a video means
        // that the site is slow.
        if (!video) return finish_analysis(job, std::move(place), video.error());
        report_analysis_step(job, "queued", *video ? waiting_label : slow_label);
        if (*video) return start_analysis(job, std::move(place), address, **std::move(video));
        // Queues the same address again instead of waiting here, which lets other downloads go
        // first. The place is handed on and not released, so no other request can take the job
        // meanwhile.
        start_download(job, std::move(place), address);
    };
    video_queue(job.app).run(std::move(place), std::move(work), VideoWork::Download);
}

// Also fills in `job.folder`, which run_enrichment leaves empty because the folder is known only
// from the record.
VideoAnswer<void> enrich(VideoJobContext& job) {
    std::optional<JsonValue> record;
    {
        Database database = TRY(open_main_db());
        record = TRY(load_video_job(database, job.id));
    }
    if (!record) return fail(std::string("분석 결과가 없어요"));
    job.folder = text_at(*record, {"dir"});
    // An empty path isn't absolute, so this also stops a record without a folder.
    if (!job.folder.is_absolute())
        return fail(std::string("잘못된 작업이에요"));  // files will be created there
    const AiClient client = TRY(new_ai_client(TRY(load_anthropic_api_key(job.app)), job.folder, job.id));
    // The ratio is ignored, so these messages carry only the step and its label.
    const VideoReport report = [&](const auto& step, const auto& label, auto) {
        emit_video_progress(job.app, {.job = job.id, .kind = "enrich", .step = step, .label = label});
    };
    return run_video_enrichment(job, client, *record, report, Corrections::New);
}

void run_enrichment(App& app, JobPlace place) {
    VideoJobContext job{app, place.id(), {}};
    const auto error = error_of(enrich(job));
    // Leaves the row as "queued" or "running" when the app quits, which recover_video_jobs looks
    // for.
    if (job.is_over()) return;
    const std::string label = error ? "정리하지 못했어요" : "정리가 끝났어요";
    // Only an error is written here, as run_video_enrichment has already stored "done". On
    // success, the made-up failure skips the block without opening the database.
    if (auto database = error ? open_main_db() : fail(std::string()))
        (void)set_video_enrich_state(*database, job.id, {.state = "error", .label = label, .error = error},
                                     now_ms());
    place.release();
    emit_video_progress(
        app, {.job = job.id, .kind = "enrich", .step = "done", .label = label, .done = true, .error = error});
}

}  // namespace

void enqueue_analysis(App& app, JobPlace place, std::string source) {
    const auto folder = video_job_dir(place.id());
    const VideoJobContext job{app, place.id(), folder.value_or("")};
    // Without a folder, the job still goes through finish_analysis, so its row doesn't stay
    // unfinished.
    if (!folder) return finish_analysis(job, std::move(place), folder.error());
    if (is_web_address(source)) return start_download(job, std::move(place), std::move(source));
    // A file needs no download, so it goes straight to the analysis, with an empty object in place
    // of what a download would add.
    start_analysis(job, std::move(place), source, {source, JsonValue::Object()});
}

void enqueue_enrichment(App& app, JobPlace place) {
    video_queue(app).run(std::move(place), [&app](JobPlace place) { run_enrichment(app, std::move(place)); });
}

// ---- Continuing after a restart

VideoAnswer<void> recover_video_jobs(App& app, Database& database) {
    // The second caller waits, because until everything is queued, the rows look as if the jobs were
    // interrupted.
    struct Recovered {
        std::mutex lock;
        bool done = false;
    };
    app.state.manage(std::make_shared<Recovered>());
    const auto recovered = app.state.find<Recovered>();
    const std::lock_guard guard(recovered->lock);
    // Marked as done before the work starts, so if recovery fails halfway, the next caller doesn't
    // repeat it.
    if (std::exchange(recovered->done, true)) return {};
    for (const SqlRow& row : TRY(query_videos(
             database, "SELECT id, source FROM video_jobs WHERE done = 0 ORDER BY created_at"))) {
        std::string id, source;
        TRY(read_row(row, id, source));
        // A job that is already in use has been started by someone else and must not be queued
        // twice.
        auto place = video_queue(app).try_take(id);
        if (!place) continue;
        // The row is updated before the job is queued, so that this can't overwrite a step
        // reported by the running job.
        TRY(set_video_job_step(database, id, "queued", waiting_label));
        enqueue_analysis(app, *std::move(place), source);
    }
    // A restarted analysis also learns again, so its job is in use already.
    for (const SqlRow& row : TRY(query_videos(database,
                                              "SELECT job_id FROM video_enrich WHERE state IN "
                                              "('queued', 'running') ORDER BY updated_at"))) {
        std::string id;
        TRY(read_row(row, id));
        auto place = video_queue(app).try_take(id);
        if (!place) continue;
        const EnrichState queued{.state = "queued", .label = waiting_label};
        TRY(set_video_enrich_state(database, id, queued, now_ms()));
        enqueue_enrichment(app, *std::move(place));
    }
    return {};
}

// Each job is checked again once it is available, as it may have finished since it was listed.
VideoAnswer<void> mark_interrupted_work(App& app, Database& database) {
    // `rows` must yield a column named `id`, because it is also used as a subquery below. The
    // place is held while the row is checked and marked, so the job can't start in between.
    const auto each_left = [&](const std::string& rows, const auto& mark) -> VideoAnswer<void> {
        for (const SqlRow& row : TRY(query_videos(database, rows))) {
            std::string id;
            TRY(read_row(row, id));
            const auto place = video_queue(app).try_take(id);
            if (!place) continue;
            // For the first call this becomes SELECT 1 FROM (SELECT id FROM video_jobs WHERE done
            // = 0) WHERE id = ?1. An empty answer means that the job has finished since, and it is
            // left alone.
            const auto still =
                TRY(query_videos(database, fill("SELECT 1 FROM ({}) WHERE id = ?1", rows), {id}));
            if (!still.empty()) TRY(mark(id));
        }
        return {};
    };
    TRY(each_left("SELECT id FROM video_jobs WHERE done = 0", [&](const std::string& id) {
        return finish_video_job(database, id, "앱이 꺼져서 분석이 멈췄어요. 다시 시작해 주세요", now_ms());
    }));
    // The column is renamed to `id` to meet the condition of each_left.
    return each_left("SELECT job_id AS id FROM video_enrich WHERE state IN ('queued', 'running')",
                     [&](const std::string& id) {
                         return set_video_enrich_state(
                             database, id,
                             {.state = "error",
                              .label = "앱이 꺼져서 멈췄어요",
                              .error = "앱이 꺼져서 정리가 멈췄어요. 다시 해 주세요"},
                             now_ms());
                     });
}

const FolderLife video_jobs_life = {
    .start = [](App& app) -> Result<void, std::string> {
        video_queue(app);
        // Also creates or updates the database. Nobody waits for this; if a request comes earlier, it does
        // the same.
        run_on_worker([&app] {
            // Startup succeeds whatever happens here: an error from opening the database or from
            // the recovery is only logged.
            auto database = open_main_db();
            const auto recovered =
                database ? recover_video_jobs(app, *database) : fail(std::move(database).error());
            if (!recovered)
                std::fputs(fill("대기열을 이어서 하지 못했어요: {}\n", recovered.error()).c_str(), stderr);
        });
        return {};
    },
    .quitting = [](App& app) { video_queue(app).close(); },
};

}  // namespace app
