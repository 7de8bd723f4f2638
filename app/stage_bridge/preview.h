// Draws a frame with some edits while the user drags something.
#pragma once

#include "stage_bridge/controls.h"

namespace app {

// Replaces a layer's transform. The matrix leads from the layer's own space to the picture.
struct PreviewTransform {
    std::string id;
    Matrix6 matrix = {};
    bool operator==(const PreviewTransform&) const = default;
};

struct PreviewArgs {
    uint64_t revision = 0;
    int64_t frame = 0;
    std::vector<stage::JsonValue> commands;  // edits in the form of a batch
    std::optional<bool> interactive;         // small and fast, for a drag
    std::optional<std::vector<PreviewTransform>> transforms;
};
constexpr size_t max_preview_commands = 512;
constexpr double max_preview_side = 960;  // pixels of an interactive preview

inline constexpr stage::JsonMember preview_transform_members[] = {
    stage::json_member<&PreviewTransform::id>("id", stage::Required),
    stage::json_member<&PreviewTransform::matrix>("matrix", stage::Required),
};
inline constexpr stage::JsonRecord preview_transform_record = {"PreviewTransform", preview_transform_members,
                                                               stage::JsonRecord::PassOver};

}  // namespace app
template <>
inline constexpr stage::JsonForm<app::PreviewTransform> stage::json_form<app::PreviewTransform> =
    record_or_array_form<app::PreviewTransform>(app::preview_transform_record);
namespace app {

constexpr auto json_record(PreviewArgs*) {
    return stage::json_members("PreviewArgs",
                               stage::json_member<&PreviewArgs::revision>("revision", stage::Required),
                               stage::json_member<&PreviewArgs::frame>("frame", stage::Required),
                               stage::json_member<&PreviewArgs::commands>("commands", stage::Required),
                               stage::json_member<&PreviewArgs::interactive>("interactive", stage::Always),
                               stage::json_member<&PreviewArgs::transforms>("transforms", stage::Always));
}

}  // namespace app
