/*
 * Turns the result of an analysis into rows of four tables, and those rows back into one JSON
 * object. The column tables below serve both directions: their names go into the SQL, and their
 * kinds decide how values are converted. Storing updates the job's row and replaces its lines,
 * moments and items in one transaction. Loading starts with the job's row, which also decides
 * whether the caller gets anything, and then adds the rest. The other functions find a job's
 * folder, write JSON files and send events to pages.
 */
#include "video_store/jobs.h"

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "media/server.h"
#include "system/tools.h"
#include "video_store/json_rows.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// An empty `ratio` or `error` is still sent, as null, so pages find the same members in each
// message.
constexpr auto json_record(VideoProgress*) {
    return json_members("VideoProgress", json_member<&VideoProgress::job>("job", Required),
                        json_member<&VideoProgress::kind>("kind", Required),
                        json_member<&VideoProgress::step>("step", Required),
                        json_member<&VideoProgress::label>("label", Required),
                        json_member<&VideoProgress::ratio>("ratio", Always),
                        json_member<&VideoProgress::done>("done", Required),
                        json_member<&VideoProgress::error>("error", Always));
}

namespace {

// A column added here is read and inserted at once, but an existing row gets its new value only if
// the ON CONFLICT list in store_video_result names it too.
constexpr JsonColumn job_columns[] = {
    {"id"},
    {"source"},
    {"title"},
    {"channel"},
    {"webpage_url"},
    {"duration", ColumnKind::Number},
    {"dir"},
    {"frames_dir"},
    {"frame_count", ColumnKind::Whole},
    {"model"},
    {"via"},
    {"notes", ColumnKind::List},
    {"created_at", ColumnKind::Whole},
};
// These columns aren't part of a result.
constexpr JsonColumn chosen_columns[] = {{"domain"}, {"user_tags", ColumnKind::List}};

// `job_id` and `idx` are missing here because they only place the row and aren't part of the JSON.
// The statements name them separately.
constexpr JsonColumn line_columns[] = {
    {"start", ColumnKind::Number},
    {"end", ColumnKind::Number},
    {"text"},
};
constexpr JsonColumn moment_columns[] = {
    {"start", ColumnKind::Number},   {"end", ColumnKind::Number},  {"summary"},
    {"mentioned", ColumnKind::List}, {"frames", ColumnKind::List}, {"error", ColumnKind::OptionalText},
};
constexpr JsonColumn item_columns[] = {
    {"category"},
    {"name"},
    {"brand"},
    {"color"},
    {"material"},
    {"fit"},
    {"details"},
    {"evidence"},
    {"frame_second", ColumnKind::Number},
    {"confidence", ColumnKind::Number},
    {"search_query"},
    {"box", ColumnKind::ListOrNull},
};

// Reads all items with one query instead of one for each moment. A multimap keeps equal keys in
// the order of insertion, so the items of a moment stay sorted by `id`.
VideoAnswer<JsonValue::Array> load_moments(Database& database, const std::string& id) {
    std::multimap<int64_t, JsonValue> items;
    for (const SqlRow& row : TRY(query_videos(
             database,
             fill("SELECT moment_idx, {} FROM video_items WHERE job_id = ?1 ORDER BY moment_idx, id",
                  column_list(item_columns)),
             {id}))) {
        int64_t moment = 0;
        TRY(read_row(row, moment));
        items.emplace(moment, TRY(read_json_row(item_columns, row, 1)));
    }
    JsonValue::Array moments;
    for (const SqlRow& row :
         TRY(query_videos(database,
                          fill("SELECT idx, {} FROM video_moments WHERE job_id = ?1 ORDER BY idx",
                               column_list(moment_columns)),
                          {id}))) {
        int64_t index = 0;
        TRY(read_row(row, index));
        JsonValue::Object moment = TRY(read_json_row(moment_columns, row, 1));
        JsonValue::Array own;
        // If the items have the indexes 0, 1 and 1, moment 0 gets the first and moment 1 the other
        // two. A moment without items gets an empty list.
        const auto [begin, end] = items.equal_range(index);
        for (auto item = begin; item != end; ++item) own.push_back(std::move(item->second));
        moment["items"] = std::move(own);
        moments.push_back(std::move(moment));
    }
    return moments;
}

}  // namespace

