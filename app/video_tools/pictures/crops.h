// Cuts the products of a video's moments out of its pictures.
#pragma once

#include <array>
#include <filesystem>

#include "video_store/products/items.h"
#include "video_store/transcript.h"

namespace app {

struct ItemFrame {
    std::string key;
    std::filesystem::path frame;  // the still of the second in which it was seen
    stage::JsonValue item;        // as it was found
    std::string said;             // the words around its moment
};
std::vector<ItemFrame> list_item_frames(const stage::JsonValue& job, std::span<const TranscriptLine> lines);

struct CropJob {
    std::filesystem::path frame, crop;
    std::array<double, 4> box;  // left, top, right and bottom, as fractions of the picture's size
};
// Returns products whose place is known and large enough to be useful.
std::vector<CropJob> list_boxed_item_frames(std::span<const ItemFrame> items,
                                            const std::filesystem::path& crops);
// Returns the filter that cuts out a box with some space around it.
std::string crop_filter(const std::array<double, 4>& box);
// Returns how many pictures were made.
size_t crop_product_images(const std::filesystem::path& ffmpeg, std::span<const CropJob> jobs);

}  // namespace app
