// The subjects of videos and everything that depends on them: their names, words that are often misheard, and
// how facts are sorted.
#pragma once

#include <span>
#include <string_view>

namespace app {

struct TagGroup {
    std::string_view key, description;
};
struct VideoDomain {
    std::string_view id;
    std::string_view name;               // for people
    std::string_view speech_label = {};  // describes such videos when transcripts are corrected
    std::string_view speech_hint = {};   // words that are often misheard
    std::string_view label = {};         // describes such videos when facts are collected
    std::string_view focus = {};         // what these facts are about
    std::string_view heading = {};       // introduces facts that are known already
    std::span<const TagGroup> tags = {};
    std::span<const std::string_view> categories = {};
};
// All subjects from which a model may choose, in the order in which they are offered. The last one is "auto",
// which lets the model decide. It has no tags or categories.
extern const std::span<const VideoDomain> video_domains;

bool is_video_domain(std::string_view id);
// These accept any text. Unknown subjects are treated as the one in the comment. So is "auto", except that it
// has a name of its own.
std::string_view domain_display_name(std::string_view id);  // "fashion"
const VideoDomain& dataset_domain(std::string_view id);     // "fashion"
const VideoDomain& knowledge_domain(std::string_view id);   // "fashion", but "auto" as "other"
const VideoDomain& transcript_domain(std::string_view id);  // "other"

}  // namespace app
