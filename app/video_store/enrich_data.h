// Knowledge about a video, which is collected after its analysis. Each job has one JSON object, in which each
// step has a member of its own.
#pragma once

#include "video_store/jobs.h"

namespace app {

// Returns `state`, `step`, `label`, `error`, `data` and `updated_at`. The state is "idle" before anything was
// learned.
VideoAnswer<stage::JsonValue> load_video_enrich(Database& database, const std::string& id);

struct LearnedJob {
    stage::JsonValue job, data;
};
// Returns nothing if there is no such job in that state.
VideoAnswer<std::optional<LearnedJob>> find_learned_job(Database& database, const std::string& id,
                                                        JobState state);
// Fails if there is no such job in that state.
VideoAnswer<LearnedJob> load_learned_job(Database& database, const std::string& id, JobState state);

// The only way to change the data. It is read and written in one transaction, so that no other change is
// lost. If the change fails, nothing is written.
using EnrichChange = std::function<VideoAnswer<void>(stage::JsonValue::Object& data)>;
VideoAnswer<void> change_video_enrich_data(Database& database, const std::string& id,
                                           const EnrichChange& change);
// Changes a single member.
VideoAnswer<void> put_video_enrich_data(Database& database, const std::string& id, std::string_view key,
                                        stage::JsonValue value);
// Call it after changing knowledge that is stored in the job's row, such as its tags.
VideoAnswer<void> note_changed_video(Database& database, const std::string& id);

// The members of the data that are for the program's own use. A change of any other member makes earlier
// copies of the video's knowledge out of date.
struct OwnKeys {
    std::string_view changed = "changed_at";       // when the knowledge last changed
    std::string_view corrected = "corrected";      // names of the records that a user has corrected
    std::string_view corrections = "corrections";  // of the transcript
    std::string_view frame_scan = "frame_scan";
    // The kind that a model found for a video. It is missing if the user has chosen one.
    std::string_view guessed_domain = "guessed_domain";
    std::string_view notes = "notes";
    std::string_view put_away = "put_away";
    std::string_view skips = "skips";
    std::string_view upload = "vector";
};
inline constexpr OwnKeys own_keys;

// Stores a record that a user has corrected. Later runs don't replace it.
VideoAnswer<void> correct_video_record(Database& database, const std::string& id, std::string_view key,
                                       stage::JsonValue record);
// Returns the record if a user has corrected it.
VideoAnswer<std::optional<stage::JsonValue>> find_corrected_record(Database& database, const std::string& id,
                                                                   std::string_view key);
// Stores what a run has learned unless the user has corrected that record. Returns the record that is valid.
stage::JsonValue keep_learned_record(stage::JsonValue::Object& data, std::string_view key,
                                     stage::JsonValue record);

}  // namespace app
