/*
 * Turns a JSON text into a flat list of nodes in one pass, or only checks its syntax, and decodes
 * strings and numbers from the nodes on demand. The scanner's main loop reads one value at a time;
 * after each it closes the containers that end there and moves to the start of the next value.
 * Open containers are kept in a vector and not on the call stack. The first fault ends the scan.
 * The decoding methods check little themselves, because they count on the scanner having refused
 * malformed escapes and numbers.
 */
#include "base/json/scan.h"

#include <bit>
#include <cstring>
#include <limits>

#include "base/text/number_text.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

// Loads eight bytes at a time. The lowest byte comes first in the text.
static_assert(std::endian::native == std::endian::little);
// Multiplying this by a byte repeats the byte in all eight places: low_bits * '"' is
// 0x2222222222222222.
constexpr uint64_t low_bits = 0x0101010101010101;
constexpr uint64_t high_bits = 0x8080808080808080;

// Copies, so the address need not be aligned. Eight bytes must be left in the text.
uint64_t load_block(const char* at) {
    uint64_t block;
    std::memcpy(&block, at, sizeof block);
    return block;
}
// Sets the high bit of each byte that is 0. Only the first byte found is reliable.
constexpr uint64_t zero_bytes(uint64_t block) {
    // Subtracting 1 from a zero byte borrows and sets its high bit; ~block drops bytes that had it
    // set before. The borrow can also mark a 1 that follows a zero: the bytes 00 01 are both
    // marked, which is why later marks don't count.
    return (block - low_bits) & ~block & high_bits;
}
int first_byte(uint64_t marks) {
    // The argument must not be 0. Any bit of a byte will do, not just the high one: lowest set bit
    // 23 gives byte 2.
    return std::countr_zero(marks) / 8;
}

bool is_digit(char c) {
    // Characters below '0' wrap around to large values, so one comparison covers both ends: '/'
    // becomes 255.
    return uint8_t(c - '0') < 10;
}
bool is_space(char c) {
    return c == ' ' || c == '\n' || c == '\r' || c == '\t';
}

// The value of four hexadecimal digits, or -1.
int hex_unit(const char* at) {
    int value = 0;
    for (int i = 0; i < 4; ++i) {
        char c = at[i];
        // Setting bit 32 turns capital letters into small ones, so both cases of a to f are
        // accepted.
        int digit = is_digit(c) ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
        if (digit < 0) return -1;
        value = value * 16 + digit;
    }
    return value;
}

// Goes over the text once, without recursion. With a tree it keeps the nodes and stops when they nest too
// deeply; without one it only checks the syntax.
template <bool keeps_tree>
class Scanner {
  public:
    Scanner(std::string_view text, std::vector<JsonNode>& nodes)
        : text_(text.data()), end_(text.data() + text.size()), at_(text.data()), nodes_(nodes) {}

    bool scan() {
        // While a container is open, value() returns at the start of the next value. Once none is
        // open, the outermost value is complete and only white space may follow.
        do {
            if (!value()) return false;
        } while (!nesting_.empty());
        skip_space();
        return at_ == end_ || fail("trailing characters", at_ + 1);
    }

    JsonFault fault;

  private:
    // Reads up to the start of the next value, or to the end of the outermost one.
    bool value() {
        skip_space();
        // At the end of the text a fault ends at at_, as no byte is to blame. Faults about a byte
        // not yet passed use at_ + 1, to include it.
        if (at_ == end_) return fail("EOF while parsing a value", at_);
        switch (*at_) {
            case '"':
                if (!string()) return false;
                break;
            case '{':
                return open('}');
            case '[':
                return open(']');
            case 't':
                if (!word("true", JsonKind::Bool)) return false;
                break;
            case 'f':
                if (!word("false", JsonKind::Bool)) return false;
                break;
            case 'n':
                if (!word("null", JsonKind::Null)) return false;
                break;
            default:
                if (*at_ != '-' && !is_digit(*at_)) return fail("expected value", at_ + 1);
                if (!number()) return false;
        }
        return after_value();
    }

