// All that is known of a video without telling whose it is: what the search reads, and what may leave this
// computer.
//
//     const VideoChunkDocument video = TRY(build_video_chunks(database, id));
#pragma once

#include "video_store/jobs.h"
#include "video_text/chunks.h"

namespace app {

struct VideoChunkDocument {
    bool ad = false;
    std::string category, channel;  // the channel's marker
    VideoChunks chunks;             // at least one; the text of one that only named a channel is empty
    stage::JsonValue dataset;
    std::string domain, handle, source;  // whoever reads it expects the latter two, though they are empty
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

// Asks nobody and takes milliseconds. The names of the video's channel are hidden from now on, in all videos.
// Refuses a video that isn't analysed, or of which nothing was learned.
VideoAnswer<VideoChunkDocument> build_video_chunks(Database& database, const std::string& job,
                                                   JobState state = JobState::Finished);

// A title that names no one, as far as there is one.
std::string video_display_title(const stage::JsonValue& data);

}  // namespace app
