// Explains words in an answer that are in the dictionary.
#pragma once

#include "base/json/record.h"
#include "video_text/hidden_names.h"

namespace app {

struct GlossaryTerm {
    std::string name, meaning;

    bool operator==(const GlossaryTerm&) const = default;
};
constexpr auto json_record(GlossaryTerm*) {
    using T = GlossaryTerm;
    using stage::json_member, stage::Required;
    return stage::json_members("GlossaryTerm", json_member<&T::name>("name", Required),
                               json_member<&T::meaning>("meaning", Required));
}

// Returns up to eight terms. Those in the question come last.
VideoAnswer<std::vector<GlossaryTerm>> glossary_terms(Database& database, std::string_view answer,
                                                      std::string_view question,
                                                      const HiddenNameFilter& hidden_names);

// A word for clothes that needs no explanation.
bool is_common_word(std::string_view word);

// Finds the term as a separate word, perhaps with a particle. Both texts must be in lower case.
std::optional<size_t> find_term(std::string_view text, std::string_view term);

}  // namespace app
