// Texts as vectors of their meaning, made on this computer. Errors are texts for users.
//
//     const std::vector<Vector> vectors = TRY(embed_texts({question}));
#pragma once

#include "command/command.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

inline constexpr std::string_view text_vector_model = "BAAI/bge-m3";
inline constexpr size_t text_vector_size = 1024;
inline constexpr std::string_view no_text_vector_tool = "로컬 벡터 도구가 아직 없어요. 먼저 설치해 주세요";

bool text_vector_tool_ready();

// One vector for each text. The first call loads the model, which then stays for all that follow: for
// questions and small sets.
VideoAnswer<std::vector<Vector>> embed_texts(const std::vector<std::string>& texts);
// The same in a run of its own, for many.
VideoAnswer<std::vector<Vector>> embed_texts_batch(const std::vector<std::string>& texts);

// Fetches all that it needs, 2.3 GB of it the model, and tries it. Tells of its steps by
// "video-textvec-progress".
VideoAnswer<void> install_text_vector_tool(App& app);

}  // namespace app