    bool open(char close) {
        const char* begin = at_++;
        if constexpr (keeps_tree) {
            // Checked before adding, so 127 levels pass and the 128th is refused. The check
            // without a tree has no such limit, as nothing will walk the result.
            if (nesting_.size() == max_json_depth) {
                fault.too_deep = true;
                return fail("recursion limit exceeded", at_);
            }
            // Until the end is known, `next` points to the enclosing node.
            add(begin, close == '}' ? JsonKind::Object : JsonKind::Array);
            nodes_.back().next = open_;
            // Kept as an index because the nodes move when the vector grows.
            open_ = uint32_t(nodes_.size() - 1);
        }
        nesting_.push_back(close == '}');
        skip_space();
        if (at_ == end_) return fail_open();
        // An empty container has to be closed here, since value() would refuse a closing bracket.
        if (*at_ == close) {
            shut();
            return after_value();
        }
        // For an object, the first name is read now, so that at_ stands before a value in both
        // cases.
        return close == ']' || name();
    }

    void shut() {
        ++at_;
        nesting_.pop_back();
        if constexpr (keeps_tree) {
            JsonNode& node = nodes_[open_];
            // Fetches the enclosing node before `next` gets its final meaning. For [[1]], closing
            // node 1 sets open_ back to 0 and its `next` to 3.
            open_ = node.next;
            node.end = offset(at_);
            node.next = uint32_t(nodes_.size());
        }
    }

    bool after_value() {
        // One value can end several containers: after the 1 in [[1]] this loop closes both.
        while (!nesting_.empty()) {
            bool object = nesting_.back();
            char close = object ? '}' : ']';
            skip_space();
            if (at_ == end_) return fail_open();
            if (*at_ == ',') {
                ++at_;
                skip_space();
                // If the text ends after the comma, the fault is left to name() or to the next
                // value(), which report the end of the text.
                if (at_ < end_ && *at_ == close) return fail("trailing comma", at_ + 1);
                return !object || name();
            }
            if (*at_ != close) return fail(object ? "expected `,` or `}`" : "expected `,` or `]`", at_ + 1);
            shut();
        }
        return true;
    }

    // Reads a member's name and its colon.
    bool name() {
        if (at_ == end_) return fail_open();
        if (*at_ != '"') return fail("key must be a string", at_ + 1);
        // Adds the name as a Text node just before its value's node, the order that count() and
        // other walks over members rely on.
        if (!string()) return false;
        skip_space();
        if (at_ == end_) return fail_open();
        if (*at_ != ':') return fail("expected `:`", at_ + 1);
        ++at_;
        return true;
    }

    bool string() {
        const char* begin = at_++;
        bool escaped = false;
        uint64_t seen = 0;  // has the high bit set if there was a byte beyond ASCII
        while (true) {
            while (end_ - at_ >= 8) {
                uint64_t block = load_block(at_);
                // Marks quotes, backslashes and bytes below 0x20. Wrong marks can only follow a
                // right one, so the first mark of the three combined is still reliable.
                uint64_t marks = zero_bytes(block ^ (low_bits * '"')) |
                                 zero_bytes(block ^ (low_bits * '\\')) |
                                 ((block - low_bits * 0x20) & ~block & high_bits);
                if (marks) {
                    // Keeps the bits below the first mark. Bytes after it may lie beyond the
                    // closing quote and must not count as part of this string.
                    seen |= block & ((marks & -marks) - 1);
                    at_ += first_byte(marks);
                    break;
                }
                seen |= block;
                at_ += 8;
            }
            if (at_ == end_) return fail("EOF while parsing a string", at_);
            // Here at_ is at a marked byte, or fewer than eight bytes are left and they are taken
            // singly.
            uint8_t c = uint8_t(*at_++);
            if (c == '"') break;
            if (c == '\\') {
                escaped = true;
                if (!escape()) return false;
            } else if (c < 0x20) {
                return fail("control character (\\u0000-\\u001F) found while parsing a string", at_);
            }
            seen |= c;
        }
        // Plain ASCII needs no check. Otherwise the whole string is checked at once, after its
        // closing quote was found, so an unclosed string is reported as such first.
        if ((seen & high_bits) && !is_utf8({begin, size_t(at_ - begin)})) return fail_utf8(begin);
        add(begin, JsonKind::Text, escaped);
        return true;
    }

    // Reads an escape; the backslash has been read already.
    bool escape() {
        if (at_ == end_) return fail("EOF while parsing a string", at_);
        char c = *at_++;
        // strchr also finds the terminating zero, so without `&& c` a backslash before a zero byte
        // would pass as an escape.
        if (c != 'u') return std::strchr("\"\\/bfnrt", c) && c ? true : fail("invalid escape", at_);
        int unit = 0;
        if (!escaped_unit(unit)) return false;
        // Units outside the surrogates are complete characters. A leading one, d800 to dbff, must
        // be followed directly by an escaped trailing one, dc00 to dfff.
        if (unit < 0xd800 || unit > 0xdfff) return true;
        if (unit >= 0xdc00) return fail("lone leading surrogate in hex escape", at_);
        for (char expected : {'\\', 'u'}) {
            if (at_ == end_) return fail("EOF while parsing a string", at_);
            if (*at_++ != expected) return fail("unexpected end of hex escape", at_);
        }
        if (!escaped_unit(unit)) return false;
        return (unit >= 0xdc00 && unit <= 0xdfff) || fail("lone leading surrogate in hex escape", at_);
    }

