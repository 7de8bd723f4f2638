// Pictures of outfits that an answer suggests, drawn by the back end and kept here.
#pragma once

#include "base/json/record.h"
#include "command/command.h"
#include "video_store/query.h"

namespace app {

// A product of the outfit whose look is known from a video, so that the picture shows that very one.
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
    std::vector<std::string> products = {};  // by name
    stage::JsonValue model = {};             // for the back end, when it is an object
};
struct OutfitImage {
    std::string path;
    stage::JsonValue model, left;  // as the back end tells: who drew it, and how many more it draws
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
// The newest first; also files that no row tells of.
VideoAnswer<std::vector<OutfitEntry>> list_outfit_images();

}  // namespace app
