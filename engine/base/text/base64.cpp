/*
 * Encodes with OpenSSL, but decodes with a table of its own. The decoder works through all groups
 * of four without stopping at an invalid character, and searches for its position only after the
 * loop has shown that there is one.
 */
#include "base/text/base64.h"

#include <openssl/evp.h>

#include <array>

#include "base/message.h"

namespace stage {

std::string base64_text(std::string_view bytes) {
    std::string text((bytes.size() + 2) / 3 * 4 + 1, 0);  // the encoder adds a zero at the end
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                    reinterpret_cast<const unsigned char*>(bytes.data()), int(bytes.size()));
    text.pop_back();
    return text;
}

namespace {

// Real digits go up to 63, so this bit stays visible however many of them are combined with OR.
constexpr uint32_t no_digit = 64;
constexpr std::array<uint8_t, 256> digits = [] {
    std::array<uint8_t, 256> values;
    values.fill(no_digit);
    uint8_t value = 0;
    for (const char c : std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"))
        values[uint8_t(c)] = value++;
    return values;
}();

}  // namespace

Result<std::string, std::string> base64_bytes(std::string_view text) {
    if (text.size() % 4 != 0) return fail(std::string("Invalid padding"));
    size_t padding = 0;
    while (padding < 2 && text.size() > padding && text[text.size() - 1 - padding] == '=') ++padding;
    const size_t count = text.size() - padding;
    std::string bytes(text.size() / 4 * 3, 0);
    uint32_t bad = 0;  // at least no_digit once there was an invalid character
    for (size_t i = 0, out = 0; i < text.size(); i += 4, out += 3) {
        uint32_t group = 0;
        for (size_t k = i; k < i + 4; ++k) {
            // Only the padding at the end counts as 0. A '=' further ahead isn't in the table and
            // is invalid.
            const uint32_t digit = k < count ? digits[uint8_t(text[k])] : 0;
            bad |= digit;
            group = group << 6 | (digit & 63);
        }
        // "QQ==" has the digits 16, 16, 0, 0, so the group is 0x410000: an 'A' and two zeros that
        // are dropped at the end. "QR==" leaves 0x10 in the second byte and is refused.
        bytes[out] = char(group >> 16);
        bytes[out + 1] = char(group >> 8);
        bytes[out + 2] = char(group);
    }
    if (bad & no_digit) {
        // This search ends within the text, since one of the characters before the padding has set
        // the bit.
        size_t at = 0;
        while (digits[uint8_t(text[at])] != no_digit) ++at;
        return fail(fill("Invalid symbol {}, offset {}.", uint8_t(text[at]), at));
    }
    // The bits that the padding cuts off must be 0.
    for (size_t i = 0; i < padding; ++i, bytes.pop_back())
        if (bytes.back() != 0) return fail(std::string("Invalid last symbol"));
    return bytes;
}

}  // namespace stage
