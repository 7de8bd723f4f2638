/*
 * Checks, repairs, measures, trims and case-maps UTF-8 with the help of ICU. Most functions walk
 * the text through next_char, which turns invalid bytes into U+FFFD, so they accept any bytes.
 * Counting and truncating look only at the lead bytes and don't validate.
 */
#include "base/text/unicode.h"

#include <unicode/ucasemap.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <cstdint>
#include <cstring>

namespace stage {
namespace {

// Finds the first byte from `at` on that isn't ASCII, or the end.
size_t skip_ascii(std::string_view text, size_t at) {
    // Tests eight bytes at once for a set high bit. The loop after it finds the exact byte, and
    // also handles the last few bytes that don't fill a block.
    for (uint64_t block; at + sizeof block <= text.size(); at += sizeof block) {
        // A copy, since the text may start at any address and a direct read could be misaligned.
        std::memcpy(&block, text.data() + at, sizeof block);
        if (block & 0x8080808080808080) break;
    }
    while (at < text.size() && !(text[at] & 0x80)) ++at;
    return at;
}

}  // namespace

bool is_utf8(std::string_view text) {
    for (size_t at = skip_ascii(text, 0); at < text.size();) {
        UChar32 c;
        U8_NEXT(text.data(), at, text.size(), c);
        if (c < 0) return false;
        // Goes back to the fast scan only when an ASCII byte follows, so runs of other characters
        // don't pay for a call each time.
        if (at < text.size() && !(text[at] & 0x80)) at = skip_ascii(text, at);
    }
    return true;
}

std::string to_utf8(std::string_view bytes) {
    if (is_utf8(bytes)) return std::string(bytes);
    std::string out;
    for (size_t at = 0; at < bytes.size();) append_char(out, next_char(bytes, at));
    return out;
}

char32_t next_char(std::string_view text, size_t& at) {
    UChar32 c;
    U8_NEXT_OR_FFFD(text.data(), at, text.size(), c);
    return c;
}

void append_char(std::string& out, char32_t c) {
    char bytes[U8_MAX_LENGTH];
    size_t length = 0;
    // The macro checks nothing, so `c` must be a valid code point.
    U8_APPEND_UNSAFE(bytes, length, c);
    out.append(bytes, length);
}

size_t count_chars(std::string_view text) {
    size_t count = 0;
    // Continuation bytes have the form 10xxxxxx. Each other byte starts a character.
    for (char byte : text) count += (byte & 0xc0) != 0x80;
    return count;
}

std::string_view truncate_chars(std::string_view text, size_t count) {
    for (size_t at = 0; at < text.size(); ++at) {
        // The count drops only at lead bytes. With 2 and "a한b" it falls to 0 at the second
        // character, and the cut comes at byte 4, before "b".
        if ((text[at] & 0xc0) != 0x80 && count-- == 0) return text.substr(0, at);
    }
    return text;
}

bool is_white_space(char32_t c) {
    return u_isUWhiteSpace(c);
}
bool is_lower_case(char32_t c) {
    return u_isULowercase(c);
}

bool is_all_white_space(std::string_view text) {
    return trim_white_space_end(text).empty();
}

std::string_view trim_white_space(std::string_view text) {
    size_t begin = 0;
    // `begin` moves only after a character proved to be white space, so it stays before the first
    // other one.
    for (size_t at = 0; at < text.size() && is_white_space(next_char(text, at));) begin = at;
    return trim_white_space_end(text.substr(begin));
}

std::string_view trim_white_space_end(std::string_view text) {
    while (!text.empty()) {
        size_t last = text.size() - 1;
        while (last > 0 && (text[last] & 0xc0) == 0x80) --last;
        size_t at = last;
        if (!is_white_space(next_char(text, at))) break;
        text = text.substr(0, last);
    }
    return text;
}

namespace {

using CaseMapping = decltype(&ucasemap_utf8ToLower);

std::string map_case(std::string_view text, CaseMapping mapping) {
    UErrorCode error = U_ZERO_ERROR;
    static const UCaseMap* const root =
        ucasemap_open("", 0, &error);  // "" means no language, null the system's
    std::string out(text.size() + 16, '\0');
    for (;;) {
        // ICU does nothing if the error is already set, so it must be reset before the second
        // round.
        error = U_ZERO_ERROR;
        size_t size =
            mapping(root, out.data(), int32_t(out.size()), text.data(), int32_t(text.size()), &error);
        // On overflow ICU returns the size it needs, so this enlarges the buffer for another
        // round. Otherwise it cuts off the unused rest.
        out.resize(size);
        if (error != U_BUFFER_OVERFLOW_ERROR) return out;
    }
}

}  // namespace

std::string lower_case(std::string_view text) {
    return map_case(text, ucasemap_utf8ToLower);
}
std::string upper_case(std::string_view text) {
    return map_case(text, ucasemap_utf8ToUpper);
}

}  // namespace stage
