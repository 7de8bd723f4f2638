// A model can add marked sections after its answer: a question back, suggested questions, and outfits.
#pragma once

#include "base/json/record.h"
#include "video_text/hidden_names.h"

namespace app {

// Returns instructions for the end of a prompt. `scope` names the sections of the prompt to which suggested
// questions must be limited.
std::string marker_instructions(std::string_view scope);

// Returns the start of the first section.
std::optional<size_t> find_reply_marker(std::string_view answer);

struct AskPrompt {
    std::string question;
    std::vector<std::string> options;

    bool operator==(const AskPrompt&) const = default;
};
constexpr auto json_record(AskPrompt*) {
    using A = AskPrompt;
    using stage::json_member, stage::Required;
    return stage::json_members("AskPrompt", json_member<&A::question>("question", Required),
                               json_member<&A::options>("options", Required));
}

struct MarkedReply {
    std::string answer;
    std::optional<AskPrompt> ask;
    std::vector<std::string> suggestions;
};
MarkedReply parse_reply_markers(std::string_view answer);
std::optional<AskPrompt> ask_value(std::optional<AskPrompt> ask, const HiddenNameFilter& hidden_names);

struct Outfit {
    std::string label, outfit;
    std::vector<std::string> products;

    bool operator==(const Outfit&) const = default;
};
constexpr auto json_record(Outfit*) {
    using O = Outfit;
    using stage::json_member, stage::Required;
    return stage::json_members("Outfit", json_member<&O::label>("label", Required),
                               json_member<&O::outfit>("outfit", Required),
                               json_member<&O::products>("products", Required));
}
std::vector<Outfit> parse_outfits(std::string_view answer, const HiddenNameFilter& hidden_names);

// Whether the text reveals that its knowledge comes from broadcasts.
bool carries_broadcast_words(std::string_view text);

}  // namespace app
