// The products of a fashion video: found in its moments, placed in its pictures, checked on the web, and
// described by a photo.
#pragma once

#include "video_steps/step.h"
#include "video_steps/transcript_steps.h"
#include "video_store/products/looks.h"
#include "video_tools/pictures/crops.h"

namespace app {

// The moment with `items`; with none and the `error` when the question failed.
stage::JsonValue find_moment_products(const AiClient& client, const AboutVideo& video,
                                      stage::JsonValue moment);

// Where those items are that have no place yet. Questions that fail find nothing.
std::vector<ItemBox> find_item_boxes(const AiClient& client, std::span<const ItemFrame> items);

// What a video shows several times is one product.
struct ProductGroup {
    std::string key;
    std::vector<std::string> item_keys;
    stage::JsonValue item;  // the one that was seen best
    std::string said;       // where it came first
};
// At most 15, those first of which most is known.
std::vector<ProductGroup> group_items_by_product(std::span<const ItemFrame> items);

// What the web says of products, by their keys.
using VerifiedProducts = std::map<std::string, stage::JsonValue>;
VideoAnswer<VerifiedProducts> verify_products_on_web(const AiClient& client, std::string_view title,
                                                     std::span<const ProductGroup> groups);

struct LookAnswer {
    ProductLooks looks;
    size_t empty = 0;  // of photos that didn't tell
};
// For a few products, in one question.
VideoAnswer<LookAnswer> describe_looks(const AiClient& client, std::span<const LookCandidate> products);

}  // namespace app
