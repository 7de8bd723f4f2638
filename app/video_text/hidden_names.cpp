#include "video_text/hidden_names.h"

#include <unicode/unistr.h>

#include <algorithm>
#include <array>
#include <span>
#include <unordered_set>

#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_text/clean_rules.h"
#include "video_text/korean_words.h"
#include "video_text/pattern.h"

namespace app {

using namespace stage;

namespace {

VideoAnswer<void> make_table(Database& database) {
    TRY(query_videos(database,
                     "CREATE TABLE IF NOT EXISTS hide_names (name TEXT PRIMARY KEY, source TEXT NOT NULL "
                     "DEFAULT 'auto', created_at INTEGER NOT NULL DEFAULT 0)"));
    return {};
}

VideoAnswer<std::vector<std::string>> read_names(Database& database, std::string_view statement) {
    std::vector<std::string> names;
    for (const SqlRow& row : TRY(query_videos(database, statement))) {
        names.emplace_back();
        TRY(read_row(row, names.back()));
    }
    return names;
}

// ---- Finding

// A text in lower case with single blanks for white space, and the original position of each letter.
struct FoldedText {
    std::u16string letters;
    std::vector<size_t> places;  // in bytes, including one for the end
};

FoldedText fold(std::string_view text) {
    FoldedText folded;
    folded.letters.reserve(text.size());
    folded.places.reserve(text.size() + 1);
    for (size_t at = 0; at < text.size();) {
        const size_t begin = at;
        const char32_t c = next_char(text, at);
        if (is_white_space(c)) {
            folded.letters += u' ';
        } else if (is_hangul(c) || c < 0x80) {  // true for most letters
            folded.letters += c < 0x80 ? char16_t(ascii_lower(char(c))) : char16_t(c);
        } else {
            const icu::UnicodeString letters = icu::UnicodeString(UChar32(c)).foldCase();
            folded.letters.append(letters.getBuffer(), size_t(letters.length()));
        }
        folded.places.resize(folded.letters.size(), begin);
    }
    folded.places.push_back(text.size());
    return folded;
}

// Returns where `name` ends in the text. Its words are separated by a blank, while the text may have none or
// several there.
std::optional<size_t> match_name(std::u16string_view name, std::u16string_view text, size_t at) {
    for (char16_t letter : name) {
        if (letter == u' ') {
            while (at < text.size() && text[at] == u' ') ++at;
        } else if (at == text.size() || text[at++] != letter) {
            return std::nullopt;
        }
    }
    return at;
}

// A name within a longer Latin word doesn't count: "Art" doesn't match "Smart" or "Artist", but "Acme"
// matches "AcmeStudio". Digits belong to the characters next to them: "29CM" doesn't match "129cm", nor "501"
// "501XX". `own` is the name's letter at the border.
bool is_latin_border(char before, char behind, char own) {
    const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
    const auto is_small = [](char c) { return c >= 'a' && c <= 'z'; };
    if (!is_ascii_word(before) || !is_ascii_word(behind)) return true;
    if (is_digit(before) || is_digit(behind)) return !is_digit(own);
    return is_small(before) && !is_small(behind);
}

bool announces_channel(std::string_view before) {
    constexpr std::string_view heralds[] = {"유튜버", "유튜브 채널", "크리에이터", "진행자", "@"};
    return std::ranges::any_of(heralds,
                               [&](auto herald) { return trim_white_space_end(before).ends_with(herald); });
}
bool follows_channel(std::string_view behind, std::string_view name) {
    constexpr std::string_view followers[] = {"채널", "유튜브", "유튜버"};
    // "손님" and "선생님" don't mean a particular person.
    return (behind.starts_with("님") && !is_korean_word(std::string(name) + "님")) ||
           std::ranges::any_of(followers,
                               [&](auto follower) { return trim_white_space(behind).starts_with(follower); });
}

// Returns where the name between `begin` and `end` ends, including its particles. Returns nothing if it is
// part of another word, or only an everyday one. Compounds are such words too, since nothing tells "모노크롬"
// from one with the name "모노", unless the other part speaks of a channel.
std::optional<size_t> end_of_name(std::string_view text, size_t begin, size_t end, bool is_everyday) {
    const std::string_view before = text.substr(0, begin), name = text.substr(begin, end - begin),
                           behind = text.substr(end);
    const bool is_announced = announces_channel(before), is_followed = follows_channel(behind, name);
    if (is_everyday && !is_announced && !is_followed) return std::nullopt;
    if (!before.empty() && !is_latin_border(before.back(), name.front(), name.front())) return std::nullopt;
    if (!behind.empty() && !is_latin_border(name.back(), behind.front(), name.back())) return std::nullopt;
    if (!is_announced && !last_syllables(before).empty() && !first_syllables(name).empty())
        return std::nullopt;
    const std::string_view syllables = last_syllables(name), rest = first_syllables(behind);
    if (is_noun_with_particles(syllables.empty() ? name : syllables, rest)) return end + rest.size();
    return is_followed || syllables.empty() ? std::optional(end) : std::nullopt;
}

struct NamePlace {
    size_t begin, end;
};

std::optional<NamePlace> find_name(const HiddenNameFilter& filter, std::string_view text,
                                   const FoldedText& folded, size_t at) {
    const auto names = filter.folded.find(folded.letters[at]);
    if (names == filter.folded.end()) return std::nullopt;
    for (const HiddenNameFilter::Name& name : names->second) {
        const auto end = match_name(name.letters, folded.letters, at);
        if (!end) continue;
        const size_t begin = folded.places[at];
        if (const auto whole = end_of_name(text, begin, folded.places[*end], name.is_everyday))
            return NamePlace{begin, *whole};
    }
    return std::nullopt;
}

std::vector<NamePlace> find_names(const HiddenNameFilter& filter, std::string_view text, size_t most) {
    std::vector<NamePlace> places;
    if (filter.folded.empty()) return places;
    const FoldedText folded = fold(text);
    for (size_t at = 0; at < folded.letters.size() && places.size() < most; ++at) {
        if (!places.empty() && folded.places[at] < places.back().end) continue;
        if (const auto place = find_name(filter, text, folded, at)) places.push_back(*place);
    }
    return places;
}

// ---- Removing

// Marks removed names for a moment. Unicode reserves this code, so no text contains it.
constexpr std::string_view mark = "\uFDD0";

// Things to remove together with a name. An "x" next to a letter is part of that word ("Max Acme", "Acme
// XL"), unless upper and lower case show otherwise: "아크미xField".
std::span<const TextPattern> belongings() {
    static const auto& patterns = *new std::array{
        TextPattern(R"(\s*(?:[×✕]|(?<![a-z0-9])x|(?-i:(?<=[a-z])X(?!\s)))\s*\uFDD0(?:\s*\([^)]{0,30}\))?)",
                    TextPattern::AnyCase),
        TextPattern(
            R"(\uFDD0(?:\s*\([^)]{0,30}\))?\s*(?:[×✕]|x(?![a-z0-9])|(?-i:(?<!\s)x(?=[A-Z][a-z])))\s*)",
            TextPattern::AnyCase),
        TextPattern(R"([\[【'"‘“]\s*\uFDD0\s*[\]】'"’”]\s*)"),
        TextPattern(R"(\uFDD0\h?)"),
    };
    return patterns;
}

std::string remove_names(std::string_view text, std::span<const NamePlace> places) {
    std::string rest;
    size_t at = 0;
    for (const NamePlace& place : places) {
        rest.append(text.substr(at, place.begin - at)).append(mark);
        at = place.end;
    }
    rest += text.substr(at);
    for (const TextPattern& pattern : belongings()) rest = pattern.remove_from(rest);
    return rest;
}

// Keeps blanks at the start of a line, where they matter in code and lists.
std::string join_blanks(std::string_view text) {
    std::string joined;
    bool is_indent = true;
    for (char c : text) {
        const bool is_blank = c == ' ' || c == '\t';
        if (is_blank && !is_indent && (joined.back() == ' ' || joined.back() == '\t')) {
            joined.back() = ' ';
            continue;
        }
        is_indent = c == '\n' || (is_indent && is_blank);
        joined += c;
    }
    return joined;
}

}  // namespace

VideoAnswer<void> add_hidden_names(Database& database, const std::vector<std::string>& names,
                                   const std::string& source) {
    TRY(make_table(database));
    for (const std::string& name : names) {
        const std::string trimmed(trim_white_space(name));
        const size_t length = count_chars(trimmed);
        if (length < 2 || length > 60) continue;
        TRY(query_videos(database,
                         "INSERT OR IGNORE INTO hide_names (name, source, created_at) VALUES (?1, ?2, ?3)",
                         {trimmed, source, int64_t(unix_time_ms())}));
    }
    return {};
}

VideoAnswer<std::vector<std::string>> load_hidden_names(Database& database) {
    TRY(make_table(database));
    std::vector<std::string> names = TRY(read_names(database, "SELECT name FROM hide_names"));
    const std::unordered_set<std::string> known(names.begin(), names.end());
    const auto channels =
        TRY(read_names(database, "SELECT DISTINCT channel FROM video_jobs WHERE channel <> ''"));
    for (std::string& variant : channel_name_variants(channels)) {
        if (!known.contains(variant)) names.push_back(std::move(variant));
    }
    return names;
}

HiddenNameFilter compile_hidden_name_filter(std::vector<std::string> names) {
    HiddenNameFilter filter{.names = std::move(names)};
    std::ranges::stable_sort(filter.names, std::greater(), count_chars);
    for (const std::string& name : filter.names) {
        const std::string_view trimmed = trim_white_space(name);
        if (trimmed.empty()) continue;
        std::u16string letters = fold(trimmed).letters;
        const auto again =
            std::ranges::unique(letters, [](char16_t a, char16_t b) { return a == b && a == u' '; });
        letters.erase(again.begin(), again.end());
        const bool is_everyday = is_korean_word(trimmed);
        if (!is_everyday) filter.own_names.push_back(name);
        const char16_t first = letters[0];
        filter.folded[first].push_back({std::move(letters), is_everyday});
    }
    return filter;
}

std::optional<std::string_view> find_hidden_name(const HiddenNameFilter& filter, std::string_view text) {
    const std::vector<NamePlace> first = find_names(filter, text, 1);
    if (first.empty()) return std::nullopt;
    return text.substr(first[0].begin, first[0].end - first[0].begin);
}

std::string scrub_hidden_names(const HiddenNameFilter& filter, std::string_view text) {
    std::string clean(text);
    if (filter.folded.empty()) return clean;
    // When a name is removed, the text around it may form another one.
    for (auto places = find_names(filter, clean, clean.size()); !places.empty();
         places = find_names(filter, clean, clean.size())) {
        clean = remove_names(clean, places);
    }
    return join_blanks(clean);
}

}  // namespace app
