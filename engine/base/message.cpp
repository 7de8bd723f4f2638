/*
 * Builds the text of messages: one part inserts values into the gaps of a pattern, the other
 * quotes a text so that each character in it can be seen. Quoting walks through the text one code
 * point at a time and either copies its bytes, puts a backslash before it or writes an escape.
 */
#include "base/message.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <charconv>

namespace stage {

std::string fill_pattern(std::string_view pattern, std::initializer_list<MessageValue> values) {
    std::string out;
    size_t at = 0;
    for (const MessageValue& value : values) {
        size_t gap = pattern.find("{}", at);
        // Values without a gap are dropped, and gaps without a value stay as "{}".
        if (gap == std::string_view::npos) break;
        out.append(pattern, at, gap - at).append(value.view());
        // The search goes on in the pattern and never in the output, so a "{}" within an inserted
        // value isn't filled.
        at = gap + 2;
    }
    return out.append(pattern, at);
}

namespace {

bool is_visible(UChar32 c) {
    constexpr uint32_t unseen = U_GC_C_MASK | U_GC_Z_MASK;  // control, format, unassigned; spaces
    const bool is_combining = u_hasBinaryProperty(c, UCHAR_GRAPHEME_EXTEND);  // with the letter before it
    return c == ' ' || (!(U_GET_GC_MASK(c) & unseen) && !is_combining);
}

void append_escape(std::string& out, UChar32 c) {
    switch (c) {
        case '\n':
            out += "\\n";
            return;
        case '\r':
            out += "\\r";
            return;
        case '\t':
            out += "\\t";
            return;
        case '\0':
            out += "\\0";
            return;
    }
    // Enough for the largest code point, 10ffff, which takes six digits.
    char digits[8];
    out.append("\\u{")
        .append(digits, std::to_chars(digits, std::end(digits), uint32_t(c), 16).ptr)
        .append("}");
}

}  // namespace

std::string Quoted::operator()(std::string_view text) const {
    std::string out = "\"";
    for (size_t at = 0; at < text.size();) {
        size_t begin = at;
        UChar32 c;
        // Moves `at` past the character and yields U+FFFD for invalid bytes.
        U8_NEXT_OR_FFFD(text.data(), at, text.size(), c);
        if (c == '"' || c == '\\') {
            out += '\\';
            out += char(c);
        } else if (!is_visible(c)) {
            append_escape(out, c);
        } else if (c == 0xfffd) {
            out += "\uFFFD";  // also replaces invalid UTF-8, since a message must stay valid text
        } else {
            out.append(text, begin, at - begin);
        }
    }
    return out += '"';
}

}  // namespace stage
