/*
 * Prepares texts for the search by trimming, joining and cutting them, so that callers can pass
 * blank fields without checking them first.
 */
#include "video_steps/chunks.h"

#include "base/json/member.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t max_chunks = 400;
// In characters.
constexpr size_t max_label = 190, max_text = 1900;

}  // namespace

void push_video_chunk(VideoChunks& chunks, std::string id, std::string_view kind, std::string_view label,
                      std::string_view text) {
    text = trim_white_space(text);
    // Callers that number their ids by position can therefore end up with gaps between them.
    if (text.empty() || chunks.size() == max_chunks) return;
    chunks.push_back({std::move(id), std::string(kind), std::string(truncate_chars(label, max_label)),
                      std::string(truncate_chars(text, max_text))});
}

std::string join_nonblank_parts(std::initializer_list<std::string_view> parts, std::string_view separator) {
    std::string joined;
    for (std::string_view part : parts) {
        part = trim_white_space(part);
        if (!part.empty()) joined.append(joined.empty() ? "" : separator).append(part);
    }
    return joined;
}

std::string string_items_joined(const JsonValue& list, std::string_view separator) {
    std::string joined;
    // A flag instead of a test for an empty result, because an empty first text still counts: ""
    // and "a" give ", a". Elements that aren't texts are skipped and get no separator.
    bool is_first = true;
    for (const JsonValue& element : list_at(list, {})) {
        const auto* text = element.get<std::string>();
        if (!text) continue;
        joined.append(is_first ? "" : separator).append(*text);
        is_first = false;
    }
    return joined;
}

}  // namespace app
