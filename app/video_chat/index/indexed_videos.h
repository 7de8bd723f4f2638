// What of the videos' texts stays in memory: reading it anew would take most of an answer's time. Of a video
// that was built again only its own is read.
#pragma once

#include <memory>

#include "video_chat/index/letter_index.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

// Of one video. Nobody changes them, so many questions can read them while others are replaced.
struct IndexedTexts {
    struct Chunk {
        std::string id, kind;
        size_t begin = 0, size = 0;  // in `numbers`
    };
    std::vector<Chunk> chunks = {};
    Vector numbers = {};  // one vector behind the other, which memory reads fastest
    LetterIndex letters = {};
};

struct IndexedVideo {
    std::string id, domain;
    std::shared_ptr<const IndexedTexts> texts = nullptr;
};
// All videos as they are now.
VideoAnswer<std::vector<IndexedVideo>> read_indexed_videos(Database& database);

// After its chunks were changed: the next question reads them again.
void forget_indexed_video(const std::string& video);

}  // namespace app
