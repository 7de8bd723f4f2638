/*
 * Splits a model's reply into the answer and the sections behind its markers: a question back to
 * the user, further questions and outfits. The answer ends at the first marker, and each section
 * runs to the next marker of any kind, so sections may come in any order. Lines that don't fit the
 * length limits are dropped without an error. parse_reply_markers doesn't scrub hidden names,
 * which is left to ask_value and to whoever uses the suggestions, while parse_outfits does it
 * itself.
 */
#include "video_chat/reply/markers.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/text.h"
#include "base/text/unicode.h"
#include "system/embedded.h"
#include "video_text/pattern.h"

EMBEDDED_FILE(reply_rules, "video_steps/data/reply_rules.txt")

namespace app {

using namespace stage;

namespace {

// A new marker must also be added to find_reply_marker, or its section would run on into the
// answer or the section before it.
constexpr std::string_view ask_marker = "[[되묻기]]", suggestions_marker = "[[이어질 질문]]",
                           outfits_marker = "[[코디]]";

std::string_view trim_quotes(std::string_view text) {
    const size_t begin = std::min(text.find_first_not_of('"'), text.size());
    // For text of nothing but quotation marks, begin equals the size. The count then wraps around
    // to a huge number, but substr cuts it to the zero characters left.
    return text.substr(begin, text.find_last_not_of('"') + 1 - begin);
}

// Returns the lines between the marker and the next one, without bullets, numbers and quotation marks.
std::vector<std::string> marker_section_lines(std::string_view answer, std::string_view marker) {
    // A number needs white space behind it: "1. 두부" becomes "두부", while "1.5컵" stays whole. The
    // pattern is built once and deliberately not destroyed.
    static const TextPattern& list_item = *new TextPattern(R"(^(?:[-*•]\s*|\d{1,2}[.)]\s+))");
    std::vector<std::string> lines;
    const size_t found = answer.find(marker);
    if (found == answer.npos) return lines;
    std::string_view section = answer.substr(found + marker.size());
    // The search starts behind the section's own marker, which would otherwise be found at once
    // and leave the section empty.
    section = section.substr(0, find_reply_marker(section).value_or(section.size()));
    for (std::string_view text : text_lines(section)) {
        // The bullet goes first, since it can stand before the quotation mark. The line is a view
        // into this string, which therefore has to live until the line is copied.
        const std::string plain = list_item.remove_from(trim_white_space(text));
        const std::string_view line = trim_quotes(trim_white_space(plain));
        if (!line.empty() && !carries_broadcast_words(line)) lines.emplace_back(line);
    }
    return lines;
}

// Counts characters, not bytes, and includes both limits.
bool has_chars(std::string_view text, size_t least, size_t most) {
    const size_t count = count_chars(text);
    return least <= count && count <= most;
}

// The first line is the question and the others are its options. Without at least two usable
// options there is nothing to choose, so no question is returned.
std::optional<AskPrompt> read_ask(const std::vector<std::string>& lines) {
    if (lines.empty()) return std::nullopt;
    constexpr std::string_view label = "질문:";
    std::string_view question = lines.front();
    while (question.starts_with(label)) question.remove_prefix(label.size());
    AskPrompt ask = {std::string(trim_white_space(question)), {}};
    for (size_t i = 1; i < lines.size() && ask.options.size() < 4; ++i) {
        // An option of 25 characters is skipped without using up one of the four places.
        if (has_chars(lines[i], 0, 24)) ask.options.push_back(lines[i]);
    }
    if (!has_chars(ask.question, 4, 80) || ask.options.size() < 2) return std::nullopt;
    return ask;
}

// Reads the products of an outfit: "first; second".
std::vector<std::string> read_products(std::string_view list, const HiddenNameFilter& hidden_names) {
    std::vector<std::string> products;
    while (!list.empty() && products.size() < 5) {
        const size_t end = std::min(list.find(';'), list.size());
        std::string name = scrub_hidden_names(hidden_names, trim_white_space(list.substr(0, end)));
        if (has_chars(name, 2, 80)) products.push_back(std::move(name));
        // The last product has no semicolon, so end is already the size. Going one further would
        // be undefined, hence the limit.
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return products;
}

// Reads "label: outfit || products".
std::optional<Outfit> outfit_from_line(std::string_view line, const HiddenNameFilter& hidden_names) {
    // From "출근: 흰 셔츠와 슬랙스 || 셔츠; 슬랙스" come the label "출근", an outfit of 9 characters and two
    // products. The products are cut off first, so a colon in them isn't taken for the end of a
    // label.
    Outfit found;
    if (const size_t bars = line.find("||"); bars != line.npos) {
        found.products = read_products(line.substr(bars + 2), hidden_names);
        line = line.substr(0, bars);
    }
    line = trim_white_space(line);
    std::string_view label;
    const size_t colon = line.find(':');
    // If the part contains "·", it is already a list of clothes.
    if (colon != line.npos && has_chars(line.substr(0, colon), 0, 20) &&
        !line.substr(0, colon).contains("·")) {
        // The label is read before the line is shortened, because both are cut at the same colon.
        label = trim_white_space(line.substr(0, colon));
        line = trim_white_space(line.substr(colon + 1));
    }
    if (!has_chars(line, 8, 400)) return std::nullopt;
    found.label = scrub_hidden_names(hidden_names, label);
    found.outfit = scrub_hidden_names(hidden_names, line);
    return found;
}

}  // namespace

std::string marker_instructions(std::string_view scope) {
    std::string_view rules = embedded::reply_rules();
    // Needs rules that aren't empty and end with a line feed; otherwise a character of the text
    // would be lost.
    rules.remove_suffix(1);  // removes the last line feed
    return stage::fill(rules, scope);
}

std::optional<size_t> find_reply_marker(std::string_view answer) {
    // npos is the largest possible value, so the minimum is the earliest marker found, and it is
    // npos just when none is there.
    const size_t first =
        std::min({answer.find(ask_marker), answer.find(suggestions_marker), answer.find(outfits_marker)});
    return first == answer.npos ? std::nullopt : std::optional(first);
}

MarkedReply parse_reply_markers(std::string_view answer) {
    const std::string_view text = answer.substr(0, find_reply_marker(answer).value_or(answer.size()));
    MarkedReply reply = {
        std::string(trim_white_space(text)), read_ask(marker_section_lines(answer, ask_marker)), {}};
    for (std::string& line : marker_section_lines(answer, suggestions_marker)) {
        // Lines outside 6 to 60 characters don't count towards the limit of three.
        if (has_chars(line, 6, 60) && reply.suggestions.size() < 3)
            reply.suggestions.push_back(std::move(line));
    }
    return reply;
}

// Scrubs the question and its options in place; an empty value passes through.
std::optional<AskPrompt> ask_value(std::optional<AskPrompt> ask, const HiddenNameFilter& hidden_names) {
    if (!ask) return ask;
    ask->question = scrub_hidden_names(hidden_names, ask->question);
    for (std::string& option : ask->options) option = scrub_hidden_names(hidden_names, option);
    return ask;
}

std::vector<Outfit> parse_outfits(std::string_view answer, const HiddenNameFilter& hidden_names) {
    std::vector<Outfit> outfits;
    for (const std::string& line : marker_section_lines(answer, outfits_marker)) {
        auto outfit = outfit_from_line(line, hidden_names);
        if (outfit && outfits.size() < 4) outfits.push_back(*std::move(outfit));
    }
    return outfits;
}

// Matches these words anywhere in the text. The same test drops section lines and stored questions
// and decides whether an answer is requested again, so a new word affects all of them.
bool carries_broadcast_words(std::string_view text) {
    static const TextPattern& broadcast_words =
        *new TextPattern("유튜브|유튜버|구독자|이 영상|영상에서|영상 속|채널에서|방송에서|진행자");
    return broadcast_words.find(text).has_value();
}

}  // namespace app
