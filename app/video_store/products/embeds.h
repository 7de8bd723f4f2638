// Vectors for pictures of products, both those cut out of videos and those from shops.
#pragma once

#include <functional>

#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

struct ImageVector {
    std::string job;
    std::string kind;  // "item": cut out of the job's video; "ref": from a shop
    std::string item;  // the product's key
    std::string image;
    Vector vector;
};

// Replaces what was stored with this key.
VideoAnswer<void> store_image_vector(Database& database, const std::string& key, const ImageVector& image);
VideoAnswer<std::vector<ImageVector>> load_image_vectors(Database& database);

}  // namespace app
