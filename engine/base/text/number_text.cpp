#include "base/text/number_text.h"

#include <charconv>
#include <cmath>
#include <cstdlib>

namespace stage {
namespace {

// std::to_chars finds the shortest digits, but prints 1e23 as 99999999999999991611392 in plain notation and
// pads exponents to two digits. So the point and the exponent are placed here.
struct Digits {
    bool negative = false;
    char digits[20];  // no trailing zeros, except for the number 0
    int count = 0;
    int exponent = 0;  // of the first digit
};

template <class Float>
Digits shortest_digits(Float value) {
    Digits out;
    out.negative = std::signbit(value);
    value = std::abs(value);

    // Below this, a whole number's own digits are the shortest, and much faster to print.
    constexpr Float exact_limit = sizeof(Float) == 4 ? Float(1 << 24) : Float(1LL << 53);
    if (value < exact_limit && value == std::trunc(value)) {
        out.count = int(std::to_chars(out.digits, std::end(out.digits), int64_t(value)).ptr - out.digits);
        out.exponent = out.count - 1;
        while (out.count > 1 && out.digits[out.count - 1] == '0') --out.count;
        return out;
    }
    // With at most six decimals and 15 digits, the digits of the number in millionths are the shortest.
    if constexpr (sizeof(Float) == 8) {
        constexpr double scale = 1e6;
        double millionths = std::nearbyint(value * scale);
        if (millionths < 1e15 && millionths / scale == value) {
            out.count =
                int(std::to_chars(out.digits, std::end(out.digits), int64_t(millionths)).ptr - out.digits);
            out.exponent = out.count - 7;
            while (out.digits[out.count - 1] == '0') --out.count;
            return out;
        }
    }
    char text[32];  // d.ddde-ddd
    const char* end = std::to_chars(text, std::end(text), value, std::chars_format::scientific).ptr;
    const char* at = text;
    for (; *at != 'e'; ++at) {
        if (*at != '.') out.digits[out.count++] = *at;
    }
    at += at[1] == '+' ? 2 : 1;
    std::from_chars(at, end, out.exponent);
    return out;
}

void append_plain(std::string& out, const Digits& number, bool keep_fraction) {
    int whole = number.exponent + 1;  // digits before the point
    if (whole <= 0) {
        out.append("0.").append(-whole, '0').append(number.digits, number.count);
    } else if (whole < number.count) {
        out.append(number.digits, whole).append(1, '.').append(number.digits + whole, number.count - whole);
    } else {
        out.append(number.digits, number.count).append(whole - number.count, '0');
        if (keep_fraction) out += ".0";
    }
}

void append_scientific(std::string& out, const Digits& number, bool plus) {
    out += number.digits[0];
    if (number.count > 1) out.append(1, '.').append(number.digits + 1, number.count - 1);
    out += 'e';
    if (plus && number.exponent > 0) out += '+';
    out += std::to_string(number.exponent);
}

// The exponents for which a number is written in plain notation.
struct PlainRange {
    int min, max;
};

template <class Float>
void append_with_fraction(std::string& out, Float value, PlainRange plain, bool plus) {
    Digits number = shortest_digits(value);
    if (number.negative) out += '-';
    if (number.exponent >= plain.min && number.exponent <= plain.max) {
        append_plain(out, number, true);
    } else {
        append_scientific(out, number, plus);
    }
}

template <class Float>
std::string not_finite(Float value) {
    return std::isnan(value) ? "NaN" : value < 0 ? "-inf" : "inf";
}

template <class Float>
std::string sentence_text(Float value) {
    if (!std::isfinite(value)) return not_finite(value);
    Digits number = shortest_digits(value);
    std::string out;
    if (number.negative) out += '-';
    append_plain(out, number, false);
    return out;
}

template <class Float>
std::string debug_text(Float value) {
    if (!std::isfinite(value)) return not_finite(value);
    std::string out;
    append_with_fraction(out, value, {-4, 15}, false);
    return out;
}

}  // namespace

std::string sentence_number(double value) {
    return sentence_text(value);
}
std::string sentence_number(float value) {
    return sentence_text(value);
}

void append_json_number(std::string& out, double value) {
    append_with_fraction(out, value, {-5, 15}, true);
}
void append_json_number(std::string& out, float value) {
    append_with_fraction(out, value, {-6, 12}, true);
}

std::string fault_number(double value) {
    if (!std::isfinite(value)) return not_finite(value);
    std::string out;
    append_with_fraction(out, value, {-5, 15}, false);
    return out;
}

std::string debug_number(double value) {
    return debug_text(value);
}
std::string debug_number(float value) {
    return debug_text(value);
}

std::string fixed_number(double value, int decimals) {
    std::string out(size_t(decimals) + 320, '\0');
    char* end =
        std::to_chars(out.data(), out.data() + out.size(), value, std::chars_format::fixed, decimals).ptr;
    out.resize(end - out.data());
    return out;
}

namespace {

bool is_digit(char c) {
    return c >= '0' && c <= '9';
}

// The parts of -12.5e3, or nothing if the text isn't a number.
struct NumberForm {
    std::string_view whole, fraction, exponent;
};
std::optional<NumberForm> number_form(std::string_view text) {
    size_t at = text.starts_with('-') ? 1 : 0;
    auto digits = [&] {
        size_t begin = at;
        while (at < text.size() && is_digit(text[at])) ++at;
        return text.substr(begin, at - begin);
    };
    NumberForm form;
    form.whole = digits();
    if (at < text.size() && text[at] == '.') {
        ++at;
        form.fraction = digits();
    }
    if (form.whole.empty() && form.fraction.empty()) return {};
    if (at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
        size_t begin = ++at;
        if (at < text.size() && (text[at] == '+' || text[at] == '-')) ++at;
        if (digits().empty()) return {};
        form.exponent = text.substr(begin, at - begin);
    }
    return at == text.size() ? std::optional(form) : std::nullopt;
}

// Tells whether a number that no double can hold is too small rather than too large.
bool is_tiny(const NumberForm& form) {
    int64_t first = 0;  // exponent of the first digit that isn't 0
    if (size_t at = form.whole.find_first_not_of('0'); at != std::string_view::npos) {
        first = int64_t(form.whole.size() - at) - 1;
    } else {
        first = -int64_t(form.fraction.find_first_not_of('0')) - 1;
    }
    std::string_view exponent = form.exponent;
    bool negative = exponent.starts_with('-');
    if (exponent.starts_with('+') || negative) exponent.remove_prefix(1);
    int64_t shift = 0;
    if (std::from_chars(exponent.data(), exponent.data() + exponent.size(), shift).ec ==
        std::errc::result_out_of_range) {
        return negative;
    }
    return first < (negative ? shift : -shift);
}

}  // namespace

std::optional<double> parse_number(std::string_view text) {
    std::optional<NumberForm> form = number_form(text);
    if (!form) return {};
    double value = 0;
    // from_chars reports the same error for too small and too large.
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc::result_out_of_range) {
        if (!is_tiny(*form)) return {};
        return text.starts_with('-') ? -0.0 : 0.0;
    }
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

std::optional<int64_t> parse_integer(std::string_view text) {
    int64_t value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return value;
}

}  // namespace stage