// The ID becomes part of a path, so it's checked before it is joined. With ".." or "a/b" the path
// would not be a folder directly in "videos".
VideoAnswer<fs::path> video_job_dir(std::string_view id) {
    if (!is_video_job_id(id)) return fail(std::string("잘못된 작업이에요"));
    return TRY(app_data_dir()) / "videos" / id;
}

VideoAnswer<void> write_json_pretty_file(const fs::path& file, const JsonValue& value) {
    const auto written = write_file(file, json_text(value, {.pretty = true}));
    return written ? written : fail(fill("{}: {}", file.native(), written.error()));
}

VideoAnswer<std::optional<JsonValue>> load_video_job(Database& database, const std::string& id,
                                                     JobState state) {
    const auto rows = TRY(query_videos(database,
                                       fill("SELECT done, error, {}, {} FROM video_jobs WHERE id = ?1",
                                            column_list(job_columns), column_list(chosen_columns)),
                                       {id}));
    if (rows.empty()) return std::nullopt;
    bool done = false;
    std::optional<std::string> error;
    TRY(read_row(rows[0], done, error));
    // A job that failed is done too, so both columns are needed. The caller can't tell such a job
    // from one that has no row.
    if (state == JobState::Finished && (!done || error)) return std::nullopt;

    // Columns 0 and 1 are `done` and `error`, so the 13 job columns start at 2 and the chosen ones
    // at 15. The order in the SELECT must match.
    JsonValue::Object job = TRY(read_json_row(job_columns, rows[0], 2));
    for (auto& [name, value] : TRY(read_json_row(chosen_columns, rows[0], 2 + std::size(job_columns)))) {
        job[name] = std::move(value);
    }
    job["transcript"] = TRY(
        read_json_rows(database, line_columns, "FROM video_transcript WHERE job_id = ?1 ORDER BY idx", {id}));
    job["moments"] = TRY(load_moments(database, id));
    return job;
}

VideoAnswer<void> store_video_result(Database& database, const JsonValue& result) {
    const std::string id(text_at(result, {"id"}));
    if (id.empty()) return fail(std::string("결과에 작업 id가 없어요"));
    return in_video_transaction(database, [&]() -> VideoAnswer<void> {
        // Columns that aren't listed after DO UPDATE keep their values, among them `created_at`,
        // which the result sets only in a new row. Listed ones are overwritten even if the result
        // lacks them: a missing title becomes "".
        TRY(insert_json_row(
            database, "video_jobs", "", {}, job_columns, result,
            "ON CONFLICT(id) DO UPDATE SET source = excluded.source, title = excluded.title, "
            "channel = excluded.channel, webpage_url = excluded.webpage_url, duration = excluded.duration, "
            "dir = excluded.dir, frames_dir = excluded.frames_dir, frame_count = excluded.frame_count, "
            "model = excluded.model, via = excluded.via, notes = excluded.notes"));
        // The new result may have fewer lines or moments than the old one. Without this, the
        // surplus rows would be loaded with it.
        for (const char* table : {"video_transcript", "video_moments", "video_items"}) {
            TRY(query_videos(database, fill("DELETE FROM {} WHERE job_id = ?1", table), {id}));
        }
        int64_t index = 0;
        for (const JsonValue& line : list_at(result, {"transcript"})) {
            TRY(insert_json_row(database, "video_transcript", "job_id, idx", {id, index++}, line_columns,
                                line));
        }
        index = 0;
        for (const JsonValue& moment : list_at(result, {"moments"})) {
            TRY(insert_json_row(database, "video_moments", "job_id, idx", {id, index}, moment_columns,
                                moment));
            for (const JsonValue& item : list_at(moment, {"items"})) {
                TRY(insert_json_row(database, "video_items", "job_id, moment_idx", {id, index}, item_columns,
                                    item));
            }
            // Increased only after the items, which must carry the index of their own moment.
            // load_moments joins them by it.
            ++index;
        }
        return {};
    });
}

void emit_video_progress(App& app, const VideoProgress& progress) {
    JsonWriter out;
    write_json(out, progress);
    app.events.emit("video-progress", out.take());
}

void emit_video_label(App& app, std::string_view event, std::string_view label) {
    app.events.emit(std::string(event), json_text(JsonValue::Object{{"label", std::string(label)}}));
}

}  // namespace app
