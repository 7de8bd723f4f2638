// Turns texts into vectors for their meaning, on this computer. Errors are texts for users.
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

// Returns one vector per text. The first call loads the model, which then stays in memory. For questions and
// small sets.
VideoAnswer<std::vector<Vector>> embed_texts(const std::vector<std::string>& texts);
// Uses a separate process, for large sets.
VideoAnswer<std::vector<Vector>> embed_texts_batch(const std::vector<std::string>& texts);

// Downloads everything that is needed, including the model with 2.3 GB, and tests it. Reports progress by
// "video-textvec-progress".
VideoAnswer<void> install_text_vector_tool(App& app);

}  // namespace app
