/*
 * Links the products in a video's record to their rows by keys made from positions, and stores the
 * places where they were seen. This works only while rows are ordered by moment and then by ID,
 * just as the record lists its products.
 */
#include "video_store/products/items.h"

#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

VideoAnswer<std::map<std::string, int64_t>> load_item_rows(Database& database, const std::string& job) {
    std::map<std::string, int64_t> rows;
    int64_t last_moment = -1;
    size_t item = 0;
    for (const SqlRow& row : TRY(query_videos(
             database, "SELECT id, moment_idx FROM video_items WHERE job_id = ?1 ORDER BY moment_idx, id",
             {job}))) {
        int64_t id = 0, moment = 0;
        TRY(read_row(row, id, moment));
        // The count restarts with each moment, so rows in moments 0, 0 and 2 get "m0i0", "m0i1"
        // and "m2i0". The start value of -1 matches no moment.
        item = moment == last_moment ? item + 1 : 0;
        last_moment = moment;
        rows.emplace(item_key(size_t(moment), item), id);
    }
    return rows;
}

}  // namespace

std::string item_key(size_t moment, size_t item) {
    return fill("m{}i{}", moment, item);
}

std::string item_label(const JsonValue& item) {
    // Trimming removes the space that a missing brand leaves in front.
    return std::string(trim_white_space(
        fill("{} {} ({})", text_at(item, {"brand"}), text_at(item, {"name"}), text_at(item, {"category"}))));
}

VideoAnswer<void> store_item_boxes(Database& database, const std::string& job,
                                   const std::vector<ItemBox>& boxes) {
    // One transaction covers the lookup and all updates, so the keys still fit the rows when the
    // boxes are written.
    return in_video_transaction(database, [&]() -> VideoAnswer<void> {
        const auto rows = TRY(load_item_rows(database, job));
        for (const ItemBox& found : boxes) {
            const auto at = rows.find(found.key);
            if (at == rows.end()) continue;
            TRY(query_videos(database, "UPDATE video_items SET box = ?2 WHERE id = ?1",
                             {at->second, json_text(found.box)}));
        }
        return {};
    });
}

}  // namespace app
