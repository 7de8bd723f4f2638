/*
 * Reads and changes what is stored about a video in video_enrich, which has one row for each job.
 * Writes of the data go through change_video_enrich_data, which loads the object, lets a callback
 * edit it and writes it back in one transaction; the other writers here only supply a callback. It
 * also notices whether knowledge has changed and then renews the time in own_keys.changed. Records
 * corrected by the user are marked by name, and keep_learned_record respects these marks.
 */
#include "video_store/enrich_data.h"

#include <algorithm>
#include <array>
#include <bit>

#include "base/json/member.h"
#include "command/page_requests.h"
#include "video_store/json_rows.h"
#include "video_store/library/marks.h"

namespace app {

using namespace stage;

namespace {

constexpr JsonColumn enrich_columns[] = {{"state"},
                                         {"step"},
                                         {"label"},
                                         {"error", ColumnKind::TextOrNull},
                                         {"data", ColumnKind::Object},
                                         {"updated_at", ColumnKind::Whole}};

JsonValue::Object taught_by(JsonValue::Object data) {
    using Keys = std::array<DataKey, sizeof(OwnKeys) / sizeof(DataKey)>;
    // OwnKeys consists of DataKey members only, so its bytes can be read as an array of them. A
    // key that is added there is left out here too, without a second list to maintain. For
    // example, {"a":1,"notes":2} becomes {"a":1}.
    for (DataKey key : std::bit_cast<Keys>(own_keys)) data.erase(key);
    return data;
}

}  // namespace

VideoAnswer<JsonValue> load_video_enrich(Database& database, const std::string& id) {
    auto rows = TRY(read_json_rows(database, enrich_columns, "FROM video_enrich WHERE job_id = ?1", {id}));
    if (!rows.empty()) return std::move(rows[0]);
    // Has the same members as a row that was read, so callers needn't treat a missing row
    // separately.
    return JsonValue::Object{
        {"state", "idle"}, {"step", ""}, {"label", ""}, {"error", nullptr}, {"data", JsonValue::Object()},
        {"updated_at", 0}};
}

VideoAnswer<std::optional<LearnedJob>> find_learned_job(Database& database, const std::string& id,
                                                        JobState state) {
    auto job = TRY(load_video_job(database, id, state));
    if (!job) return std::nullopt;
    const JsonValue enrich = TRY(load_video_enrich(database, id));
    return LearnedJob{*std::move(job), json_at(enrich, {"data"})};
}

VideoAnswer<LearnedJob> load_learned_job(Database& database, const std::string& id, JobState state) {
    auto found = TRY(find_learned_job(database, id, state));
    if (!found) return fail(std::string("분석이 끝나지 않은 영상이에요"));
    return *std::move(found);
}

VideoAnswer<void> change_video_enrich_data(Database& database, const std::string& id,
                                           const EnrichChange& change) {
    TRY(in_video_transaction(database, [&]() -> VideoAnswer<void> {
        JsonValue enrich = TRY(load_video_enrich(database, id));
        JsonValue& stored = (*enrich.get<JsonValue::Object>())["data"];
        // Data that isn't an object, such as an array, gives way to an empty one, because
        // VideoData needs an object to refer to.
        if (!stored.get<JsonValue::Object>()) stored = JsonValue::Object();
        const VideoData data{*stored.get<JsonValue::Object>()};
        // This has to be a copy, since the change edits the stored object in place.
        const JsonValue::Object before = taught_by(data.members);
        TRY(change(data));
        // Changing "a" from 1 to 2 renews the time. Changing only "notes", or writing 1 again,
        // doesn't.
        if (taught_by(data.members) != before) data[own_keys.changed] = unix_time_ms();
        // Names only the data and the time, so the state, step, label and error of an existing row
        // stay.
        TRY(query_videos(
            database,
            "INSERT INTO video_enrich (job_id, data, updated_at) VALUES (?1, ?2, ?3) "
            "ON CONFLICT(job_id) DO UPDATE SET data = excluded.data, updated_at = excluded.updated_at",
            {id, json_text(stored), int64_t(unix_time_ms())}));
        return {};
    }));
    // Reached only after the transaction has succeeded, as TRY returns early on failure.
    forget_video_marks(id);
    return {};
}

VideoAnswer<void> put_video_enrich_data(Database& database, const std::string& id, DataKey key,
                                        JsonValue value) {
    return change_video_enrich_data(database, id, [&](VideoData data) -> VideoAnswer<void> {
        data[key] = std::move(value);
        return {};
    });
}

// The comparison in change_video_enrich_data leaves out own keys, so it doesn't replace the time
// that is written here.
VideoAnswer<void> note_changed_video(Database& database, const std::string& id) {
    return put_video_enrich_data(database, id, own_keys.changed, unix_time_ms());
}

// ---- The user's corrections

VideoAnswer<void> correct_video_record(Database& database, const std::string& id, std::string_view key,
                                       JsonValue record) {
    return change_video_enrich_data(database, id, [&](VideoData data) -> VideoAnswer<void> {
        JsonValue& corrected = data[own_keys.corrected];
        if (!corrected.get<JsonValue::Object>()) corrected = JsonValue::Object();
        // With the key "a", the data gets both "corrected":{"a":true} and "a" with the record.
        // They are written together, so a mark never lacks its record.
        corrected.get<JsonValue::Object>()->insert_or_assign(key, true);
        data[knowledge(key)] = std::move(record);
        return {};
    });
}

VideoAnswer<std::optional<JsonValue>> find_corrected_record(Database& database, const std::string& id,
                                                            std::string_view key) {
    const JsonValue enrich = TRY(load_video_enrich(database, id));
    if (!flag_at(enrich, {"data", own_keys.corrected, key})) return std::nullopt;
    return json_at(enrich, {"data", key});
}

bool is_corrected(VideoData data, std::string_view key) {
    // get() only looks, while data[] would add the member.
    const JsonValue* corrected = data.members.get(own_keys.corrected);
    return corrected && flag_at(*corrected, {key});
}

JsonValue keep_learned_record(VideoData data, DataKey key, JsonValue record) {
    if (!is_corrected(data, key)) data[key] = std::move(record);
    return data[key];
}

}  // namespace app
