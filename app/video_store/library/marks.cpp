/*
 * Turns the JSON learned about each job into a row of plain columns, keeps these rows in memory
 * and copies them into the entries of the list. Columns are read by position, so marks_query and
 * read_video_marks must change together. Whoever writes a job's data has to call
 * forget_video_marks afterwards, or the list goes on showing the kept row.
 */
#include "video_store/library/marks.h"

#include "video_store/known_texts.h"

namespace app {

using namespace stage;

namespace {

// Data that isn't valid JSON is ignored. Data from earlier versions has no "changed_at".
constexpr std::string_view marks_query = R"(
WITH e AS MATERIALIZED (
  SELECT job_id, CASE WHEN json_valid(data) THEN data ELSE '{}' END AS data
  FROM video_enrich WHERE job_id IN (SELECT value FROM json_each(?1)))
SELECT
  COALESCE(NULLIF(json_extract(data, '$.final.category'), ''), json_extract(data, '$.dataset.category'), ''),
  COALESCE(json_extract(data, '$.vector.count'), 0),
  COALESCE(json_extract(data, '$.vector.at'), 0),
  COALESCE(json_extract(data, '$.vector.v'), 1),
  COALESCE(json_extract(data, '$.ad.value'), json_extract(data, '$.dataset.ad'), -1),
  json_extract(data, '$.ad.by') IS 'user' OR json_extract(data, '$.ad.paid') IS NOT NULL,
  COALESCE(json_extract(data, '$.ad.by'), ''),
  COALESCE(json_extract(data, '$.comments.at'), 0),
  COALESCE(json_extract(data, '$.comments.likes'), -1),
  COALESCE(json_extract(data, '$.comments.total'), -1),
  COALESCE(json_extract(data, '$.comments.v'), 1),
  COALESCE(json_extract(data, '$.vector.dataset_key'), ''),
  COALESCE(json_extract(data, '$.vector.vectors_key'), ''),
  COALESCE(NULLIF(json_extract(data, '$.neutral_title'), ''), json_extract(data, '$.dataset.title'), ''),
  COALESCE(json_extract(data, '$.final.v'), 0) >= 2,
  json_extract(data, '$.skips.v') IS NOT NULL,
  MAX(COALESCE(json_extract(data, '$.changed_at'), 0), COALESCE(json_extract(data, '$.final.at'), 0),
    COALESCE(json_extract(data, '$.comments.at'), 0)),
  json_extract(data, '$.put_away') IS 1,
  COALESCE(json_extract(data, '$.notes') || '', ''),
  job_id
FROM e)";

Kept<SqlRow>& kept = *new Kept<SqlRow>;  // never destroyed, since workers may outlive main

}  // namespace

VideoAnswer<Kept<SqlRow>::Values> load_video_marks(Database& database, const std::vector<std::string>& jobs) {
    // The callback gets the jobs that have no kept row. Jobs without a row in video_enrich are
    // simply absent from its result.
    return kept.get(database, jobs,
                    [&](const std::vector<std::string>& missing) -> VideoAnswer<Kept<SqlRow>::Values> {
                        // All IDs travel as one JSON array, which json_each unpacks, so the
                        // query's text is the same for any number of jobs.
                        const std::string ids = json_text(JsonValue::Array(missing.begin(), missing.end()));
                        Kept<SqlRow>::Values found;
                        for (SqlRow& row : TRY(query_videos(database, marks_query, {ids}))) {
                            std::string job;
                            // The job's ID is the last column and serves as the key. It has to be
                            // read before the row is moved into the map.
                            if (!read_value(row.back(), job)) return fail(wrong_column(row.size() - 1));
                            found.emplace(std::move(job), std::make_shared<SqlRow>(std::move(row)));
                        }
                        return found;
                    });
}

void forget_video_marks(const std::string& job) {
    kept.forget(job);
}

// Fills the entry from the first 19 columns; the job's ID at the end isn't read.
VideoAnswer<void> read_video_marks(const SqlRow& marks, VideoJobEntry& to) {
    std::string notes;
    TRY(read_row(marks, to.category, to.vector_count, to.vector_at, to.vector_v, to.ad, to.ad_checked,
                 to.ad_by, to.comments_at, to.likes, to.comment_count, to.comments_v, to.dataset_key,
                 to.vectors_key, to.neutral_title, to.polished, to.marked, to.final_changed_at, to.replaced,
                 notes));
    // Adds to the flag instead of setting it, so a failure that the caller found in the analysis
    // notes survives. The other members are overwritten, including "replaced".
    to.lacks_steps |= tells_of_failure(notes);
    return {};
}

}  // namespace app
