// What products look like, in a sentence each. A product that several videos show has one look: their entries
// share a group.
#pragma once

#include <filesystem>
#include <map>

#include "video_store/query.h"

namespace app {

// Stored where a photo didn't tell, so that nobody asks again.
inline constexpr std::string_view no_look = "-";

// A product without a look, and a photo of it.
struct LookCandidate {
    std::string key, brand, name, material;
    std::filesystem::path image;
    bool image_from_refs = false;  // else cut out of a video
};
struct MissingLooks {
    std::vector<LookCandidate> products;  // by key
    size_t total = 0;                     // of all products, also those that have one
};
VideoAnswer<MissingLooks> collect_look_candidates(Database& database);

using ProductLooks = std::map<std::string, std::string>;  // by a product's key
// To all its entries that have none yet.
VideoAnswer<void> write_product_looks(Database& database, const ProductLooks& looks);
// Gives newly found entries the look that their product has in another video.
VideoAnswer<void> spread_known_looks(Database& database);

}  // namespace app
