// Entries of the dictionary name brands and terms in their meanings: they are linked with those that it has,
// and the web explains the others.
#pragma once

#include "video_steps/step.h"

namespace app {

struct RelatedTerms {
    int64_t entry;
    std::vector<std::string> terms;  // that its meaning names
};
// How many entries are new.
VideoAnswer<size_t> explain_related_terms(const AiClient& client, std::vector<RelatedTerms> related);

// What a model keeps to when it writes an entry: lines of a prompt.
std::string_view dict_entry_rules();

// Entries whose meaning nobody has searched yet, at most 40.
std::vector<stage::JsonValue> entries_without_links(std::vector<stage::JsonValue> entries);
// Finds what their meanings name, and goes on from there. How many entries are new.
VideoAnswer<size_t> link_dictionary_meanings(const AiClient& client,
                                             std::span<const stage::JsonValue> entries);

}  // namespace app
