/*
 * Runs JSON texts through records described by constexpr member tables and compares the result
 * with expected strings. read_back scans a text, reads it in a given dialect into a struct, and
 * writes the struct out again, or returns the fault with its path. The tables at the top tie JSON
 * names to struct fields, so the tests check those tables and the reader and writer together. Each
 * case is read in two dialects, and a second expectation is given only where the two differ.
 */
#include "base/json/record.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

enum class Colour : uint8_t { Red, Green };
// In the order of the enumerators: a colour left at Red is written as "red".
constexpr std::string_view colour_names[] = {"red", "green"};
constexpr JsonForm<Colour> colour_form = choice_form<Colour>(colour_names);
// Takes the same names as colour_form. The second argument shows up in faults for files: the value
// 1 gives "expected variant identifier" here, but just "expected value" with colour_form.
constexpr JsonForm<Colour> shade_form = choice_form<Colour>(colour_names, "variant identifier");

struct Inner {
    uint32_t size = 0;
    // Not zero, so that a default weight can be told from a zeroed one. As a Sparse member it is
    // left out when it is 1.5, and 1 is written as 1.0.
    double weight = 1.5;
    bool operator==(const Inner&) const = default;
};
// The order matters when an Inner is read from an array: [4, 1] is size 4 and weight 1. [3] leaves
// the weight at its default, while [] fails because size is Required.
constexpr JsonMember inner_members[] = {
    json_member<&Inner::size>("size", Required),
    json_member<&Inner::weight>("weight", Sparse),
};
constexpr JsonRecord inner_record = {"Inner", inner_members};
constexpr JsonForm<Inner> inner_form = record_or_array_form<Inner>(inner_record);

using Names = NameMap<std::string>;
struct Outer {
    std::string name;
    // Both start as Red but are written differently: colour is Always and appears even if the text
    // had none, while shade is Sparse and is left out.
    Colour colour = Colour::Red, shade = Colour::Red;
    std::vector<Inner> inner;
    std::optional<std::optional<std::string>> change;  // nothing: keep; null: clear
    // Must be given whole: an array of one or three numbers is a fault. It is left out of the
    // output while it has its default.
    std::array<double, 2> pair = {};
    Names strict, loose;
    bool operator==(const Outer&) const = default;
};
// A second member of the same name is a fault. "names" is what the message says was expected when
// the value is no object.
constexpr JsonForm<Names> strict_form = map_of<json_form<std::string>, JsonRepeat::Refuse>("names");
// Here {"c": "1", "a": "2", "c": "3"} ends as a=2, c=3: the later c wins, and the names are
// written sorted.
constexpr JsonForm<Names> loose_form = map_of<json_form<std::string>, JsonRepeat::KeepLast>("names");
// Members are written in this order, not in that of the text, and the fault for an unknown name
// lists them in this order too. Moving a line changes the expected strings below.
constexpr JsonMember outer_members[] = {
    json_member<&Outer::name>("name", Required),
    json_member<&Outer::colour>("colour", Always, colour_form),
    json_member<&Outer::shade>("shade", Sparse, shade_form),
    json_member<&Outer::inner>("inner", Sparse, list_of<inner_form>),
    json_member<&Outer::change>("change", Sparse, optional_of<or_null<json_form<std::string>>>),
    json_member<&Outer::pair>("pair", Sparse),
    json_member<&Outer::strict>("strict", Sparse, strict_form),
    json_member<&Outer::loose>("loose", Sparse, loose_form),
};
constexpr JsonRecord outer_record = {"Outer", outer_members};
constexpr JsonForm<Outer> outer_form = record_form<Outer>(outer_record);

struct Guest {
    int32_t size = 0;
    std::string name;
    std::vector<int64_t> list;
    NameMap<int64_t> map;
    bool operator==(const Guest&) const = default;
};
// Refuses repeats like strict_form, yet the Page dialect overrides that: {"a": 1, "a": 2} is read
// there as a=2.
constexpr auto guest_map_form = map_of<json_form<int64_t>, JsonRepeat::Refuse>("numbers");
constexpr JsonMember guest_members[] = {
    json_member<&Guest::size>("size", Required),
    json_member<&Guest::name>("name", Sparse),
    json_member<&Guest::list>("list", Sparse),
    json_member<&Guest::map>("map", Sparse, guest_map_form),
};
// PassOver lets unknown members through in both dialects tested below, whereas outer_record
// reports them as faults.
constexpr JsonRecord guest_record = {"Guest", guest_members, JsonRecord::PassOver};
constexpr JsonForm<Guest> guest_form = record_or_array_form<Guest>(guest_record);

