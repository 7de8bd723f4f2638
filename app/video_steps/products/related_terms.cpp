/*
 * Grows the dictionary from terms that its entries mention. Terms that already have an entry are
 * linked at once; the others go to a model, whose explanations are stored, linked with the entry
 * that mentioned them, and searched for further terms in the next pass. The process ends when
 * nothing is left to explain or the passes are used up. Older entries join through
 * link_dictionary_meanings, which first asks which terms their meanings contain.
 */
#include "video_steps/products/related_terms.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "system/embedded.h"
#include "video_store/dictionary.h"

EMBEDDED_FILE(dict_rules, "video_steps/data/dict_rules.txt")

namespace app {

using namespace stage;

namespace {

constexpr size_t most_pending = 15;
// Limits the questions, since each explanation can mention new terms. Links are still made once
// after the last question.
constexpr int deeper_passes = 2;
constexpr size_t most_expanded = 40;

// The key is the term's form for comparison, and the entry is the one that mentioned it.
struct PendingTerm {  // no entry explains it yet
    std::string term, key;
    int64_t entry;
};

// Looks for a brand first, so a brand wins if a term has the same name.
VideoAnswer<std::optional<int64_t>> find_of_any_kind(Database& database, const std::string& name) {
    for (const char* kind : {"brand", "term"}) {
        if (const auto found = TRY(find_dict_entry(database, kind, {&name, 1}))) return found;
    }
    return std::nullopt;
}

// Links terms that have an entry. Returns the others without duplicates.
VideoAnswer<std::vector<PendingTerm>> link_known_terms(Database& database,
                                                       const std::vector<RelatedTerms>& related) {
    std::vector<PendingTerm> pending;
    for (const RelatedTerms& source : related) {
        for (const std::string& text : source.terms) {
            const std::string term(trim_white_space(text));
            if (term.empty()) continue;
            if (const auto known = TRY(find_of_any_kind(database, term))) {
                TRY(upsert_dict_link(database, source.entry, *known, term));
                continue;
            }
            std::string key = comparison_key(term);
            // Different spellings share a key, so a term is asked about once, on behalf of the
            // first entry that mentioned it.
            if (std::ranges::find(pending, key, &PendingTerm::key) == pending.end())
                pending.push_back({term, std::move(key), source.entry});
        }
    }
    return pending;
}

VideoAnswer<std::string> pending_lines(Database& database, const std::vector<PendingTerm>& pending) {
    const std::vector<JsonValue> entries = TRY(list_dict_entries(database));
    std::string lines;
    for (const PendingTerm& term : pending) {
        const auto source = std::ranges::find(entries, term.entry,
                                              [](const JsonValue& entry) { return whole_at(entry, {"id"}); });
        // A source that isn't found becomes an empty value, and the line then has no name or
        // meaning instead of failing.
        const JsonValue entry = source == entries.end() ? JsonValue() : *source;
        lines += stage::fill("- {} (나온 곳: {} — {})\n", term.term, text_at(entry, {"name"}),
                             truncate_chars(text_at(entry, {"meaning"}), 200));
    }
    return lines;
}

// Stores the explanations and returns the terms they mention, as input for the next pass.
VideoAnswer<std::vector<RelatedTerms>> store_explained(Database& database, const JsonValue& answer,
                                                       const std::vector<PendingTerm>& pending) {
    const auto now = int64_t(unix_time_ms());
    std::vector<RelatedTerms> related;
    for (const JsonValue& entry : list_at(answer, {"entries"})) {
        const auto id = upsert_dict_entry(database, entry, now);
        // An entry that can't be stored is skipped and the rest go on, whereas a failed link ends
        // the function with its error.
        if (!id) continue;
        const std::string asked(text_at(entry, {"for"}));
        // Comparing keys lets the answer differ in spelling from the question. An entry whose
        // "for" matches nothing is kept without a link.
        const auto source = std::ranges::find(pending, comparison_key(asked), &PendingTerm::key);
        if (source != pending.end()) TRY(upsert_dict_link(database, source->entry, *id, asked));
        related.push_back({*id, texts_at(entry, {"related"})});
    }
    return related;
}

}  // namespace

std::string_view dict_entry_rules() {
    std::string_view rules = embedded::dict_rules();
    // The embedded text must not be empty, as removing from an empty view is undefined.
    rules.remove_suffix(1);  // removes the last line feed
    return rules;
}

// Returns the number of entries stored from the explanations. Entries stored before an error
// remain, but their number is lost.
VideoAnswer<size_t> explain_related_terms(const AiClient& client, std::vector<RelatedTerms> related) {
    size_t stored = 0;
    for (int pass = 1;; ++pass) {
        std::vector<PendingTerm> pending;
        std::string lines;
        {
            // This connection lives only until the end of the block, so none is held open while
            // the model answers.
            Database database = TRY(open_main_db());
            pending = TRY(link_known_terms(database, related));
            // Checked after linking, so in the third pass terms with an entry still get their
            // links before the function returns.
            if (pending.empty() || pass > deeper_passes) return stored;
            // The rest isn't carried over, because the next pass starts from the new explanations
            // alone.
            if (pending.size() > most_pending) pending.resize(most_pending);
            lines = TRY(pending_lines(database, pending));
        }
        const JsonValue answer =
            TRY(ask_step(client, related_terms_step,
                         {.prompt = stage::fill(related_terms_step.text(), dict_entry_rules(), lines),
                          .label = fill(related_terms_step.label, pass, pending.size())}));
        Database database = TRY(open_main_db());
        related = TRY(store_explained(database, answer, pending));
        stored += related.size();
    }
}

// Picks entries that have a meaning but no links yet, and keeps the first 40 of them so that a
// single question can cover them.
std::vector<JsonValue> entries_without_links(std::vector<JsonValue> entries) {
    std::erase_if(entries, [](const JsonValue& entry) {
        return !list_at(entry, {"related"}).empty() || text_at(entry, {"meaning"}).empty();
    });
    if (entries.size() > most_expanded) entries.resize(most_expanded);
    return entries;
}

VideoAnswer<size_t> link_dictionary_meanings(const AiClient& client, std::span<const JsonValue> entries) {
    std::string lines;
    for (const JsonValue& entry : entries) {
        // The id is sent along so that the answer can say which entry its terms belong to.
        lines += fill("[{}] {}: {}\n", whole_at(entry, {"id"}), text_at(entry, {"name"}),
                      text_at(entry, {"meaning"}));
    }
    const JsonValue answer = TRY(ask_step(client, dict_terms_step,
                                          {.prompt = fill(dict_terms_step.text(), lines),
                                           .label = fill(dict_terms_step.label, entries.size())}));
    std::vector<RelatedTerms> related;
    for (const JsonValue& found : list_at(answer, {"items"})) {
        const int64_t id = whole_at(found, {"id"});
        const auto is_it = [&](const JsonValue& entry) { return whole_at(entry, {"id"}) == id; };
        // Ids that weren't in the question are dropped, because links would otherwise start from
        // an entry nobody asked about.
        if (std::ranges::any_of(entries, is_it)) related.push_back({id, texts_at(found, {"related"})});
    }
    return explain_related_terms(client, std::move(related));
}

}  // namespace app
