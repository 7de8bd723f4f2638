/*
 * Deletes the media of finished videos while their database rows stay. The preview and the real
 * clean-up share plan_cleanup, so both choose jobs and files in the same way; the real one then
 * takes each job's place in the queue and checks it again before deleting. Failed videos take a
 * separate path, which handles only the IDs it is given and also marks them as put away. A place
 * is held until the end of its loop round, which keeps other holders out during the deletion.
 */
#include "video_jobs/library/cleanup.h"

#include "base/json/member.h"
#include "base/message.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"
#include "video_tools/download.h"

namespace app {

using namespace stage;

namespace {

// Ends inside the WHERE clause, so callers can append either an order or "AND j.id = ?1".
constexpr std::string_view learned_jobs =
    "SELECT j.id FROM video_jobs j JOIN video_enrich e ON e.job_id = j.id "
    "WHERE j.done = 1 AND j.error IS NULL AND e.state = 'done'";

// A missing record or folder gives an empty list, so that one such job doesn't stop the whole
// plan. A failed database read is still an error.
VideoAnswer<std::vector<CleanupFile>> files_of(Database& database, const std::string& id) {
    const auto record = TRY(load_video_job(database, id));
    const auto folder = video_job_dir(id);  // a copied folder may have a different name
    if (!record || !folder) return std::vector<CleanupFile>();
    return list_job_cleanup_files(*folder, *record);
}

struct CleanupPlan {
    std::vector<std::string> jobs;
    CleanupSummary summary;
};

VideoAnswer<CleanupPlan> plan_cleanup(App& app, Database& database) {
    CleanupPlan plan;
    for (const SqlRow& row :
         TRY(query_videos(database, fill("{} ORDER BY j.created_at DESC", learned_jobs)))) {
        std::string id;
        TRY(read_row(row, id));
        // Only a look, not a reservation: run_cleanup has to take the place itself later.
        if (video_queue(app).is_taken(id)) continue;
        plan.summary.add_job(TRY(files_of(database, id)));
        plan.jobs.push_back(std::move(id));
    }
    return plan;
}

}  // namespace

VideoAnswer<CleanupSummary> preview_cleanup(App& app) {
    Database database = TRY(open_main_db());
    return TRY(plan_cleanup(app, database)).summary;
}

VideoAnswer<CleanupSummary> run_cleanup(App& app) {
    Database database = TRY(open_main_db());
    CleanupSummary removed;
    // If something can't be read, this fails before anything is deleted.
    const CleanupPlan plan = TRY(plan_cleanup(app, database));
    for (const std::string& id : plan.jobs) {
        const auto place = video_queue(app).try_take(id);
        if (!place) continue;
        // The video may have been processed again since the plan was made, with an error or with other
        // pictures.
        const auto still = query_videos(database, fill("{} AND j.id = ?1", learned_jobs), {id});
        // From here on a failed read skips the job instead of ending the call, so the summary of
        // what has already been removed still reaches the caller.
        if (!still || still->empty()) continue;
        if (const auto files = files_of(database, id)) removed.add_job(remove_files(*files));
    }
    return removed;
}

VideoAnswer<void> put_failed_videos_away(App& app, const std::vector<std::string>& ids) {
    Database database = TRY(open_main_db());
    for (const std::string& id : ids) {
        const auto place = video_queue(app).try_take(id);
        const auto failed = TRY(query_videos(
            database, "SELECT 1 FROM video_jobs WHERE id = ?1 AND done = 1 AND error IS NOT NULL", {id}));
        // Skips jobs that are in use, and IDs that are unknown, unfinished or finished without an
        // error.
        if (!place || failed.empty()) continue;
        // Without a folder there is nothing to delete, but the video is still marked below.
        if (const auto folder = video_job_dir(id)) {
            remove_files(list_job_cleanup_files(*folder, {}));
            remove_unfinished_downloads(*folder);
        }
        TRY(put_video_enrich_data(database, id, own_keys.put_away, true));
    }
    return {};
}

}  // namespace app
