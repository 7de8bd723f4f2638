// Explains brands and terms that the dictionary mentions in its own entries. They are linked to existing
// entries, or explained with the help of the web.
#pragma once

#include "video_steps/step.h"

namespace app {

struct RelatedTerms {
    int64_t entry;
    std::vector<std::string> terms;  // mentioned in its meaning
};
// Returns how many entries are new.
VideoAnswer<size_t> explain_related_terms(const AiClient& client, std::vector<RelatedTerms> related);

// Returns the rules for writing an entry, for prompts.
std::string_view dict_entry_rules();

// Returns up to 40 entries whose meaning hasn't been searched for terms yet.
std::vector<stage::JsonValue> entries_without_links(std::vector<stage::JsonValue> entries);
// Finds the terms in their meanings and explains them. Returns how many entries are new.
VideoAnswer<size_t> link_dictionary_meanings(const AiClient& client,
                                             std::span<const stage::JsonValue> entries);

}  // namespace app
