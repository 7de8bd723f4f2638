// What of the videos' texts stays in memory: reading it anew would take most of an answer's time. Of a video
// that was built again only its own is read.
#pragma once

#include <memory>

#include "video_chat/index/letter_index.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

// Nobody changes it, so many questions can read it while others are replaced.
struct IndexedVideo {
    struct Chunk {
        std::string id, kind;
        size_t begin = 0, size = 0;  // in `numbers`
    };
    std::string id, domain;
    std::vector<Chunk> chunks = {};
    Vector numbers = {};    // one vector behind the other, which memory reads fastest
    size_t first_text = 0;  // its chunks' place among the letters of its group
};

// Videos that were read together have their letters in one place: a question looks there once for all.
struct VideoGroup {
    std::shared_ptr<const LetterIndex> letters = nullptr;  // also of videos that were replaced since
    std::vector<std::shared_ptr<const IndexedVideo>> videos = {};
};

// All videos as they are now.
VideoAnswer<std::vector<VideoGroup>> read_indexed_videos(Database& database);

// After its chunks were changed: the next question reads them again.
void forget_indexed_video(const std::string& video);

}  // namespace app
