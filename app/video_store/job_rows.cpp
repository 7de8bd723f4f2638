/*
 * Writes and reads the columns of video_jobs, and the progress of a job in video_enrich. Values
 * are bound to the statements as parameters, and tags are kept as the text of a JSON array. A job
 * begins with insert_video_job_row, then its step, title, tags and domain are updated by id, and
 * finish_video_job closes it. An update for an id without a row changes nothing and isn't an
 * error.
 */
#include "video_store/job_rows.h"

#include "base/json/member.h"

namespace app {

using namespace stage;

namespace {

std::string tags_text(const std::vector<std::string>& tags) {
    return json_text(JsonValue::Array(tags.begin(), tags.end()));
}

SqlValue text_or_null(const std::optional<std::string>& text) {
    return text ? SqlValue(*text) : SqlValue();
}

VideoAnswer<void> change(Database& database, std::string_view statement,
                         const std::vector<SqlValue>& values) {
    TRY(query_videos(database, statement, values));
    return {};
}

}  // namespace

// The title is known already if the video was chosen from its channel.
VideoAnswer<void> insert_video_job_row(Database& database, const NewVideoJob& job) {
    // A job whose id exists already is left as it is. Two parameters are used more than once: the
    // source finds the title and also stands in for it if none is known, and a directory "a" also
    // gives the frames directory "a/frames".
    return change(database,
                  "INSERT OR IGNORE INTO video_jobs "
                  "(id, source, title, dir, frames_dir, label, created_at, domain, user_tags) "
                  "VALUES (?1, ?2, COALESCE((SELECT title FROM channel_videos WHERE url = ?2 AND title <> '' "
                  "LIMIT 1), ?2), ?3, ?3 || '/frames', '준비하는 중', ?4, ?5, ?6)",
                  {job.id, job.source, job.dir, job.created_at, job.domain, tags_text(job.tags)});
}

VideoAnswer<void> set_video_job_step(Database& database, const std::string& id, const std::string& step,
                                     const std::string& label) {
    return change(database, "UPDATE video_jobs SET step = ?2, label = ?3 WHERE id = ?1", {id, step, label});
}

VideoAnswer<void> set_video_job_title(Database& database, const std::string& id, const std::string& title) {
    return change(database, "UPDATE video_jobs SET title = ?2 WHERE id = ?1", {id, title});
}

VideoAnswer<void> set_video_job_tags(Database& database, const std::string& id,
                                     const std::vector<std::string>& tags) {
    return change(database, "UPDATE video_jobs SET user_tags = ?2 WHERE id = ?1", {id, tags_text(tags)});
}

VideoAnswer<std::vector<std::string>> load_video_job_tags(Database& database, const std::string& id) {
    const auto rows = TRY(query_videos(database, "SELECT user_tags FROM video_jobs WHERE id = ?1", {id}));
    // Stays empty if there is no such job. That isn't valid JSON, so read_video_tags goes on with
    // a null value instead of failing.
    std::string tags;
    if (!rows.empty()) TRY(read_row(rows[0], tags));
    return read_video_tags(tags);
}

std::vector<std::string> read_video_tags(const std::string& text) {
    return texts_at(parse_json(text).value_or(JsonValue()), {});
}

VideoAnswer<void> finish_video_job(Database& database, const std::string& id,
                                   const std::optional<std::string>& error, int64_t finished_at) {
    // A failed job also gets the step 'done' and done = 1, so these only say that work has ended.
    // The error and the label tell whether it succeeded.
    return change(
        database,
        "UPDATE video_jobs SET step = 'done', label = ?2, done = 1, error = ?3, finished_at = ?4 "
        "WHERE id = ?1",
        {id, std::string(error ? "분석하지 못했어요" : "분석이 끝났어요"), text_or_null(error), finished_at});
}

VideoAnswer<std::string> load_video_job_domain(Database& database, const std::string& id) {
    const auto rows = TRY(query_videos(database, "SELECT domain FROM video_jobs WHERE id = ?1", {id}));
    // Remains the answer if there is no such job.
    std::string domain = "fashion";
    if (!rows.empty()) TRY(read_row(rows[0], domain));
    return domain;
}

VideoAnswer<void> set_video_job_domain(Database& database, const std::string& id, const std::string& domain) {
    return change(database, "UPDATE video_jobs SET domain = ?2 WHERE id = ?1", {id, domain});
}

// Settles only a domain that is still "auto". Given "food", a job at "auto" becomes food and
// "food" is returned, while a job at "tech" keeps it and "tech" is returned. The condition is part
// of the UPDATE, so a domain that was chosen in the meantime isn't overwritten. Callers have to go
// on with the returned domain, not with the one they passed.
VideoAnswer<std::string> settle_video_job_domain(Database& database, const std::string& id,
                                                 const std::string& domain) {
    TRY(change(database, "UPDATE video_jobs SET domain = ?2 WHERE id = ?1 AND domain = 'auto'",
               {id, domain}));
    return load_video_job_domain(database, id);
}

// Leaves out the data, just as change_video_enrich_data leaves out the state, so neither erases
// what the other has written. The first call inserts the row. Later ones overwrite all the named
// columns, so a state without an error also clears an earlier error.
VideoAnswer<void> set_video_enrich_state(Database& database, const std::string& id, const EnrichState& state,
                                         int64_t now) {
    return change(database,
                  "INSERT INTO video_enrich (job_id, state, step, label, error, updated_at) "
                  "VALUES (?1, ?2, ?3, ?4, ?5, ?6) "
                  "ON CONFLICT(job_id) DO UPDATE SET state = excluded.state, step = excluded.step, "
                  "label = excluded.label, error = excluded.error, updated_at = excluded.updated_at",
                  {id, state.state, state.step, state.label, text_or_null(state.error), now});
}

}  // namespace app
