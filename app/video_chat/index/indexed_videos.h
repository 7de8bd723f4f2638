// Keeps the videos' texts in memory, since reading them would take most of an answer's time. After an update,
// only the changed videos are read again.
#pragma once

#include <memory>

#include "video_chat/index/letter_index.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

// Never modified, so that many questions can read it while others are replaced.
struct IndexedVideo {
    struct Chunk {
        std::string id, kind;
        size_t begin = 0, size = 0;  // position and length in `numbers`
    };
    std::string id, domain;
    std::vector<Chunk> chunks = {};
    Vector numbers = {};    // all vectors in a row, which can be read fastest
    size_t first_text = 0;  // index of its first chunk in the group's letters
};

// Videos that were read together share an index of letter groups, so that a question searches them all at
// once.
struct VideoGroup {
    std::shared_ptr<const LetterIndex> letters = nullptr;  // may still include videos that were replaced
    std::vector<std::shared_ptr<const IndexedVideo>> videos = {};
};

// Returns the current state of all videos.
VideoAnswer<std::vector<VideoGroup>> read_indexed_videos(Database& database);

// Call it after changing a video's chunks. The next question reads them again.
void forget_indexed_video(const std::string& video);

}  // namespace app
