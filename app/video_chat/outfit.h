// Pictures of outfits from an answer. The back end draws them, and they are stored here.
#pragma once

#include "base/json/record.h"
#include "command/command.h"
#include "video_store/query.h"

namespace app {

// A product whose look is known from a video, so that the picture shows exactly this one.
struct OutfitProduct {
    std::string product, look;
    bool operator==(const OutfitProduct&) const = default;
};
constexpr auto json_record(OutfitProduct*) {
    using stage::json_member, stage::Required;
    return stage::json_members("OutfitProduct", json_member<&OutfitProduct::product>("product", Required),
                               json_member<&OutfitProduct::look>("look", Required));
}

struct OutfitRequest {
    std::string outfit, label = {};
    std::vector<std::string> products = {};  // their names
    stage::JsonValue model = {};             // passed to the back end if it is an object
};
struct OutfitImage {
    std::string path;
    stage::JsonValue model, left;  // from the back end: who drew it, and how many more pictures it allows
    std::vector<OutfitProduct> details;
};
constexpr auto json_record(OutfitImage*) {
    using O = OutfitImage;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "OutfitImage", json_member<&O::path>("path", Required), json_member<&O::model>("model", Required),
        json_member<&O::left>("left", Required), json_member<&O::details>("details", Required));
}
VideoAnswer<OutfitImage> draw_outfit(App& app, const OutfitRequest& request);

struct OutfitEntry {
    std::string path, label, outfit, model;
    int64_t created_at = 0;  // milliseconds since 1970
};
constexpr auto json_record(OutfitEntry*) {
    using O = OutfitEntry;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "OutfitEntry", json_member<&O::path>("path", Required), json_member<&O::label>("label", Required),
        json_member<&O::outfit>("outfit", Required), json_member<&O::model>("model", Required),
        json_member<&O::created_at>("created_at", Required));
}
// Newest first. Includes files without a row.
VideoAnswer<std::vector<OutfitEntry>> list_outfit_images();

}  // namespace app
