// The knowledge of a server: notes that a model wrote about its videos, one for each topic, the perspective
// of an expert, and a glossary.
#pragma once

#include "base/json/record.h"

namespace app {

struct NoteQuestion {  // answered by the note
    std::string q;
    int64_t likes = 0;  // how popular it is compared with the note's other questions
    bool operator==(const NoteQuestion&) const = default;
};
constexpr auto json_record(NoteQuestion*) {
    using stage::json_member, stage::Required;
    return stage::json_members("NoteQuestion", json_member<&NoteQuestion::q>("q", Required),
                               json_member<&NoteQuestion::likes>("likes", Required));
}

struct KnowledgeNote {
    std::string kind;  // "persona", "note" or "glossary"; the back end may have others
    std::string title, about, body;
    std::vector<std::string> refs = {};  // the texts from which it was written
    std::vector<NoteQuestion> questions = {};
    bool operator==(const KnowledgeNote&) const = default;
};
constexpr auto json_record(KnowledgeNote*) {
    using N = KnowledgeNote;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "KnowledgeNote", json_member<&N::kind>("kind", Required), json_member<&N::title>("title", Required),
        json_member<&N::about>("about", Required), json_member<&N::body>("body", Required),
        json_member<&N::refs>("refs", Required), json_member<&N::questions>("questions", Required));
}

}  // namespace app
