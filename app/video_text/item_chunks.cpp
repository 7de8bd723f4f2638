// Clothes in a video.
#include "base/json/member.h"
#include "base/message.h"
#include "video_text/chunk_document.h"

namespace app {

using namespace stage;

namespace {

// Prefers what was learned later, unless it is empty.
std::string_view field_or_fallback(const JsonValue& primary, const JsonValue& fallback,
                                   std::string_view key) {
    // An empty text in `primary` counts as unknown, so a blank result of later research can't hide
    // what the video showed.
    const std::string_view text = text_at(primary, {key});
    return text.empty() ? text_at(fallback, {key}) : text;
}

// Brand, name and material can come from either side. Category, color, fit and details are read
// only from `seen`; model, era, origin, description and facts only from `learned`.
void add_item(VideoChunks& chunks, std::string id, const JsonValue& seen, const JsonValue& learned) {
    const std::string_view brand = field_or_fallback(learned, seen, "brand"),
                           name = field_or_fallback(learned, seen, "name"),
                           material = field_or_fallback(learned, seen, "material");
    const std::string head =
        join_nonblank_parts({text_at(seen, {"category"}), brand, name, text_at(learned, {"model"})}, " ");
    const std::string attributes = join_nonblank_parts(
        {text_at(seen, {"color"}), material, text_at(seen, {"fit"}), text_at(seen, {"details"}),
         text_at(learned, {"era"}), text_at(learned, {"origin"})},
        " · ");
    // The title has just brand and name, while the first line of the text repeats them between
    // category and model. Parts that are blank leave no separator or empty line.
    push_video_chunk(chunks, std::move(id), "item", join_nonblank_parts({brand, name}, " "),
                     join_nonblank_parts({head, attributes, text_at(learned, {"description"}),
                                          string_items_joined(json_at(learned, {"facts"}), " ")},
                                         "\n"));
}

}  // namespace

void add_item_chunks(VideoChunks& chunks, const JsonValue& job, const JsonValue& data) {
    const JsonValue::Array& moments = list_at(job, {"moments"});
    for (size_t m = 0; m < moments.size(); ++m) {
        const JsonValue::Array& items = list_at(moments[m], {"items"});
        for (size_t i = 0; i < items.size(); ++i) {
            // The third item of the first moment is "m0i2". The id is also the key under "items"
            // in `data`, so both must count moments and items from 0 in the same order.
            std::string id = fill("m{}i{}", m, i);
            // This lookup needs `id`, so it has to come before the id is moved into the chunk.
            const JsonValue& learned = json_at(data, {"items", id});
            add_item(chunks, std::move(id), items[i], learned);
        }
    }
}

}  // namespace app
