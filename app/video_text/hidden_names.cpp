#include "video_text/hidden_names.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <unordered_set>

#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_text/clean_rules.h"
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

std::u16string fold(std::string_view text) {
    auto folded = icu::UnicodeString::fromUTF8({text.data(), int32_t(text.size())});
    folded.foldCase();
    std::u16string kept;
    kept.reserve(size_t(folded.length()));
    for (int32_t i = 0; i < folded.length(); ++i) {
        if (!u_isUWhiteSpace(folded[i])) kept += folded[i];
    }
    return kept;
}

// The first name from `least` on that the text may hold. White space inside a word is noticed later.
std::optional<size_t> find_name(const HiddenNameFilter& filter, std::u16string_view text, size_t least) {
    std::optional<size_t> first;
    for (size_t at = 0; at < text.size(); ++at) {
        const auto names = filter.folded.find(text[at]);
        if (names == filter.folded.end()) continue;
        for (const auto& [name, place] : names->second) {
            if (place >= least && (!first || place < *first) && text.substr(at).starts_with(name))
                first = place;
        }
    }
    return first;
}

// ---- Removing

// Its words, with any white space between them.
std::string core_pattern(std::string_view name) {
    std::string core;
    bool is_between = false;
    for (size_t at = 0; at < name.size();) {
        const size_t start = at;
        if (is_white_space(next_char(name, at))) {
            is_between = true;
            continue;
        }
        if (is_between) core += R"(\s*)";
        is_between = false;
        core += escape_pattern(name.substr(start, at - start));
    }
    return core;
}

// Not within a longer Latin word: "Art" leaves "Smart" and "Artist" whole, but "Acme" goes from "AcmeStudio".
// Digits belong to what they touch: "29CM" leaves "129cm", and "501" leaves "501XX".
std::string whole_pattern(std::string_view name) {
    std::string core = core_pattern(name);
    if (core.empty()) return core;
    const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
    if (is_digit(name.front())) {
        core = "(?<![a-z0-9])" + core;
    } else if (is_ascii_word(name.front())) {
        core = "(?-i:(?<![A-Za-z])|(?<=[a-z])(?=[A-Z]))" + core;
    }
    if (is_digit(name.back())) {
        core += "(?![a-z0-9])";
    } else if (is_ascii_word(name.back())) {
        core += "(?-i:(?![a-z]|(?<=[A-Z])[A-Z]))";
    }
    return core;
}

std::string remove_name(std::string_view name, std::string text) {
    // A plain "x" that touches a letter belongs to its word ("Max Acme", "Acme XL"), but for the case of the
    // letters: "AcmexField".
    constexpr std::string_view patterns[] = {
        R"(\s*(?:[×✕]|(?<![a-z0-9])x|(?-i:(?<=[a-z])X(?!\s)))\s*{}(?:\s*\([^)]{0,30}\))?)",
        R"({}(?:\s*\([^)]{0,30}\))?\s*(?:[×✕]|x(?![a-z0-9])|(?-i:(?<!\s)x(?=[A-Z][a-z])))\s*)",
        R"([\[【'"‘“]\s*{}\s*[\]】'"’”]\s*)",
        // The same syllables may begin the next word. A set like [^\S\n] would cost ICU milliseconds each
        // time.
        R"({}(?:(?:에서는|에서|이랑|이|가|은|는|의|과|와)(?!\w))?\h?)",
    };
    const std::string core = whole_pattern(trim_white_space(name));
    for (std::string_view pattern : patterns) {
        text = TextPattern(fill(pattern, core), TextPattern::AnyCase).remove_from(text);
    }
    return text;
}

// But not at the beginning of a line, where they mean something in code and lists.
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
    HiddenNameFilter filter{.names = std::move(names), .folded = {}};
    std::ranges::stable_sort(filter.names, std::greater(), count_chars);
    for (size_t place = 0; place < filter.names.size(); ++place) {
        std::u16string name = fold(filter.names[place]);
        if (name.empty()) continue;
        const char16_t first = name[0];
        filter.folded[first].emplace_back(std::move(name), place);
    }
    return filter;
}

std::string scrub_hidden_names(const HiddenNameFilter& filter, std::string_view text) {
    std::string clean(text);
    if (filter.folded.empty()) return clean;
    for (auto name = find_name(filter, fold(clean), 0); name;) {
        std::string rest = remove_name(filter.names[*name], clean);
        // What stood around a name may make another one.
        const size_t next = rest == clean ? *name + 1 : 0;
        clean = std::move(rest);
        name = find_name(filter, fold(clean), next);
    }
    return join_blanks(clean);
}

}  // namespace app
