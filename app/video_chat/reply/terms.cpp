/*
 * Picks the dictionary entries that an answer mentions and orders them for the page.
 * glossary_terms compares lower-case copies of the answer and the question with each entry, finds
 * its place through find_entry and find_term, and collects the matches before it sorts and thins
 * them out. Hidden names are handled in two ways: an entry whose name contains one is dropped,
 * while a meaning only loses it.
 */
#include "video_chat/reply/terms.h"

#include <algorithm>

#include "base/text/unicode.h"
#include "video_chat/reply/talk.h"
#include "video_store/dictionary.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t most_terms = 8;
constexpr size_t most_meaning_chars = 400;

// Words that everybody knows.
constexpr std::string_view common_words[] = {
    "데님", "청바지", "스니커즈", "운동화", "부츠",     "자켓",     "재킷",     "셔츠", "티셔츠", "팬츠",
    "바지", "코트",   "니트",     "모자",   "가죽",     "코튼",     "면",       "울",   "캔버스", "나일론",
    "리셀", "보세",   "빈티지",   "캐주얼", "워크웨어", "밀리터리", "아메카지", "코디", "사이즈", "핏"};

// These can directly follow a word in a sentence.
constexpr std::string_view particles[] = {
    "",       "은",     "는",     "이",     "가",   "을",   "를",   "의",   "에",   "에서",   "에는",
    "에도",   "와",     "과",     "도",     "로",   "으로", "만",   "까지", "부터", "보다",   "처럼",
    "나",     "이나",   "랑",     "이랑",   "들",   "들은", "들이", "들을", "예요", "이에요", "이라",
    "라",     "이라서", "라서",   "입니다", "인데", "이고", "고",   "이면", "면",   "이든",   "든",
    "이라는", "라는",   "이라고", "라고",   "이죠", "죠",   "인",   "같은", "류",   "식",     "풍"};

bool is_among(std::span<const std::string_view> words, std::string_view word) {
    return std::ranges::find(words, word) != words.end();
}

// Expects a single character. One that leaves nothing in a comparison key, such as a space, ends a
// word.
bool is_word_char(std::string_view character) {
    return !comparison_key(character).empty();
}

// Returns the start of the character before `at`.
size_t char_before(std::string_view text, size_t at) {
    // `at` must be greater than 0. In UTF-8 all bytes of a character after the first have the form
    // 10xxxxxx, so for a Korean syllable of three bytes this goes from 3 to 0.
    do --at;
    while (at > 0 && (uint8_t(text[at]) & 0xC0) == 0x80);
    return at;
}

std::string_view word_at(std::string_view text, size_t at) {
    size_t end = at;
    // `end` only moves on after a character was accepted, so the one that stops the loop isn't
    // included. The result is empty at the end of the text or before a space.
    for (size_t next = at; next < text.size(); end = next) {
        next_char(text, next);
        if (!is_word_char(text.substr(end, next - end))) break;
    }
    return text.substr(at, end - at);
}

struct FoundTerm {
    GlossaryTerm term;
    std::string key;
    size_t place = 0;  // position in the answer
    bool in_question = false;
};

// Searches the answer for the entry's own name, then for its English name.
std::optional<size_t> find_entry(std::string_view answer, const std::string& key, std::string_view english) {
    if (const auto place = find_term(answer, key)) return place;
    const std::string other = lower_case(trim_white_space(english));
    // Short English names are not searched: "fit" has three characters. This also keeps an empty
    // name away from find_term.
    return count_chars(other) >= 4 ? find_term(answer, other) : std::nullopt;
}

}  // namespace

bool is_common_word(std::string_view word) {
    return is_among(common_words, word);
}

std::optional<size_t> find_term(std::string_view text, std::string_view term) {
    // The term must not be empty, since the search moves on by its length. A match inside another
    // word doesn't end the search, because the term may stand alone further on.
    for (size_t at = text.find(term); at != text.npos; at = text.find(term, at + term.size())) {
        const size_t before = at > 0 ? char_before(text, at) : 0;
        if (at > 0 && is_word_char(text.substr(before, at - before))) continue;
        // Everything up to the end of the word must be one particle. The list's empty entry
        // accepts a term without any: "셀비지는" leaves "는" and matches, "셀비지로운" leaves "로운" and
        // doesn't.
        if (is_among(particles, word_at(text, at + term.size()))) return at;
    }
    return std::nullopt;
}

VideoAnswer<std::vector<GlossaryTerm>> glossary_terms(Database& database, std::string_view answer,
                                                      std::string_view question,
                                                      const HiddenNameFilter& hidden_names) {
    const std::string said = lower_case(answer), asked = lower_case(question);
    std::vector<FoundTerm> found;
    for (const SqlRow& row : TRY(query_videos(
             database, "SELECT name, name_en, meaning FROM dict_entries WHERE meaning <> '' ORDER BY id"))) {
        std::string name, english, meaning;
        TRY(read_row(row, name, english, meaning));
        name = trim_white_space(name);
        const std::string key = lower_case(name);
        // A single character would match too easily, as some are particles themselves.
        if (count_chars(key) < 2 || is_among(common_words, key)) continue;
        const auto place = find_entry(said, key, english);
        if (!place || scrub_hidden_names(hidden_names, name) != name) continue;
        // Scrubbed before it is shortened, so that the limit can't split a hidden name and leave a
        // part of it.
        meaning = scrub_hidden_names(hidden_names, trim_white_space(meaning));
        // The question is searched for the name anywhere, even inside a word, and not for the
        // English name.
        found.push_back(
            {{name, cut_with_ellipsis(meaning, most_meaning_chars)}, key, *place, asked.contains(key)});
    }
    std::vector<GlossaryTerm> terms;
    // false sorts before true, so terms from the question follow the others, and each group keeps
    // the answer's order. For equal places the query's order by ID decides.
    std::ranges::stable_sort(found, {},
                             [](const FoundTerm& term) { return std::pair(term.in_question, term.place); });
    for (FoundTerm& one : found) {
        // Compares with all matches, including those that the limit leaves out.
        const bool is_part_of_another = std::ranges::any_of(found, [&](const FoundTerm& other) {
            return other.key.size() > one.key.size() && other.key.contains(one.key);
        });
        // Two entries with the same name, found by that name, have equal sort keys, so the one
        // with the lower ID is kept.
        const bool is_repeated = !terms.empty() && terms.back().name == one.term.name;
        if (!is_part_of_another && !is_repeated && terms.size() < most_terms) terms.push_back(one.term);
    }
    return terms;
}

}  // namespace app
