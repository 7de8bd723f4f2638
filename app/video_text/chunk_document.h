// Everything known about a video, without revealing whose it is. The search reads this, and only this may
// leave the computer.
//
//     const VideoChunkDocument video = TRY(build_video_chunks(database, id));
#pragma once

#include "video_steps/chunks.h"
#include "video_store/jobs.h"

namespace app {

struct VideoChunkDocument {
    bool ad = false;
    std::string category, channel;  // `channel` is a marker instead of the name
    VideoChunks chunks;             // never empty, but a text that consisted only of a channel's name is
    stage::JsonValue dataset;
    std::string domain, handle, source;  // readers expect `handle` and `source`, although both are empty
    std::string summary;
    std::vector<std::string> tags;
    std::string title;
};
constexpr auto json_record(VideoChunkDocument*) {
    using D = VideoChunkDocument;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "VideoChunkDocument", json_member<&D::ad>("ad", Required),
        json_member<&D::category>("category", Required), json_member<&D::channel>("channel", Required),
        json_member<&D::chunks>("chunks", Required), json_member<&D::dataset>("dataset", Required),
        json_member<&D::domain>("domain", Required), json_member<&D::handle>("handle", Required),
        json_member<&D::source>("source", Required), json_member<&D::summary>("summary", Required),
        json_member<&D::tags>("tags", Required), json_member<&D::title>("title", Required));
}

// Takes milliseconds and asks no model. Also hides the names of the video's channel from now on, in all
// videos. Refuses videos that aren't analysed or from which nothing was learned.
VideoAnswer<VideoChunkDocument> build_video_chunks(Database& database, const std::string& job,
                                                   JobState state = JobState::Finished);

// Returns a title that mentions nobody, if possible.
std::string video_display_title(const stage::JsonValue& data);

// Each adds a part of the video's knowledge. `data` is what was learned.
void add_record_chunks(VideoChunks& chunks, const stage::JsonValue& data);
void add_item_chunks(VideoChunks& chunks, const stage::JsonValue& job, const stage::JsonValue& data);
void add_comment_chunks(VideoChunks& chunks, const stage::JsonValue& data);
void add_term_chunks(VideoChunks& chunks, const std::vector<stage::JsonValue>& terms);

}  // namespace app
