// The products that were found in a video's moments. A key such as "m0i1" means the second product of the
// first moment. Invalid entries are counted too, so that keys mean the same in the record and in the rows.
#pragma once

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

std::string item_key(size_t moment, size_t item);
// Returns "BRAND NAME (CATEGORY)", for models.
std::string item_label(const stage::JsonValue& item);

// The product's place in its picture: left, top, right and bottom, as fractions of the size.
struct ItemBox {
    std::string key;
    stage::JsonValue box;
};
// Ignores keys without a product.
VideoAnswer<void> store_item_boxes(Database& database, const std::string& job,
                                   const std::vector<ItemBox>& boxes);

}  // namespace app
