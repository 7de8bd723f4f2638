// Lists all jobs for the library.
#pragma once

#include "base/json/record.h"
#include "command/life.h"
#include "video_store/query.h"

namespace app {

// Times are in milliseconds since 1970; 0 means never.
struct VideoJobEntry {
    std::string id, title;
    int64_t created_at = 0;
    bool done = false;  // the analysis has ended, whether it succeeded or failed
    std::optional<std::string> error;
    std::string label, step;
    int64_t item_count = 0;
    std::string enrich_state, enrich_label;
    std::string channel, source;
    std::string category;
    double cost = 0;  // US dollars
    int64_t tokens = 0;
    std::string domain;
    std::vector<std::string> user_tags;
    int64_t vector_count = 0, vector_at = 0, vector_v = 1;
    int64_t ad = -1;  // 1 or 0; -1 if not known
    bool ad_checked = false;
    std::string ad_by;
    int64_t comments_at = 0;
    int64_t likes = -1, comment_count = -1;  // -1: not known
    int64_t comments_v = 1;
    std::string dataset_key, vectors_key;
    std::string neutral_title;
    bool polished = false, marked = false;
    int64_t local_at = 0, final_changed_at = 0;
    // The job failed, and the user put it away or added its video again later.
    bool replaced = false;
    bool lacks_steps = false;  // some steps failed, or no speech recogniser was available
    // For pages. Filled in by the command that answers them.
    std::string thumb, channel_key;
};

// Returns all jobs, newest first. What was learned is read once and kept in memory until it changes. The
// first call takes a while, so the program makes it at its start.
VideoAnswer<std::vector<VideoJobEntry>> query_video_job_list(Database& database);
extern const FolderLife video_store_life;

// Finds the job that already has the video from this address or file, unless it failed. The site's addresses
// have many forms. A file must have been unchanged since `changed_at`, in milliseconds since 1970.
VideoAnswer<std::optional<std::string>> find_job_of_source(Database& database, std::string_view source,
                                                           int64_t since = 0);

constexpr auto json_record(VideoJobEntry*) {
    using E = VideoJobEntry;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "VideoJobEntry", json_member<&E::id>("id", Required), json_member<&E::title>("title", Required),
        json_member<&E::created_at>("created_at", Required), json_member<&E::done>("done", Required),
        json_member<&E::error>("error", stage::Always), json_member<&E::label>("label", Required),
        json_member<&E::step>("step", Required), json_member<&E::item_count>("item_count", Required),
        json_member<&E::enrich_state>("enrich_state", Required),
        json_member<&E::enrich_label>("enrich_label", Required),
        json_member<&E::channel>("channel", Required), json_member<&E::source>("source", Required),
        json_member<&E::category>("category", Required), json_member<&E::cost>("cost", Required),
        json_member<&E::tokens>("tokens", Required), json_member<&E::domain>("domain", Required),
        json_member<&E::user_tags>("user_tags", Required),
        json_member<&E::vector_count>("vector_count", Required),
        json_member<&E::vector_at>("vector_at", Required), json_member<&E::vector_v>("vector_v", Required),
        json_member<&E::ad>("ad", Required), json_member<&E::ad_checked>("ad_checked", Required),
        json_member<&E::ad_by>("ad_by", Required), json_member<&E::comments_at>("comments_at", Required),
        json_member<&E::likes>("likes", Required), json_member<&E::comment_count>("comment_count", Required),
        json_member<&E::comments_v>("comments_v", Required),
        json_member<&E::dataset_key>("dataset_key", Required),
        json_member<&E::vectors_key>("vectors_key", Required),
        json_member<&E::neutral_title>("neutral_title", Required),
        json_member<&E::polished>("polished", Required), json_member<&E::marked>("marked", Required),
        json_member<&E::local_at>("local_at", Required),
        json_member<&E::final_changed_at>("final_changed_at", Required),
        json_member<&E::replaced>("replaced", Required),
        json_member<&E::lacks_steps>("lacks_steps", Required), json_member<&E::thumb>("thumb", Required),
        json_member<&E::channel_key>("channel_key", Required));
}

}  // namespace app
