// The vectors of products' pictures: those cut out of videos, and those of shops.
#pragma once

#include <functional>

#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

struct ImageVector {
    std::string job;
    std::string kind;  // "item": cut out of the job's video; "ref": a shop's
    std::string item;  // the product's key
    std::string image;
    Vector vector;
};

// Takes the place of what was stored under the key.
VideoAnswer<void> store_image_vector(Database& database, const std::string& key, const ImageVector& image);
VideoAnswer<std::vector<ImageVector>> load_image_vectors(Database& database);

}  // namespace app
