/*
 * Cuts the text of an expression into numbers, names and operators, each with its byte position,
 * and stops at the first error. The main loop skips white space, lets read_token() classify what
 * follows by its first characters, and moves on by the length of the token. Names and numbers are
 * views into the given text, which must therefore outlive the tokens.
 */
#include "stage-anim/expr/token.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/number_text.h"

namespace stage {
namespace {

using Kind = ExprToken::Kind;

bool is_digit(char c) {
    return c >= '0' && c <= '9';
}
bool begins_name(char c) {
    return c == '_' || (c >= 'a' && c <= 'z');
}

std::string_view leading(std::string_view text, bool (*belongs)(char)) {
    return text.substr(0, std::ranges::find_if_not(text, belongs) - text.begin());
}

// The length of a number such as 12, 1.5, 5., .5 or 1e-3. Returns 0 if its exponent has no digits.
size_t number_length(std::string_view text) {
    size_t at = leading(text, is_digit).size();
    // Counts the point itself and then the digits after it, if there are some: for "5." the length
    // is 1 + 1 + 0 = 2.
    if (at < text.size() && text[at] == '.') at += 1 + leading(text.substr(at + 1), is_digit).size();
    if (at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
        ++at;
        if (at < text.size() && (text[at] == '+' || text[at] == '-')) ++at;
        size_t digits = leading(text.substr(at), is_digit).size();
        if (digits == 0) return 0;
        at += digits;
    }
    return at;
}

// The first character of the text with all its bytes.
std::string_view first_character(std::string_view text) {
    // In UTF-8 the bytes after the first of a character have the form 10xxxxxx. Taking them along
    // keeps the error message from ending in half a character.
    size_t end = 1;
    while (end < text.size() && (text[end] & 0xc0) == 0x80) ++end;
    return text.substr(0, end);
}

std::string_view operator_text(std::string_view text) {
    // Longer signs come first, or "<=" would be read as "<" followed by a stray "=".
    for (std::string_view sign : {"<=", ">=", "==", "!=", "&&", "||"}) {
        if (text.starts_with(sign)) return sign;
    }
    return std::string_view("!%()*+,-/:<>?").contains(text[0]) ? text.substr(0, 1) : "";
}

Result<ExprToken, std::string> read_token(std::string_view text, size_t at) {
    std::string_view rest = text.substr(at);
    // A point begins a number only if a digit follows. The length is therefore at least 1 for a
    // valid number, and 0 can only mean a bad exponent.
    if (is_digit(rest[0]) || (rest[0] == '.' && rest.size() > 1 && is_digit(rest[1]))) {
        size_t length = number_length(rest);
        if (length == 0) return fail("지수 뒤에 숫자가 없다");
        std::optional<double> number = parse_number(rest.substr(0, length));
        if (!number) return fail("수가 너무 크다");
        return ExprToken{Kind::Number, rest.substr(0, length), at, *number};
    }
    if (begins_name(rest[0])) {
        return ExprToken{Kind::Name, leading(rest, [](char c) { return begins_name(c) || is_digit(c); }), at};
    }
    if (std::string_view sign = operator_text(rest); !sign.empty())
        return ExprToken{Kind::Operator, sign, at};
    // Only a single = gets here, since operator_text() has already taken "==".
    if (rest[0] == '=') return fail("대입(=)은 쓸 수 없다. 같은지 보려면 ==를 쓴다");
    return fail(fill("쓸 수 없는 글자 {}", first_character(rest)));
}

}  // namespace

Result<std::vector<ExprToken>, MotionError> read_expr_tokens(std::string_view text) {
    std::vector<ExprToken> tokens;
    // The step runs only after a token was added, so back() exists. No token in the loop is empty,
    // so the position always advances.
    for (size_t at = 0;; at += tokens.back().text.size()) {
        at = std::min(text.find_first_not_of(" \t\n\f\r", at), text.size());
        if (at == text.size()) break;
        auto token = read_token(text, at);
        if (!token) return fail(MotionError{MotionError::Expr{at, token.error()}});
        tokens.push_back(*token);
    }
    tokens.push_back({Kind::End, "", text.size()});
    return tokens;
}

}  // namespace stage