    bool escaped_unit(int& unit) {
        if (end_ - at_ < 4) return fail("EOF while parsing a string", end_);
        unit = hex_unit(at_);
        // Moves past all four characters before failing, so the fault ends after the fourth,
        // whichever was wrong.
        at_ += 4;
        return unit >= 0 || fail("invalid escape", at_);
    }

    bool fail_utf8(const char* begin) {
        // Finds the first character that makes the text invalid UTF-8 up to there.
        std::string_view bytes(begin, size_t(at_ - begin));
        // Start of the character being tried. The break skips `good = next`, so it stays on the
        // bad one, and the 1 added below counts its first byte.
        size_t good = 0;
        for (size_t next = 0; next < bytes.size(); good = next) {
            next_char(bytes, next);
            if (!is_utf8(bytes.substr(good, next - good))) break;
        }
        return fail("invalid unicode code point", begin + good + 1);
    }

    bool number() {
        const char* begin = at_;
        if (*at_ == '-') ++at_;
        if (at_ < end_ && *at_ == '0') {
            // A leading zero must stand alone before the fraction or exponent: 0.5 and -0 pass, 01
            // does not.
            ++at_;
            if (at_ < end_ && is_digit(*at_)) return fail("invalid number", at_ + 1);
        } else if (!digits()) {
            return false;
        }
        JsonKind kind = JsonKind::Integer;
        bool exponent = false;
        if (at_ < end_ && *at_ == '.') {
            kind = JsonKind::Real;
            ++at_;
            if (!digits()) return false;
        }
        if (at_ < end_ && (*at_ | 32) == 'e') {
            kind = JsonKind::Real;
            exponent = true;
            ++at_;
            if (at_ < end_ && (*at_ == '+' || *at_ == '-')) ++at_;
            if (!digits()) return false;
        }
        // Without an exponent, only a number with more than 300 digits can be out of range.
        if ((exponent || at_ - begin > 300) && !parse_number({begin, size_t(at_ - begin)})) {
            // 1e400 ends here, but 1e-400 is accepted and read as 0.
            return fail("number out of range", at_);
        }
        add(begin, kind);
        return true;
    }

    bool digits() {
        if (at_ == end_) return fail("invalid number", at_);
        if (!is_digit(*at_)) return fail("invalid number", at_ + 1);
        while (at_ < end_ && is_digit(*at_)) ++at_;
        return true;
    }

    bool word(std::string_view word, JsonKind kind) {
        const char* begin = at_;
        for (char c : word) {
            if (at_ == end_) return fail("EOF while parsing a value", at_);
            // Stops at the first wrong letter. What follows a complete word is left to
            // after_value().
            if (*at_++ != c) return fail("expected ident", at_);
        }
        add(begin, kind);
        return true;
    }

    void skip_space() {
        // Quick way out for the common case of no white space. The cast keeps bytes beyond ASCII
        // from looking like negative numbers.
        if (at_ < end_ && uint8_t(*at_) > ' ') return;
        while (end_ - at_ >= 8) {
            // Most of a file is indentation.
            uint64_t others = load_block(at_) ^ (low_bits * ' ');
            if (others == 0) {
                at_ += 8;
                continue;
            }
            // The first byte that is not a space may still be a line break or tab, after which
            // more indentation is likely, so the loop goes on.
            at_ += first_byte(others);
            if (!is_space(*at_)) return;
            ++at_;
        }
        while (at_ < end_ && is_space(*at_)) ++at_;
    }

    void add(const char* begin, JsonKind kind, bool escaped = false) {
        if constexpr (keeps_tree) {
            // `next` is the index after this node, which is final for scalars and names. For
            // containers, `end` and `next` are provisional until shut().
            nodes_.push_back({offset(begin), offset(at_), uint32_t(nodes_.size() + 1), kind, escaped});
        }
    }
    // Cannot overflow in a tree, because scan_json() refuses longer texts first.
    uint32_t offset(const char* at) const { return uint32_t(at - text_); }

