// Finds texts about the videos by their meaning.
#pragma once

#include "video_chat/index/chunk_index.h"

namespace app {

// Fails if the vector tool isn't ready, even for a blank query, which otherwise gives an empty
// list.
VideoAnswer<std::vector<LocalChunk>> search_local_chunks(std::string_view query, const ChunkFilter& filter);

struct LocalIndexStatus {
    bool ready = false;
    int64_t videos = 0, chunks = 0, bytes = 0;
    std::string model;
};
// The pointer only selects this overload by its type and is not read.
constexpr auto json_record(LocalIndexStatus*) {
    using S = LocalIndexStatus;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "LocalIndexStatus", json_member<&S::ready>("ready", Required),
        json_member<&S::videos>("videos", Required), json_member<&S::chunks>("chunks", Required),
        json_member<&S::bytes>("bytes", Required), json_member<&S::model>("model", Required));
}
// A missing vector tool only makes `ready` false here; the counts are still read.
VideoAnswer<LocalIndexStatus> local_index_status();

}  // namespace app
