// Stores the notes of knowledge servers on this computer, where questions find them by meaning.
#pragma once

#include "video_chat/knowledge/note.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

// Replaces the server's notes. Makes their vectors first, which takes seconds.
VideoAnswer<void> store_local_knowledge(const std::string& slug, const std::vector<KnowledgeNote>& notes);

struct StoredKnowledgeNote {
    KnowledgeNote note;  // without `refs`
    Vector vector;       // only for notes about a topic
};
VideoAnswer<std::vector<StoredKnowledgeNote>> read_local_knowledge(Database& database,
                                                                   const std::string& slug);

}  // namespace app
