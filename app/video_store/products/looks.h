// A sentence for each product that describes how it looks. If several videos show a product, their entries
// form a group with the same description.
#pragma once

#include <filesystem>
#include <map>

#include "video_store/query.h"

namespace app {

// Stored if a photo didn't show enough, so that nobody asks again.
inline constexpr std::string_view no_look = "-";

// A product without a description, and a photo of it.
struct LookCandidate {
    std::string key, brand, name, material;
    std::filesystem::path image;
    bool image_from_refs = false;  // from a shop; otherwise cut out of a video
};
struct MissingLooks {
    std::vector<LookCandidate> products;  // sorted by key
    size_t total = 0;                     // number of all products, including those with a description
};
VideoAnswer<MissingLooks> collect_look_candidates(Database& database);

using ProductLooks = std::map<std::string, std::string>;  // by the product's key
// Writes them to all entries that have none yet.
VideoAnswer<void> write_product_looks(Database& database, const ProductLooks& looks);
// Copies the description to new entries if another video has the same product.
VideoAnswer<void> spread_known_looks(Database& database);

}  // namespace app
