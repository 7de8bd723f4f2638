/*
 * Runs ICU regular expressions directly on UTF-8 text. An expression is compiled once by the
 * constructor; each search then creates its own matcher, so threads share only the compiled
 * pattern. Both kinds of search go through each_place and differ in what they do with a match.
 */
#include "video_text/pattern.h"

#include <unicode/regex.h>

#include "base/text/ascii.h"

namespace app {

TextPattern::TextPattern(std::string_view expression, Case letters) {
    UErrorCode error = U_ZERO_ERROR;
    const auto text = icu::UnicodeString::fromUTF8({expression.data(), int32_t(expression.size())});
    pattern_.reset(icu::RegexPattern::compile(text, letters == AnyCase ? UREGEX_CASE_INSENSITIVE : 0, error));
    // With no pattern, each_place returns at once: find gives nothing and remove_from the whole
    // text.
    if (U_FAILURE(error)) pattern_.reset();
}
// The header only declares ICU's class, so the members that may delete the pattern must be defined
// here, where it is complete.
TextPattern::TextPattern(TextPattern&&) noexcept = default;
TextPattern::~TextPattern() = default;

// Continues until `on_place` returns false.
template <class OnPlace>
void TextPattern::each_place(std::string_view text, const OnPlace& on_place) const {
    if (!pattern_) return;
    UErrorCode error = U_ZERO_ERROR;
    UText bytes = UTEXT_INITIALIZER;
    // Reads the text in place. Positions in such a UText are byte offsets, which is why they fit
    // substr.
    utext_openUTF8(&bytes, text.data(), int64_t(text.size()), &error);
    const std::unique_ptr<icu::RegexMatcher> matcher(pattern_->matcher(error));
    if (U_SUCCESS(error)) {
        matcher->reset(&bytes);
        while (matcher->find(error) && U_SUCCESS(error)) {
            if (!on_place(size_t(matcher->start64(error)), size_t(matcher->end64(error)))) break;
        }
    }
    utext_close(&bytes);
}

std::optional<std::string_view> TextPattern::find(std::string_view text) const {
    std::optional<std::string_view> found;
    each_place(text, [&](size_t start, size_t end) {
        found = text.substr(start, end - start);
        return false;
    });
    return found;
}

std::string TextPattern::remove_from(std::string_view text) const {
    std::string kept;
    size_t at = 0;
    each_place(text, [&](size_t start, size_t end) {
        kept += text.substr(at, start - at);
        at = end;
        return true;
    });
    // Adds what follows the last match, or the whole text if there was none.
    return kept += text.substr(at);
}

std::string escape_pattern(std::string_view text) {
    std::string escaped;
    for (char c : text) {
        // Letters and digits must stay bare, since "\d" or "\b" would get a meaning of their own.
        // Bytes of other UTF-8 characters are kept too. "C++ (a|b)*" becomes "C\+\+ \(a\|b\)\*".
        if (c > ' ' && c < 127 && !stage::is_ascii_word(c)) escaped += '\\';
        escaped += c;
    }
    return escaped;
}

}  // namespace app
