// Explains the words of an answer that the dictionary knows.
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

// At most eight, those that the asker named last.
VideoAnswer<std::vector<GlossaryTerm>> glossary_terms(Database& database, std::string_view answer,
                                                      std::string_view question,
                                                      const HiddenNameFilter& hidden_names);

// Of clothes, that needs no explanation.
bool is_common_word(std::string_view word);

// Where the term stands as a word of its own, perhaps with a particle. Both in lower case.
std::optional<size_t> find_term(std::string_view text, std::string_view term);

}  // namespace app
