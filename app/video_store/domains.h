// What a video can be about, with all that depends on it: its names, what is often misheard there, and how
// its facts are sorted.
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
    std::string_view speech_label = {};  // what it is to whoever corrects its transcript,
    std::string_view speech_hint = {};   // and what is often misheard
    std::string_view label = {};         // what it is to whoever collects its facts,
    std::string_view focus = {};         // what those are about,
    std::string_view heading = {};       // and what is sure already
    std::span<const TagGroup> tags = {};
    std::span<const std::string_view> categories = {};
};
// All that a model may choose from, in the order in which it is offered; "auto", which leaves the choice to
// it, stands last and has neither tags nor categories.
extern const std::span<const VideoDomain> video_domains;

bool is_video_domain(std::string_view id);
// Any text has a domain: what isn't one, and "auto" but for its name, counts as
std::string_view domain_display_name(std::string_view id);  // "fashion"
const VideoDomain& dataset_domain(std::string_view id);     // "fashion"
const VideoDomain& knowledge_domain(std::string_view id);   // "fashion", but "auto" as "other"
const VideoDomain& transcript_domain(std::string_view id);  // "other"

}  // namespace app
