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

// The name of a member of the data, from own_keys or knowledge(). It isn't a plain text, because whoever adds
// a member has to say whether it is knowledge: a change of knowledge makes earlier copies of it out of date.
class DataKey {
  public:
    constexpr operator std::string_view() const { return name_; }

  private:
    friend struct OwnKeys;
    friend constexpr DataKey knowledge(std::string_view name);
    constexpr explicit DataKey(std::string_view name) : name_(name) {}
    std::string_view name_;
};
constexpr DataKey knowledge(std::string_view name) {
    return DataKey(name);
}

// The data while it is changed.
struct VideoData {
    stage::JsonValue::Object& members;
    stage::JsonValue& operator[](DataKey key) const { return members[key]; }
};

// The only way to change the data. It is read and written in one transaction, so that no other change is
// lost. If the change fails, nothing is written.
using EnrichChange = std::function<VideoAnswer<void>(VideoData data)>;
VideoAnswer<void> change_video_enrich_data(Database& database, const std::string& id,
                                           const EnrichChange& change);
// Changes a single member.
VideoAnswer<void> put_video_enrich_data(Database& database, const std::string& id, DataKey key,
                                        stage::JsonValue value);
// Call it after changing knowledge that is stored in the job's row, such as its tags.
VideoAnswer<void> note_changed_video(Database& database, const std::string& id);

// The members of the data that are for the program's own use.
struct OwnKeys {
    DataKey changed{"changed_at"};       // when the knowledge last changed
    DataKey corrected{"corrected"};      // names of the records that a user has corrected
    DataKey corrections{"corrections"};  // of the transcript
    DataKey frame_scan{"frame_scan"};
    // The kind that a model found for a video. It is missing if the user has chosen one.
    DataKey guessed_domain{"guessed_domain"};
    DataKey notes{"notes"};
    DataKey put_away{"put_away"};
    DataKey skips{"skips"};
    DataKey upload{"vector"};
};
inline constexpr OwnKeys own_keys;

// Stores a record that a user has corrected. Later runs don't replace it.
VideoAnswer<void> correct_video_record(Database& database, const std::string& id, std::string_view key,
                                       stage::JsonValue record);
// Returns the record if a user has corrected it.
VideoAnswer<std::optional<stage::JsonValue>> find_corrected_record(Database& database, const std::string& id,
                                                                   std::string_view key);
bool is_corrected(VideoData data, std::string_view key);
// Stores what a run has learned unless the user has corrected that record. Returns the record that is valid.
stage::JsonValue keep_learned_record(VideoData data, DataKey key, stage::JsonValue record);

}  // namespace app
