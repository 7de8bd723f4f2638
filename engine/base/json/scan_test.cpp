/*
 * Checks the scanner's faults and their places, the tree it builds, its depth limit, and the
 * sorted values made by parse_json. Most tests are tables of texts with expected strings.
 * Malformed texts go through both scan_json and check_json_syntax, which must agree on refusing
 * them but differ on depth. The tree test steps through nodes by index, so its numbers depend on
 * the order in which the scanner adds them.
 */
#include "base/json/scan.h"

#include <gtest/gtest.h>

#include "base/json/fault.h"
#include "base/json/value.h"

namespace stage {
namespace {

// Returns an empty string if the text scans. Otherwise the number of bytes read is turned into a
// line and column, so that cases can be written like the messages users see.
std::string scan_fault(std::string_view text) {
    Result<JsonTree, JsonFault> tree = scan_json(text);
    if (tree) return "";
    return message_at(tree.error().message, json_place(text, tree.error().end));
}

TEST(JsonScan, FaultsWithTheirPlace) {
    struct Case {
        std::string_view text, fault;
    };
    using namespace std::string_view_literals;
    // Columns count bytes, not characters: 가 takes three, so the broken character after it is at
    // column 6. The column is that of the last byte read, hence 0 for an empty text. The case with
    // a zero byte needs the sv suffix, as the literal would otherwise end there.
    const Case cases[] = {
        {"", "EOF while parsing a value at line 1 column 0"},
        {" \n ", "EOF while parsing a value at line 2 column 1"},
        {"[1, 2", "EOF while parsing a list at line 1 column 5"},
        {"[1,", "EOF while parsing a value at line 1 column 3"},
        {"[", "EOF while parsing a list at line 1 column 1"},
        {R"({"a": 1)", "EOF while parsing an object at line 1 column 7"},
        {R"({"a")", "EOF while parsing an object at line 1 column 4"},
        {R"({"a":)", "EOF while parsing a value at line 1 column 5"},
        {R"({"a": "b)", "EOF while parsing a string at line 1 column 8"},
        {R"({"a" 1})", "expected `:` at line 1 column 6"},
        {"[1 2]", "expected `,` or `]` at line 1 column 4"},
        {R"({"a":1 "b":2})", "expected `,` or `}` at line 1 column 8"},
        {"[\n  trie]", "expected ident at line 2 column 5"},
        {"tru", "EOF while parsing a value at line 1 column 3"},
        {"[?]", "expected value at line 1 column 2"},
        {"{a:1}", "key must be a string at line 1 column 2"},
        {R"(["\x"])", "invalid escape at line 1 column 4"},
        {R"(["\u12g4"])", "invalid escape at line 1 column 8"},
        {"[01]", "invalid number at line 1 column 3"},
        {"[-]", "invalid number at line 1 column 3"},
        {"[1.]", "invalid number at line 1 column 4"},
        {"[1e+]", "invalid number at line 1 column 5"},
        {"[1e400]", "number out of range at line 1 column 6"},
        {"[\"a\tb\"]", "control character (\\u0000-\\u001F) found while parsing a string at line 1 column 4"},
        {"[\"a\0b\"]"sv,
         "control character (\\u0000-\\u001F) found while parsing a string at line 1 column 4"},
        {R"(["\udc00"])", "lone leading surrogate in hex escape at line 1 column 8"},
        {R"(["\ud800\u0041"])", "lone leading surrogate in hex escape at line 1 column 14"},
        {R"(["\ud800x"])", "unexpected end of hex escape at line 1 column 9"},
        {"[1,]", "trailing comma at line 1 column 4"},
        {R"({"a":1,})", "trailing comma at line 1 column 8"},
        {"{} {}", "trailing characters at line 1 column 4"},
        // Invalid UTF-8: cut short, overlong, a surrogate, beyond the last character.
        {"[\"가\xea\xb0\"]", "invalid unicode code point at line 1 column 6"},
        {"[\"0123456789\xc0\x80\"]", "invalid unicode code point at line 1 column 13"},
        {"[\"\xed\xa0\x80\"]", "invalid unicode code point at line 1 column 3"},
        {"[\"\xf5\x80\x80\x80\"]", "invalid unicode code point at line 1 column 3"},
        {"\xff", "expected value at line 1 column 1"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(scan_fault(c.text), c.fault) << c.text;
        // The check without a tree must refuse the same texts, though its message is not compared
        // here.
        EXPECT_FALSE(check_json_syntax(c.text)) << c.text;
    }
}

TEST(JsonScan, KeepsOrderRepeatsFormsAndPlaces) {
    std::string_view text =
        "{\"b\": [1, -0, 2.0, 1e-400, 18446744073709551616], \"a\" :{}, \"b\":null,\n"
        R"(  "\u00e9\ud83d\ude00\n\/": "가나다라마바사" })";
    JsonTree tree = scan_json(text).value();
    // Repeated members count separately: b, a, b and the escaped name make four.
    EXPECT_EQ(tree.count(0), 4);
    std::vector<std::string> names, values;
    // Starts at the first name. The value is the node after it, and that value's `next` skips its
    // contents and lands on the next name.
    for (uint32_t at = 1; at < tree[0].next; at = tree[at + 1].next) {
        names.push_back(tree.string(at));
        values.emplace_back(tree.source(at + 1));
    }
    EXPECT_EQ(names, (std::vector<std::string>{"b", "a", "b", "é😀\n/"}));
    EXPECT_EQ(values, (std::vector<std::string>{"[1, -0, 2.0, 1e-400, 18446744073709551616]", "{}", "null",
                                                "\"가나다라마바사\""}));
    // -0 and 18446744073709551616 are Integer nodes that integer() does not return, so they are
    // described as floating point. 1e-400 is too small for a double and becomes 0.
    const char* found[] = {"integer `1`", "floating point `-0.0`", "floating point `2.0`",
                           "floating point `0.0`", "floating point `1.8446744073709552e19`"};
    for (uint32_t i = 0; i < 5; ++i) {
        // Node 0 is the object, 1 the name b and 2 its array, so the five elements are nodes 3 to
        // 7.
        EXPECT_EQ(json_found(tree, 3 + i), found[i]);
        EXPECT_EQ(json_path(tree, 3 + i), "b[" + std::to_string(i) + "]");
    }
    EXPECT_EQ(json_path(tree, 0), ".");
    // With a third argument the path starts at that node: node 4 is the second element of the
    // array at node 2.
    EXPECT_EQ(json_path(tree, 4, 2), "[1]");
}

TEST(JsonScan, Nesting) {
    auto nested = [](size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); };
    EXPECT_EQ(scan_fault(nested(127)), "");
    // Column 128 is the bracket that went one level too deep.
    EXPECT_EQ(scan_fault(nested(128)), "recursion limit exceeded at line 1 column 128");
    EXPECT_TRUE(check_json_syntax(nested(1'000'000)));
    // Opens 30 million arrays and closes none. With a tree the scan stops at the limit and sets
    // too_deep; without one it reads to the end and finds the arrays unclosed.
    std::string open(30'000'000, '[');
    EXPECT_TRUE(scan_json(open).error().too_deep);
    EXPECT_EQ(check_json_syntax(open).error().message, "EOF while parsing a list");
}

TEST(JsonValue, SortsMembersAndKeepsWholeNumbersApart) {
    struct Case {
        std::string_view text, written;
    };
    // Members come out sorted, and the last of a repeated name wins. 1.0 stays apart from 1, and
    // 18446744073709551615 is the largest number kept whole; one more is written as a double. A
    // slash and the byte 7f are written without an escape.
    const Case cases[] = {
        {R"({"b": 1, "a": 1.0, "b": [true, null]})", R"({"a":1.0,"b":[true,null]})"},
        {"[0, -1, 18446744073709551615, 18446744073709551616, -9223372036854775808, -0, 1e16]",
         "[0,-1,18446744073709551615,1.8446744073709552e+19,-9223372036854775808,-0.0,1e+16]"},
        {"\"/\x7f\\u0001\\u001f\\b\\f\\n\\r\\t\\\"\\\\가\"",
         "\"/\x7f\\u0001\\u001f\\b\\f\\n\\r\\t\\\"\\\\가\""},
    };
    for (const Case& c : cases) EXPECT_EQ(json_text(parse_json(c.text).value()), c.written);
    // Empty arrays and objects stay on one line even in pretty form.
    EXPECT_EQ(json_text(parse_json(R"({"a": [], "b": {}, "c": [1, {"d": 2}]})").value(), {.pretty = true}),
              "{\n  \"a\": [],\n  \"b\": {},\n  \"c\": [\n    1,\n    {\n      \"d\": 2\n    }\n  ]\n}");
    EXPECT_EQ(parse_json("3")->number(), 3);
    EXPECT_EQ(*parse_json(R"({"a": {"b": 3}})")->find("a")->find("b"), JsonValue(3));
}

}  // namespace
}  // namespace stage
