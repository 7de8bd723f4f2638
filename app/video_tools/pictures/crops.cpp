/*
 * Turns the items noted in a job's moments into cut-out pictures. list_item_frames gives every
 * item its key, still and surrounding words; list_boxed_item_frames keeps those with a usable box
 * and an existing still; crop_product_images then runs ffmpeg once for each. Boxes stay fractions
 * of the picture throughout, so the picture's size in pixels is never needed.
 */
#include "video_tools/pictures/crops.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "system/run_tool.h"
#include "system/tools.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr double smallest_side = 0.03;
constexpr double padding = 0.04;       // a fraction of the longer side
constexpr double largest_share = 1.5;  // larger numbers must be pixels

// Returns the second whose still shows the item.
uint64_t shown_second(const JsonValue& item, double moment) {
    const double second = json_at(item, {"frame_second"}).number().value_or(moment);
    // Clamping comes before the cast, because converting a negative or too large double to an
    // integer is undefined. A second of -3 becomes 0, and 12.6 becomes 13.
    return uint64_t(std::clamp(std::round(second), 0.0, 4e9));
}

std::optional<std::array<double, 4>> usable_box(const JsonValue& item) {
    std::vector<double> sides;
    for (const JsonValue& side : list_at(item, {"box"})) {
        if (const auto number = side.number()) sides.push_back(*number);
    }
    // Sides that aren't numbers were skipped above, so they show up here as a wrong count. The
    // count is tested first, as the maximum of an empty list is undefined. Values slightly above
    // 1, such as 1.2, are accepted and clamped to the edge.
    if (sides.size() != 4 || std::ranges::max(sides) > largest_share) return std::nullopt;
    for (double& side : sides) side = std::clamp(side, 0.0, 1.0);
    // Corners may come in either order: [0.5, 0.8, 0.25, 0.3] becomes left 0.25, top 0.3, right
    // 0.5 and bottom 0.8.
    const auto [left, right] = std::minmax(sides[0], sides[2]);
    const auto [top, bottom] = std::minmax(sides[1], sides[3]);
    if (!(right - left > smallest_side && bottom - top > smallest_side)) return std::nullopt;
    return std::array{left, top, right, bottom};
}

}  // namespace

std::vector<ItemFrame> list_item_frames(const JsonValue& job, std::span<const TranscriptLine> lines) {
    const fs::path frames(text_at(job, {"frames_dir"}));
    std::vector<ItemFrame> all;
    size_t at = 0;
    for (const JsonValue& moment : list_at(job, {"moments"})) {
        const double start = json_at(moment, {"start"}).number().value_or(0),
                     end = json_at(moment, {"end"}).number().value_or(0);
        const std::string said = words_around(lines, start, end);
        const JsonValue::Array& items = list_at(moment, {"items"});
        for (size_t i = 0; i < items.size(); ++i) {
            all.push_back(
                {item_key(at, i), frame_file_path(frames, shown_second(items[i], start)), items[i], said});
        }
        // Moments without items are counted too, so the number in a key is the moment's position
        // in the job.
        ++at;
    }
    return all;
}

std::vector<CropJob> list_boxed_item_frames(std::span<const ItemFrame> items, const fs::path& crops) {
    std::vector<CropJob> jobs;
    for (const ItemFrame& item : items) {
        std::error_code error;
        const auto box = usable_box(item.item);
        if (box && fs::exists(item.frame, error))
            jobs.push_back({item.frame, crops / fill("{}.jpg", item.key), *box});
    }
    return jobs;
}

// The space is 4% of the longer side and ends at the picture's edges. For the box 0.4, 0.2, 0.6,
// 0.8 it is 0.024, so x is 0.376 and the width 0.624 - 0.376 = 0.248.
std::string crop_filter(const std::array<double, 4>& box) {
    const auto& [left, top, right, bottom] = box;
    const double pad = std::max(right - left, bottom - top) * padding;
    const double x = std::max(left - pad, 0.0), y = std::max(top - pad, 0.0);
    const auto share = [](double value) { return fixed_number(value, 4); };
    return fill("crop=iw*{}:ih*{}:iw*{}:ih*{}", share(std::min(right + pad, 1.0) - x),
                share(std::min(bottom + pad, 1.0) - y), share(x), share(y));
}

size_t crop_product_images(const fs::path& ffmpeg, std::span<const CropJob> jobs) {
    size_t made = 0;
    for (const CropJob& job : jobs) {
        ChildCommand command = new_library_command(ffmpeg.native());
        command.add({"-y", "-loglevel", "error", "-i", job.frame.native(), "-vf", crop_filter(job.box),
                     "-q:v", "3", job.crop.native()});
        // A failed crop is only left out of the count; the remaining ones still run.
        if (run_tool_capture(std::move(command), "상품 오려내기")) ++made;
    }
    return made;
}

}  // namespace app
