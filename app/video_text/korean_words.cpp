/*
 * Tells whether the syllables after a noun are only particles or form another word with it. It
 * first looks for longer words in a sorted list, taken from a spelling dictionary and the
 * library's categories, and then matches the rest against a pattern of particles. The list and the
 * pattern are built at their first use and never destroyed. The helpers for syllables work with
 * byte offsets in UTF-8.
 */
#include "video_text/korean_words.h"

#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>

#include <algorithm>
#include <string>
#include <vector>

#include "base/files.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "video_store/domains.h"
#include "video_text/pattern.h"

namespace app {

using namespace stage;

namespace {

// Holds for the range that is_hangul accepts: U+AC00 to U+D7A3 take three bytes each in UTF-8.
constexpr size_t syllable = 3;  // bytes

// A line has a word and its flags after a slash. Its syllables are split into letters.
std::string read_dictionary() {
    const auto file = read_file("/usr/share/hunspell/ko.dic");
    std::string whole;
    UErrorCode error = U_ZERO_ERROR;
    // NFC joins the split letters into whole syllables. Without it, a lookup with normally written
    // text would find nothing.
    const icu::Normalizer2* form = icu::Normalizer2::getNFCInstance(error);
    if (!file || U_FAILURE(error)) return whole;
    icu::StringByteSink<std::string> sink(&whole);
    form->normalizeUTF8(0, *file, sink, nullptr, error);
    return whole;
}

class Words {
  public:
    Words() {
        for (std::string_view line : text_lines(dictionary_))
            words_.push_back(line.substr(0, line.find('/')));
        for (const VideoDomain& domain : video_domains) {
            for (std::string_view category : domain.categories) add_syllables(category);
        }
        // The binary search needs this order. Words that occur twice do no harm.
        std::ranges::sort(words_);
    }
    bool contains(std::string_view word) const { return std::ranges::binary_search(words_, word); }

  private:
    void add_syllables(std::string_view text) {
        // Each pass takes a run of syllables and then skips one other character, so "상의/하의" adds
        // "상의" and "하의". A character is skipped even if the run was empty, which makes the loop
        // end.
        for (size_t at = 0; at < text.size();) {
            const std::string_view word = first_syllables(text.substr(at));
            if (!word.empty()) words_.push_back(word);
            at += word.size();
            if (at < text.size()) next_char(text, at);
        }
    }

    // `words_` has views into this text, so it must be declared first and never change or move
    // afterwards.
    std::string dictionary_ = read_dictionary();
    std::vector<std::string_view> words_;
};

// Tells whether the text can follow a noun: first a suffix for persons, kinds or the plural, then particles.
// Several can be joined: "만으로도", "에게서만의".
bool is_particles(std::string_view text) {
    // The groups have a fixed order: suffixes, a case particle, limiting particles, an ending.
    // Each may be empty, but together they must cover the whole text. "만으로도" is matched as "만",
    // "으로" and "도"; "에서만은" as "에서", "만" and "은".
    static const TextPattern& particles = *new TextPattern(
        R"(\A(?:님|씨|쌤|이|측|네|들|표|식|풍|류){0,2})"
        R"((?:에서|에게(?:서|로)?|에|한테서?|께서?|으?로(?:서|써)?|와|과|이?랑|하고|처럼|같이|보다|만큼|대로)?)"
        R"((?:까지|부터|마다|조차|마저|밖에|뿐|만){0,2}(?:으로)?)"
        R"((?:은|는|이|가|을|를|도|의|일|인(?:데|지|가요?)?|입니다만?|입니까|)"
        R"(이?(?:나|다|고|며|면|든|던|라|란|죠|지만|에요|예요|야말로|니까?|거나|자|요|기도)|)"
        R"(이?라(?:고|는|도|서|면)|(?:이었|였)(?:다|고|던|지만|습니다|어요))?\z)");
    return text.empty() || particles.find(text);
}

}  // namespace

bool is_korean_word(std::string_view word) {
    static const Words& words = *new Words;
    return words.contains(word);
}

std::string_view last_syllables(std::string_view text) {
    size_t begin = text.size();
    while (begin >= syllable) {
        // Goes back three bytes and decodes from there. Unless the decoded character ends exactly
        // at `begin`, these bytes weren't one syllable.
        size_t next = begin - syllable;
        if (!is_hangul(next_char(text, next)) || next != begin) break;
        begin -= syllable;
    }
    return text.substr(begin);
}

std::string_view first_syllables(std::string_view text) {
    size_t end = 0;
    // `next` has already passed the character that stops the loop, so `end` keeps the place before
    // it.
    for (size_t next = 0; next < text.size() && is_hangul(next_char(text, next));) end = next;
    return text.substr(0, end);
}

bool is_noun_with_particles(std::string_view noun, std::string_view rest) {
    // Tries each longer beginning, up to the whole rest. For "미" and "나리" these are "미나" and
    // "미나리"; one listed word is enough to refuse, even if the rest could be read as particles.
    for (size_t size = syllable; size <= rest.size(); size += syllable) {
        if (is_korean_word(std::string(noun).append(rest, 0, size))) return false;
    }
    return is_particles(rest);
}

}  // namespace app
