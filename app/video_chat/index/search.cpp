/*
 * Turns a question into a vector and looks up the chunks near it, and reports how much is stored.
 * Both functions open the database themselves and pass failures on to the caller.
 */
#include "video_chat/index/search.h"

#include "base/text/unicode.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;

constexpr size_t most_hits = 20;

VideoAnswer<std::vector<LocalChunk>> search_local_chunks(std::string_view query, const ChunkFilter& filter) {
    if (!text_vector_tool_ready()) return fail(std::string(no_text_vector_tool));
    const std::string text(trim_white_space(query));
    // A blank question finds nothing and isn't an error, and no vector is made for it.
    if (text.empty()) return std::vector<LocalChunk>();
    const std::vector<Vector> vectors = TRY(embed_texts({text}));
    if (vectors.empty()) return fail(std::string("질문을 벡터로 바꾸지 못했어요"));
    Database database = TRY(open_main_db());
    return find_near_chunks(database, vectors.front(), most_hits, filter);
}

VideoAnswer<LocalIndexStatus> local_index_status() {
    Database database = TRY(open_main_db());
    LocalIndexStatus status{.ready = text_vector_tool_ready(), .model = std::string(text_vector_model)};
    // The aggregates give one row even for empty tables, but SUM is then null, hence the COALESCE.
    const auto rows = TRY(query_videos(database,
                                       "SELECT (SELECT COUNT(*) FROM local_videos), COUNT(*), "
                                       "COALESCE(SUM(LENGTH(vec) + LENGTH(text)), 0) FROM local_chunks"));
    TRY(read_row(rows.front(), status.videos, status.chunks, status.bytes));
    return status;
}

}  // namespace app
