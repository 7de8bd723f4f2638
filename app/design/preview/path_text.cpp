/*
 * Turns the text of an outline into a path's verbs and points, and refuses what breaks the format
 * or the limits. parse_design_path first checks the whole text for its length, its start and its
 * characters, then parse walks through the commands and takes each point from Scanner, and the
 * size of the points is tested last. The order matters: parse takes every letter that it doesn't
 * know for a Close, which holds only because the first check leaves no such letter but Z.
 */
#include "design/preview/path_text.h"

#include <algorithm>
#include <array>
#include <string>

#include "base/text/number_text.h"
#include "design/preview/limits.h"

namespace app::preview {

using namespace stage;

namespace {

bool is_number_char(char c) {
    return (c >= '0' && c <= '9') || c == '-' || c == '.';
}

struct Scanner {
    std::string_view text;
    size_t at = 0;

    // Returns the next character that isn't a space, or 0 at the end.
    char peek() {
        while (at < text.size() && text[at] == ' ') ++at;
        return at < text.size() ? text[at] : 0;
    }

    Result<double, std::string> number() {
        if (!peek()) return fail(std::string("Unexpected EOF"));
        const size_t begin = at;
        // The sign isn't counted as a digit, so "-" and "." alone fail below, while "5." and ".5"
        // pass.
        if (text[at] == '-') ++at;
        const size_t whole = at;
        while (is_digit()) ++at;
        size_t digits = at - whole;
        if (at < text.size() && text[at] == '.') {
            const size_t fraction = ++at;
            while (is_digit()) ++at;
            digits += at - fraction;
        }
        if (digits == 0) return fail(std::string("Unable to parse a number"));
        return value(text.substr(begin, at - begin));
    }

  private:
    bool is_digit() const { return at < text.size() && text[at] >= '0' && text[at] <= '9'; }

    // Numbers of up to 15 digits are exact as a quotient. Pages rarely send longer ones.
    static double value(std::string_view number) {
        constexpr std::array powers = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                       1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
        const bool negative = number.front() == '-';
        if (negative) number.remove_prefix(1);
        // Sixteen characters with a point hold at most 15 digits, so decimals stays within the
        // table. "12.5" gives 125 and one decimal, and 125 / 10 rounds only once.
        if (number.size() <= 16) {
            uint64_t digits = 0;
            size_t decimals = 0;
            bool behind = false;
            for (const char c : number) {
                if (c == '.') {
                    behind = true;
                    continue;
                }
                digits = digits * 10 + uint64_t(c - '0');
                decimals += behind;
            }
            const double size = double(digits) / powers[decimals];
            return negative ? -size : size;
        }
        // Brings longer numbers to one leading digit at least and no needless zeros: ".5…" becomes
        // "0.5…" and "007.5…" becomes "7.5…". A zero right before the point stays.
        std::string text = "0" + std::string(number);
        size_t zeros = 0;
        while (zeros + 1 < text.size() && text[zeros] == '0' && text[zeros + 1] != '.') ++zeros;
        text.erase(0, zeros);
        if (text.ends_with('.')) text.pop_back();
        // A number that can't be read becomes one beyond max_length, so parse_design_path refuses
        // it as too far.
        const double size = parse_number(text).value_or(max_length * 2);
        return negative ? -size : size;
    }
};

Result<Path, std::string> parse(std::string_view text) {
    Path path;
    Scanner scan{text};
    char command = 0;
    while (const char next = scan.peek()) {
        // A number in place of a command repeats the last one: "L 1 1 2 2" gives two lines.
        const bool repeats = is_number_char(next);
        // Further points after a move are joined by lines.
        if (repeats && command == 'M') command = 'L';
        // A Close reads no points, so it would leave this number unread and the loop would meet it
        // again.
        if (repeats && command == 'Z') return fail(std::string("Unable to parse a number"));
        if (!repeats) {
            command = next;
            ++scan.at;
        }
        const Verb verb = command == 'M'   ? Verb::Move
                          : command == 'L' ? Verb::Line
                          : command == 'Q' ? Verb::Quad
                          : command == 'C' ? Verb::Cubic
                                           : Verb::Close;
        if (path.verbs.size() == max_path_verbs) return fail(std::string("경로 한도 초과"));
        for (int i = 0; i < verb_points(verb); ++i) {
            const double x = TRY(scan.number());
            path.points.push_back({x, TRY(scan.number())});
        }
        path.verbs.push_back(verb);
    }
    return path;
}

}  // namespace

Result<Path, std::string> parse_design_path(std::string_view text) {
    const auto is_allowed = [](char c) {
        return c == ' ' || is_number_char(c) || std::string_view("MLQCZ").contains(c);
    };
    if (text.size() > max_path_text || !text.starts_with("M ") || !std::ranges::all_of(text, is_allowed))
        return fail(std::string("경로 형식 오류"));
    Path path = TRY(parse(text));
    // Written as a negated comparison so that NaN counts as far too.
    const auto is_far = [](Point p) { return !(std::max(std::abs(p.x), std::abs(p.y)) <= max_length); };
    if (std::ranges::any_of(path.points, is_far)) return fail(std::string("경로 한도 초과"));
    return path;
}

}  // namespace app::preview