// Returns the text written again after reading, or the error with its path.
template <class T = Outer>
std::string read_back(std::string_view text, JsonDialect dialect, const JsonForm<T>& form = outer_form) {
    // The text must be valid JSON, since a syntax fault is not turned into a returned string. The
    // tree refers to the text, which has to stay alive until the function returns.
    JsonTree tree = scan_json(text).value();
    Result<T, JsonReadFault> value = read_json(tree, 0, dialect, form);
    // The path of the outermost value is ".", so a fault there reads ".: missing field `name`".
    // Faults and written text come back through the same string, and a failed comparison shows
    // whichever was produced.
    if (!value) return json_path(tree, value.error().node) + ": " + value.error().message;
    JsonWriter out;
    write_json(out, *value, form);
    return out.take();
}

TEST(JsonRecord, ReadsAndWrites) {
    struct Case {
        std::string_view text, written;
    };
    // Written text differs from what was read in spacing, member order, escapes and left-out
    // defaults. A colour may also be an object with one member whose value is null, as in
    // {"green": null}, and is then written as a plain string.
    const Case cases[] = {
        {R"({"name": "a"})", R"({"name":"a","colour":"red"})"},
        {R"({"colour": {"green": null}, "shade": "green", "name": "\u0061"})",
         R"({"name":"a","colour":"green","shade":"green"})"},
        {R"({"inner": [[3], [4, 1], {"size": 5}, {"weight": 1.5, "size": 6}], "name": ""})",
         R"({"name":"","colour":"red","inner":[{"size":3},{"size":4,"weight":1.0},{"size":5},{"size":6}]})"},
        {R"({"name": "a", "change": null})", R"({"name":"a","colour":"red","change":null})"},
        {R"({"name": "a", "change": "b", "pair": [1, 2.5]})",
         R"({"name":"a","colour":"red","change":"b","pair":[1.0,2.5]})"},
        {R"({"name": "a", "strict": {"c": "1", "a": "2", "b": "3"}, "loose": {"c": "1", "a": "2", "c": "3"}})",
         R"({"name":"a","colour":"red","strict":{"a":"2","b":"3","c":"1"},"loose":{"a":"2","c":"3"}})"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(read_back(c.text, JsonDialect::File), c.written);
        EXPECT_EQ(read_back(c.text, JsonDialect::Command), c.written);
        // Reading the written text once more must give the same text, so nothing is lost or
        // reordered on a second pass.
        EXPECT_EQ(read_back(c.written, JsonDialect::File), c.written);
    }
}

TEST(JsonRecord, Faults) {
    struct Case {
        std::string_view text, in_file, in_command;  // empty if the same as in_file
    };
    // The numbers sit on the edges: 4294967296 is one more than a u32 holds, and
    // 18446744073709551616 no longer fits into 64 bits, so it is reported as a floating point
    // number. One case is a fault in a file but is read as a command: {"red": {}}.
    const Case cases[] = {
        {"[]", ".: invalid type: sequence, expected JSON 객체", ""},
        {"{}", ".: missing field `name`", ""},
        {R"({"name": "a", "name": "a"})", ".: duplicate field `name`", ""},
        // Unknown names are reported before wrong values that come after them.
        {R"({"nam": 1, "name": 1})",
         "nam: unknown field `nam`, expected one of `name`, `colour`, `shade`, `inner`, `change`, `pair`, "
         "`strict`, `loose`",
         ""},
        {R"({"name": null})", "name: invalid type: null, expected a string", ""},
        {R"({"inner": {}})", "inner: invalid type: map, expected a sequence", ""},
        {R"({"inner": [{"size": 1}, 5]})", "inner[1]: invalid type: integer `5`, expected struct Inner", ""},
        {R"({"inner": [[]]})", "inner[0]: invalid length 0, expected struct Inner with 2 elements", ""},
        {R"({"inner": [[1, 2, 3]]})", "inner[0]: trailing characters",
         "inner[0]: invalid length 3, expected 2 elements in sequence"},
        {R"({"inner": [{"size": 1, "weight": "x"}]})",
         "inner[0].weight: invalid type: string \"x\", expected f64", ""},
        {R"({"inner": [{"size": -1}]})", "inner[0].size: invalid value: integer `-1`, expected u32", ""},
        {R"({"inner": [{"size": 4294967296}]})",
         "inner[0].size: invalid value: integer `4294967296`, expected u32", ""},
        {R"({"inner": [{"size": 2.0}]})", "inner[0].size: invalid type: floating point `2.0`, expected u32",
         ""},
        {R"({"inner": [{"size": 18446744073709551616}]})",
         "inner[0].size: invalid type: floating point `1.8446744073709552e19`, expected u32", ""},
        {R"({"pair": [1]})", "pair: invalid length 1, expected an array of length 2", ""},
        {R"({"pair": ["x"]})", "pair[0]: invalid type: string \"x\", expected f64", ""},
        {R"({"pair": [1, 2, 3]})", "pair: trailing characters",
         "pair: invalid length 3, expected 2 elements in sequence"},
        {R"({"colour": "Red"})", "colour: unknown variant `Red`, expected `red` or `green`", ""},
        {R"({"colour": 1})", "colour: expected value",
         "colour: invalid type: integer `1`, expected string or map"},
        {R"({"shade": 1})", "shade: invalid type: integer `1`, expected variant identifier",
         "shade: invalid type: integer `1`, expected string or map"},
        {R"({"colour": {}})", "colour: expected value",
         "colour: invalid value: map, expected map with a single key"},
        {R"({"colour": {"red": 1}})", "colour.red: invalid type: integer `1`, expected unit", ""},
        {R"({"colour": {"red": {}}, "name": "a"})", "colour.red: invalid type: map, expected unit",
         R"({"name":"a","colour":"red"})"},
        {R"({"strict": []})", "strict: invalid type: sequence, expected names", ""},
        // A repeated name is reported before its own value, but after errors in earlier values.
        {R"({"strict": {"a": "1", "a": 2}})", "strict: 같은 이름이 두 번 있다: a", ""},
        {R"({"strict": {"b": 1, "a": "1", "a": "2"}})",
         "strict.b: invalid type: integer `1`, expected a string", ""},
        {R"({"strict": {"b": "1", "a": "1", "b": "2", "a": "3"}})", "strict: 같은 이름이 두 번 있다: b", ""},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(read_back(c.text, JsonDialect::File), c.in_file);
        // An empty in_command stands for the same result as in a file, so a case cannot expect an
        // empty string from a command.
        EXPECT_EQ(read_back(c.text, JsonDialect::Command), c.in_command.empty() ? c.in_file : c.in_command);
    }
}

// On a page, the last of several members with the same name counts, and earlier ones are not even
// checked for their type. A command reads them in order and stops at the first fault, be it a
// wrong type or a repeat.
TEST(JsonRecord, PagesMaySayMoreAndRepeat) {
    const struct {
        std::string_view text, on_page, in_command;  // empty if the same as on_page
    } cases[] = {
        {R"({"other": [1], "size": -2147483648, "more": 2})", R"({"size":-2147483648})", ""},
        {R"({"size": 2147483648})", "size: invalid value: integer `2147483648`, expected i32", ""},
        {R"([1, "a", [-9223372036854775808, 9223372036854775807]])",
         R"({"size":1,"name":"a","list":[-9223372036854775808,9223372036854775807]})", ""},
        // A value that a later one replaces may be anything.
        {R"({"size": "x", "list": [1], "size": 3, "list": [2], "map": {"a": 1, "a": 2}})",
         R"({"size":3,"list":[2],"map":{"a":2}})", "size: invalid type: string \"x\", expected i32"},
        {R"({"list": [1], "list": [2]})", ".: missing field `size`", ".: duplicate field `list`"},
    };
    for (const auto& [text, on_page, in_command] : cases) {
        EXPECT_EQ(read_back(text, JsonDialect::Page, guest_form), on_page);
        EXPECT_EQ(read_back(text, JsonDialect::Command, guest_form),
                  in_command.empty() ? on_page : in_command);
    }
}

}  // namespace
}  // namespace stage
