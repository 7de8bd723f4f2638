// The products that were found in a video's moments. A key like "m0i1" names one: the second of the first
// moment. Every entry counts, however it looks, so that keys mean the same in the record and in the rows.
#pragma once

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

std::string item_key(size_t moment, size_t item);
// "BRAND NAME (CATEGORY)", as models are told of it.
std::string item_label(const stage::JsonValue& item);

// Where it is in its picture: left, top, right, bottom, as parts of its size.
struct ItemBox {
    std::string key;
    stage::JsonValue box;
};
// Keys that name no product are passed over.
VideoAnswer<void> store_item_boxes(Database& database, const std::string& job,
                                   const std::vector<ItemBox>& boxes);

}  // namespace app
