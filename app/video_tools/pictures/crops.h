// The products of a video's moments in its pictures, and cut out of them.
#pragma once

#include <array>
#include <filesystem>

#include "video_store/products/items.h"
#include "video_store/transcript.h"

namespace app {

struct ItemFrame {
    std::string key;
    std::filesystem::path frame;  // the still of the second in which it was seen
    stage::JsonValue item;        // as found
    std::string said;             // around its moment
};
std::vector<ItemFrame> list_item_frames(const stage::JsonValue& job, std::span<const TranscriptLine> lines);

struct CropJob {
    std::filesystem::path frame, crop;
    std::array<double, 4> box;  // left, top, right, bottom, as parts of the picture's size
};
// Those whose place is known and large enough to show something.
std::vector<CropJob> list_boxed_item_frames(std::span<const ItemFrame> items,
                                            const std::filesystem::path& crops);
// The filter that cuts a box out, with a little around it.
std::string crop_filter(const std::array<double, 4>& box);
// How many could be made.
size_t crop_product_images(const std::filesystem::path& ffmpeg, std::span<const CropJob> jobs);

}  // namespace app
