// The notes of knowledge servers on this computer, where a question finds them by their meaning.
#pragma once

#include "video_chat/knowledge/note.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

// In place of those that the server had. Makes vectors first, which takes seconds.
VideoAnswer<void> store_local_knowledge(const std::string& slug, const std::vector<KnowledgeNote>& notes);

struct StoredKnowledgeNote {
    KnowledgeNote note;  // without `refs`
    Vector vector;       // empty but for notes on a topic
};
VideoAnswer<std::vector<StoredKnowledgeNote>> read_local_knowledge(Database& database,
                                                                   const std::string& slug);

}  // namespace app
