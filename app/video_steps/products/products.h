// The steps for products in a fashion video: finding them in its moments and pictures, checking them on the
// web, and describing them by a photo.
#pragma once

#include "video_steps/step.h"
#include "video_steps/transcript_steps.h"
#include "video_store/products/looks.h"
#include "video_tools/pictures/crops.h"

namespace app {

// Returns the moment with `items`. If the question failed, the list is empty and there is an `error`.
stage::JsonValue find_moment_products(const AiClient& client, const AboutVideo& video,
                                      stage::JsonValue moment);

// Finds the items that have no place yet. Failed questions are ignored.
std::vector<ItemBox> find_item_boxes(const AiClient& client, std::span<const ItemFrame> items);

// All occurrences of the same product in a video.
struct ProductGroup {
    std::string key;
    std::vector<std::string> item_keys;
    stage::JsonValue item;  // the one that can be seen best
    std::string said;       // what was said when it first appeared
};
// Returns up to 15 groups, beginning with those about which most is known.
std::vector<ProductGroup> group_items_by_product(std::span<const ItemFrame> items);

// Results from the web, by the products' keys.
using VerifiedProducts = std::map<std::string, stage::JsonValue>;
VideoAnswer<VerifiedProducts> verify_products_on_web(const AiClient& client, std::string_view title,
                                                     std::span<const ProductGroup> groups);

struct LookAnswer {
    ProductLooks looks;
    size_t empty = 0;  // photos that didn't show enough
};
// Describes a few products with a single question.
VideoAnswer<LookAnswer> describe_looks(const AiClient& client, std::span<const LookCandidate> products);

}  // namespace app
