/*
 * Walks over the code once, front to back, and turns it into a flat list of tokens. The loop in
 * read_shader_tokens picks a kind from what comes next and lets Reader cut off the matching piece,
 * so each turn must take at least one character or fail. The text of a word points into the code
 * that was passed in, which must outlive the tokens, while the text of a sign points to a
 * constant.
 */
#include "stage-fx/custom/tokens.h"

#include <algorithm>
#include <charconv>

#include "base/message.h"

namespace stage {
namespace {

// Longer ones come first.
constexpr std::string_view signs[] = {"<<=", ">>=", "++", "--", "+=", "-=", "*=", "/=", "%=",
                                      "&=",  "|=",  "^=", "==", "!=", "<=", ">=", "&&", "||",
                                      "->",  "<<",  ">>", "(",  ")",  "{",  "}",  "[",  "]",
                                      ";",   ",",   "=",  "<",  ">",  "@",  "&",  ":",  "-"};

// The shader compiler ends a line comment at any of these. If the checker read on, it would miss the code
// after them.
constexpr std::string_view line_breaks[] = {"\n", "\v", "\f", "\r", "\u0085", "\u2028", "\u2029"};

bool is_digit(char c) {
    return c >= '0' && c <= '9';
}
bool is_letter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

struct Reader {
    std::string_view rest;
    size_t line = 1;

    // Everything that moves `rest` goes through here, which keeps `line` right. Only \n counts as
    // a new line, so \r\n is one line and not two.
    std::string_view take(size_t count) {
        const std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(taken.size());
        line += std::ranges::count(taken, '\n');
        return taken;
    }

    void skip_line_comment() {
        size_t end = rest.size();
        for (std::string_view line_break : line_breaks) end = std::min(end, rest.find(line_break));
        take(end);
        for (std::string_view line_break : line_breaks)
            if (rest.starts_with(line_break)) return void(take(line_break.size()));
    }

    // Comments can nest: with one inside another, depth goes 1, 2, 1, 0, and only the last end
    // counts. `rest` must start with an opening sign, or the first closing one would wrap depth
    // around below 0.
    bool skip_block_comment() {
        size_t depth = 0;
        while (!rest.empty()) {
            if (rest.starts_with("/*")) {
                ++depth;
                take(2);
            } else if (rest.starts_with("*/")) {
                take(2);
                if (--depth == 0) return true;
            } else {
                take(1);
            }
        }
        return false;
    }

    std::string_view take_word() {
        size_t end = 0;
        while (end < rest.size() && (is_letter(rest[end]) || is_digit(rest[end]) || rest[end] == '_')) ++end;
        return take(end);
    }

    std::string_view take_number() {
        const bool hex = rest.starts_with("0x") || rest.starts_with("0X");
        size_t end = 0;
        while (end < rest.size()) {
            const char c = rest[end], before = end > 0 ? rest[end - 1] : ' ';
            // Plus and minus belong to a number only in a decimal exponent: 1e-3 is one token. In
            // 0x1e-3, e is a digit, so the number ends at 0x1e.
            const bool exponent = (c == '+' || c == '-') && !hex && (before == 'e' || before == 'E');
            if (!is_digit(c) && !is_letter(c) && c != '.' && !exponent) break;
            ++end;
        }
        return take(end);
    }
};

ShaderToken number_token(std::string_view text, size_t line) {
    ShaderToken token{.kind = ShaderToken::Kind::Number, .text = {}, .line = line};
    const bool hex = text.starts_with("0x") || text.starts_with("0X");
    if (hex) text.remove_prefix(2);
    while (text.ends_with('u') || text.ends_with('i')) {
        token.is_unsigned |= text.ends_with('u');
        text.remove_suffix(1);
    }
    const char* end = text.data() + text.size();
    // 1.5 is read up to the dot, so it stays a Number, but value is then 1: value means something
    // only for an Integer. 0x1Fu has lost its prefix and suffix by now and gives 31. What doesn't
    // fit 64 bits stays a Number as well.
    const auto read = std::from_chars(text.data(), end, token.value, hex ? 16 : 10);
    if (read.ec == std::errc() && read.ptr == end) token.kind = ShaderToken::Kind::Integer;
    return token;
}

}  // namespace

Result<std::vector<ShaderToken>, std::string> read_shader_tokens(std::string_view code) {
    std::vector<ShaderToken> tokens;
    Reader reader{code};
    while (!reader.rest.empty()) {
        const char c = reader.rest.front();
        const size_t line = reader.line;
        if (std::string_view(" \t\r\f\v\n").contains(c)) {
            reader.take(1);
        } else if (reader.rest.starts_with("//")) {
            reader.skip_line_comment();
        } else if (reader.rest.starts_with("/*")) {
            if (!reader.skip_block_comment()) return fail(fill("{}줄: 닫히지 않은 주석", reader.line));
        } else if (is_letter(c) || c == '_') {
            tokens.push_back({.kind = ShaderToken::Kind::Word, .text = reader.take_word(), .line = line});
        } else if (is_digit(c) || (c == '.' && reader.rest.size() > 1 && is_digit(reader.rest[1]))) {
            tokens.push_back(number_token(reader.take_number(), line));
        } else if (static_cast<unsigned char>(c) >= 0x80) {
            return fail(fill("{}줄: 쓸 수 없는 글자가 있다", line));
        } else {
            // The first match wins, so <<= is one token and not << and =. A plus alone isn't in
            // the list and becomes a dot.
            const auto sign = std::ranges::find_if(signs, [&](auto s) { return reader.rest.starts_with(s); });
            const bool known = sign != std::end(signs);
            tokens.push_back({.kind = ShaderToken::Kind::Sign, .text = known ? *sign : ".", .line = line});
            reader.take(known ? sign->size() : 1);
        }
    }
    return tokens;
}

}  // namespace stage