    bool fail_open() {
        return fail(nesting_.back() ? "EOF while parsing an object" : "EOF while parsing a list", at_);
    }
    // Returns false so that callers can report and stop in one statement.
    bool fail(std::string_view message, const char* end) {
        fault.message = message;
        fault.end = size_t(end - text_);
        return false;
    }

    const char* const text_;
    const char* const end_;
    const char* at_;
    std::vector<JsonNode>& nodes_;
    // Index of the innermost open container. It is 0 both for the outermost one and for none, so
    // nesting_ has to tell these apart.
    uint32_t open_ = 0;
    std::vector<bool> nesting_;  // true for objects
};

}  // namespace

Result<JsonTree, JsonFault> scan_json(std::string_view text) {
    if (text.size() > std::numeric_limits<uint32_t>::max()) return fail(JsonFault{"longer than 4 GiB", 0});
    JsonTree tree{text, {}};
    // A guess of one node for every 12 bytes; the vector grows if there are more.
    tree.nodes.reserve(text.size() / 12 + 8);
    Scanner<true> scanner(text, tree.nodes);
    if (!scanner.scan()) return fail(scanner.fault);
    return tree;
}

Result<void, JsonFault> check_json_syntax(std::string_view text) {
    std::vector<JsonNode> none;
    Scanner<false> scanner(text, none);
    if (!scanner.scan()) return fail(scanner.fault);
    return {};
}

// The node must be a Text, as the first and last byte are dropped as quotes. Escapes are decoded
// without checks, since the scanner has refused malformed ones.
std::string JsonTree::string(uint32_t node) const {
    const char* at = text.data() + nodes[node].begin + 1;
    const char* end = text.data() + nodes[node].end - 1;
    if (!nodes[node].escaped) return {at, end};
    std::string out;
    while (at < end) {
        auto* backslash = static_cast<const char*>(std::memchr(at, '\\', size_t(end - at)));
        if (!backslash) break;
        out.append(at, backslash);
        at = backslash + 2;
        char c = at[-1];
        if (c == 'u') {
            char32_t unit = char32_t(hex_unit(at));
            at += 4;
            if (unit >= 0xd800 && unit <= 0xdfff) {
                unit = 0x10000 + ((unit - 0xd800) << 10) + (char32_t(hex_unit(at + 2)) - 0xdc00);
                at += 6;
            }
            append_char(out, unit);
        } else {
            constexpr std::string_view written = "bfnrt", meant = "\b\f\n\r\t";
            size_t index = written.find(c);
            // A quote, a backslash and a slash stand for themselves.
            out += index == std::string_view::npos ? c : meant[index];
        }
    }
    return out.append(at, end);
}

bool JsonTree::is_string(uint32_t node, std::string_view value) const {
    // Decoding is needed only with escapes; otherwise the text between the quotes is compared in
    // place.
    if (nodes[node].escaped) return string(node) == value;
    return text.substr(nodes[node].begin + 1, nodes[node].end - nodes[node].begin - 2) == value;
}

double JsonTree::number(uint32_t node) const {
    // Can be dereferenced for Integer and Real nodes, because the scanner has refused numbers out
    // of range.
    return *parse_number(source(node));
}

// The node must be an Integer, since every character after the sign is taken for a digit.
// 18446744073709551615 just fits; with a final 6, the last addition overflows and nothing is
// returned.
std::optional<JsonInteger> JsonTree::integer(uint32_t node) const {
    std::string_view digits = source(node);
    JsonInteger out{0, digits.starts_with('-')};
    if (out.negative) digits.remove_prefix(1);
    for (char digit : digits) {
        if (__builtin_mul_overflow(out.size, 10, &out.size)) return {};
        if (__builtin_add_overflow(out.size, uint64_t(digit - '0'), &out.size)) return {};
    }
    // A negative number may reach 2^63, one more than a positive int64_t can.
    if (out.negative && (out.size == 0 || out.size > uint64_t(1) << 63)) return {};
    return out;
}

size_t JsonTree::count(uint32_t node) const {
    size_t count = 0;
    bool object = nodes[node].kind == JsonKind::Object;
    // In an object, `at` is a name and at + 1 its value, whose `next` is the following name. In an
    // empty container `next` is node + 1, so the loop does not run.
    for (uint32_t at = node + 1; at < nodes[node].next; at = nodes[at + object].next) ++count;
    return count;
}

}  // namespace stage
