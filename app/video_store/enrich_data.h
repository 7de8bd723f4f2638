// What was learned of a video after its analysis: one JSON object for each job, in which every step owns a
// member.
#pragma once

#include "video_store/jobs.h"

namespace app {

// With `state`, `step`, `label`, `error`, `data` and `updated_at`; state "idle" before anything was learned.
VideoAnswer<stage::JsonValue> load_video_enrich(Database& database, const std::string& id);

struct LearnedJob {
    stage::JsonValue job, data;
};
// None when there is no such job in that state.
VideoAnswer<std::optional<LearnedJob>> find_learned_job(Database& database, const std::string& id,
                                                        JobState state);
// Refuses then.
VideoAnswer<LearnedJob> load_learned_job(Database& database, const std::string& id, JobState state);

// The only way to change the data: read and written in one transaction, so no one's member is lost. A change
// that fails leaves all as it was.
using EnrichChange = std::function<VideoAnswer<void>(stage::JsonValue::Object& data)>;
VideoAnswer<void> change_video_enrich_data(Database& database, const std::string& id,
                                           const EnrichChange& change);
// One member alone.
VideoAnswer<void> put_video_enrich_data(Database& database, const std::string& id, std::string_view key,
                                        stage::JsonValue value);
// The job's row says something else of what the video teaches: its tags, say.
VideoAnswer<void> note_changed_video(Database& database, const std::string& id);

// The kind of a video as a model told it, by its domain. Users' choices leave none.
inline constexpr const char* guessed_domain_key = "guessed_domain";

// A record that a user has put right. It stands, whatever later runs learn.
VideoAnswer<void> correct_video_record(Database& database, const std::string& id, std::string_view key,
                                       stage::JsonValue record);
// What stands once a run has learned `record`: the user's, or this one.
stage::JsonValue keep_learned_record(stage::JsonValue::Object& data, std::string_view key,
                                     stage::JsonValue record);

}  // namespace app
