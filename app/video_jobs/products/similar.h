// Finds similar products in other videos.
#pragma once

#include "base/json/record.h"
#include "video_jobs/context.h"
#include "video_steps/learned.h"

namespace app {

// Makes vectors for the pictures of the products and of shops. Returns how many there are. Unreadable
// pictures have none.
VideoAnswer<size_t> prepare_similar_images(const VideoJobContext& job, const LearnedVideo& video);

struct SimilarMatch {
    std::string job, title, item, name, brand;
    std::string kind;  // "item" or "ref", as stored
    std::string image;
    float score = 0;
    bool operator==(const SimilarMatch&) const = default;
};
constexpr auto json_record(SimilarMatch*) {
    using M = SimilarMatch;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "SimilarMatch", json_member<&M::job>("job", Required), json_member<&M::title>("title", Required),
        json_member<&M::item>("item", Required), json_member<&M::name>("name", Required),
        json_member<&M::brand>("brand", Required), json_member<&M::kind>("kind", Required),
        json_member<&M::image>("image", Required), json_member<&M::score>("score", Required));
}
// The best matches for each of the job's products that have a picture, by the product's key.
using SimilarImages = stage::NameMap<std::vector<SimilarMatch>>;
VideoAnswer<SimilarImages> find_similar_images(const std::string& job);

}  // namespace app

template <>
inline constexpr stage::JsonForm<app::SimilarImages> stage::json_form<app::SimilarImages> =
    stage::map_of<stage::json_form<std::vector<app::SimilarMatch>>, stage::JsonRepeat::KeepLast>("a map");
