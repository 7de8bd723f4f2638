/*
 * Checks the command reader and the help against each other and against fixed texts. Example
 * commands from the help catalogue go through parse_command_request, so the description of an
 * operation can't drift from what the reader accepts. The reader's tests feed it JSON text and
 * compare the resulting Request, or the path and wording of the error. Messages are compared
 * literally, so rewording one in the reader means changing its row here. The last tests look at
 * the JSON built for the help and for the property tables.
 */
#include "stage-doc/command/read.h"

#include <gtest/gtest.h>

#include "base/message.h"
#include "stage-doc/command/help.h"
#include "stage-doc/command/op_table.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

TEST(OperationTable, DescribesEachOperationAsItIsRead) {
    for (const OpHelp& help : command_help_catalogue()) {
        for (const FieldHelp& field : help.fields) {
            std::string_view word = field.type;
            // A nullable field carries its type word plus a suffix, while the type table lists the
            // bare word, so the suffix has to go before the lookup.
            if (word.ends_with(or_null_type)) word.remove_suffix(or_null_type.size());
            // A count of 0 means a type that nobody described, and 2 means an ambiguous one.
            EXPECT_EQ(std::ranges::count(type_helps(), word, &TypeHelp::word), 1) << help.op << " " << word;
        }
        // The example must be a command of this operation.
        auto request = parse_command_request(fill(R"({"commands":[{}]})", help.example));
        // Must be an ASSERT, since the next line reads the parsed request.
        ASSERT_TRUE(request) << help.op << ": " << fmt_load_error(request.error());
        EXPECT_EQ(op_name(request->commands[0]), help.op);
    }
}

TEST(BatchReader, ReadsWhatStandsAroundTheCommands) {
    // The text starts with a byte order mark, which the reader has to skip. With nothing but
    // `commands` given, snapping is on and the other two fields stay empty.
    auto plain = parse_command_request("\ufeff{\"commands\":[]}");
    ASSERT_TRUE(plain);
    EXPECT_FALSE(plain->base_revision);
    EXPECT_TRUE(plain->snap);
    EXPECT_FALSE(plain->label);

    // The fields come in a different order than in the array form below. The revision is 2^64 - 1,
    // which a double can't hold exactly, so reading it by way of a floating-point number would
    // fail here. An empty label must stay distinct from an absent one.
    auto full = parse_command_request(
        R"({"label":"","snap":false,"commands":[],"base_revision":18446744073709551615})");
    ASSERT_TRUE(full);
    EXPECT_EQ(full->base_revision, UINT64_MAX);
    EXPECT_FALSE(full->snap);
    EXPECT_EQ(full->label, "");

    // A request may also be an array, whose elements stand in the order base_revision, snap,
    // label, commands. The command inside has its `op` last, so the reader can't rely on seeing it
    // first.
    auto array = parse_command_request(R"([7, true, "a", [{"family":"A","op":"remove_font"}]])");
    ASSERT_TRUE(array);
    EXPECT_EQ(std::get<command::RemoveFont>(array->commands[0]).family, "A");
}

// An absent field, a null and a value are three different requests for a removable setting. If the
// reader merged the first two, a command that doesn't mention the soundtrack would look the same
// as one that passes null for it.
TEST(BatchReader, KeepsAbsentNullAndGivenApart) {
    auto read = [](const char* fields) {
        // The inserted fields bring their own leading comma, so that an empty string still leaves
        // valid JSON.
        auto request = parse_command_request(fill(R"({"commands":[{"op":"set_project"{}}]})", fields));
        EXPECT_TRUE(request);
        return std::get<command::SetProject>(request->commands.at(0)).soundtrack;
    };
    using Given = command::Removable<std::string>;
    EXPECT_EQ(read(""), Given());
    EXPECT_EQ(read(R"(,"soundtrack":null)"), Given(std::in_place));
    EXPECT_EQ(read(R"(,"soundtrack":"a.mp3")"), Given("a.mp3"));
}

struct Refused {
    const char* command;  // without its braces
    const char* path;     // below commands[0]
    const char* message;
};

TEST(BatchReader, NamesThePlaceOfAFault) {
    // A missing field of the command itself is named in the path, as in `.family`, but one missing
    // inside a nested value is reported at that value: a clip without `layer` gives `.clips[0]`.
    // Faults inside an annotation's `change` are reported at the command, with an empty path here.
    // Faults met while reading win over missing fields: the set_prop with two values also lacks
    // `path`, yet the duplicate is what gets reported.
    const Refused cases[] = {
        {R"("family":"A")", "", "missing field `op`"},
        {R"("op":5)", "", "invalid type: integer `5`, expected variant identifier"},
        {R"("op":"remove_font","family":"A","op":"remove_font")", ".op", "duplicate field `op`"},
        {R"("op":"remove_font")", ".family", "missing field `family`"},
        {R"("op":"remove_font","family":"A","size":3)", ".size", "unknown field `size`, expected `family`"},
        {R"("op":"set_prop","value":1,"value":2)", ".value", "duplicate field `value`"},
        {R"("op":"set_prop")", ".path", "missing field `path`"},
        {R"("op":"set_layer","layer":"a","colour":1)", ".colour",
         "unknown field `colour`, expected one of `layer`, `motion_links`, `name`, `visible`, `blend`, "
         "`clips`, "
         "`adjustment`, `isolate`, `continuous_raster`, `cloud`, `transform_3d`, `meta`"},
        {R"("op":"duplicate_scene","x":1)", ".x",
         "unknown field `x`, expected one of `scene`, `split_at`, `id`, `at`, `placement`, `copy_artboard`"},
        {R"("op":"add_layer","artboard":"main","name":"a","kind":{"type":"text"})", ".range",
         "missing field `range`"},
        {R"("op":"set_mask","layer":"a","mask":{"mode":"luma"})", ".mask", "missing field `layer`"},
        {R"("op":"set_layer","layer":"a","clips":[{"inverted":true}])", ".clips[0]", "missing field `layer`"},
        {R"("op":"add_font","family":null,"path":"a")", ".family", "invalid type: null, expected a string"},
        {R"("op":"set_parent","layer":"a","parent":5)", ".parent",
         "invalid type: integer `5`, expected a string"},
        {R"("op":"set_locked","layer":"Title","locked":true)", ".layer",
         "ID에 쓸 수 없는 글자가 있다: Title"},
        {R"("op":"reorder_layer","layer":"a","index":-1)", ".index",
         "invalid value: integer `-1`, expected usize"},
        {R"("op":"set_key","path":{"target":"a","prop":"x"},"time":1,"interp":"linear")", ".interp",
         "invalid type: string \"linear\", expected struct InterpFields"},
        {R"("op":"set_channel","path":{"target":"a","prop":"x"},"keys":[[0,1,{"type":"linear"}]])",
         ".keys[0]", "invalid type: sequence, expected JSON 객체"},
        {R"("op":"set_channel","path":{"target":"a","prop":"x"},"keys":[{"time":"1"}])", ".keys[0].time",
         "invalid type: string \"1\", expected f64"},
        {R"("op":"set_key","path":{"target":"a","prop":"x","sub":{"type":"chars","start":-1,"end":3}},"time":1)",
         ".path.sub", "invalid value: integer `-1`, expected u32"},
        {R"("op":"add_scene","name":"a","at":0,"duration":1,"placement":"Push")", ".placement",
         "unknown variant `Push`, expected one of `push`, `overwrite`, `strict`"},
        {R"("op":"set_project","fps":{"num":0,"den":1})", ".fps",
         "프레임률의 분자와 분모는 1 이상이어야 한다: 0/1"},
        // Changes of the editor's marks count as part of their command.
        {R"("op":"annotate")", ".change", "missing field `change`"},
        {R"("op":"annotate","change":null)", ".change", "invalid type: null, expected string or map"},
        {R"("op":"annotate","change":"ripple")", "", "invalid type: unit variant, expected newtype variant"},
        {R"("op":"annotate","change":{"marker":{"id":"m"}})", "", "missing field `time`"},
        {R"("op":"annotate","change":{"marker":["m"]})", "",
         "invalid length 2, expected struct Marker with 8 elements"},
        {R"("op":"annotate","change":{"tag":{},"ripple":true})", "",
         "invalid value: map, expected map with a single key"},
    };
    for (const auto& [command, path, message] : cases) {
        // Just the inner pair of braces is the placeholder; the outer pair stays and encloses the
        // command.
        std::string text = fill(R"({"commands":[{{}}]})", command);
        auto request = parse_command_request(text);
        ASSERT_FALSE(request) << text;
        // The pointer is null if the error is a Syntax, which would mean that the row itself isn't
        // well-formed JSON.
        auto* field = std::get_if<load_error::Field>(&request.error());
        ASSERT_TRUE(field) << text;
        EXPECT_EQ(field->path, "commands[0]" + std::string(path)) << text;
        // Cuts off the position, so the rows needn't count columns. Searching from the end keeps
        // an earlier " at line " in the message intact.
        EXPECT_EQ(field->message.substr(0, field->message.rfind(" at line ")), message) << text;
    }
}

TEST(BatchReader, NamesFaultsOfTheBatchItself) {
    // `nested` is 9 + 200 + 200 + 1 = 410 characters long, so an `x` after it stands in column
    // 411.
    std::string deep(200, '['), nested = "{\"label\":" + deep + std::string(200, ']') + "}";
    // Both depth errors fall on the 128th open bracket: one object and 127 arrays end at column 9
    // + 127 = 136, three levels and 125 arrays at column 30 + 125 = 155. The quoted "]" in
    // commands[0] must not count as a bracket. For `[1]` the length in the message is 3, the index
    // of the missing `commands`, because snap and label may be left out.
    const std::pair<std::string, const char*> cases[] = {
        {"", "JSON 문법이 틀렸다(1줄 0칸): EOF while parsing a value at line 1 column 0"},
        {"{} x", "JSON 문법이 틀렸다(1줄 4칸): trailing characters at line 1 column 4"},
        // Syntax errors are reported before nesting that is too deep.
        {nested + "x", "JSON 문법이 틀렸다(1줄 411칸): trailing characters at line 1 column 411"},
        {nested, ".: recursion limit exceeded at line 1 column 136"},
        {R"({"commands":[{"a":["]"]},{"b":)" + deep + std::string(200, ']') + "}]}",
         "commands[1]: recursion limit exceeded at line 1 column 155"},
        {"5", ".: invalid type: integer `5`, expected struct Request at line 1 column 1"},
        {"{}", ".: missing field `commands` at line 1 column 2"},
        {"[1]", ".: invalid length 3, expected struct Request with 4 elements at line 1 column 3"},
        {R"({"commands":[],"snapshot":1})",
         ".: unknown field `snapshot`, expected one of `base_revision`, `snap`, `label`, `commands` at line "
         "1 column 25"},
        {R"({"snap":null})", "snap: invalid type: null, expected a boolean at line 1 column 12"},
        {R"({"base_revision":-1})",
         "base_revision: invalid value: integer `-1`, expected u64 at line 1 column 19"},
        {R"({"commands":{}})", "commands: invalid type: map, expected a sequence at line 1 column 13"},
        {R"({"commands":[["remove_font","A"]]})",
         "commands[0]: invalid type: sequence, expected JSON 객체 at line 1 column 14"},
    };
    for (const auto& [text, message] : cases) {
        auto request = parse_command_request(text);
        ASSERT_FALSE(request) << text;
        // Compares the whole text, including the position. A fault of the request as a whole has
        // `.` as its path.
        EXPECT_EQ(fmt_load_error(request.error()), message) << text;
    }
}

TEST(Help, HoldsWhatTheTablesSay) {
    auto parts = (*part_kind_registry())->kinds;
    JsonValue help = build_command_help(parts);
    const JsonValue::Array& commands = *help.find("commands")->get<JsonValue::Array>();
    // Fails when a type is added to the Command variant without an entry in the help.
    EXPECT_EQ(commands.size(), std::variant_size_v<Command>);
    const auto remove = std::ranges::find_if(
        commands, [](const JsonValue& each) { return *each.find("op") == JsonValue("remove_layer"); });
    ASSERT_NE(remove, commands.end());
    // The raw string needs the `-` delimiter because the text itself contains `)"`, which would
    // end a plain one.
    EXPECT_EQ(
        json_text((*remove->find("fields")->get<JsonValue::Array>())[1]),
        R"-({"default":"false(자식이 있으면 오류)","name":"with_children","required":false,"type":"bool"})-");
    EXPECT_EQ(json_text(*help.find("types")->find("axis")),
              R"({"about":"기준축 x 또는 y","example":"\"x\""})");
    EXPECT_EQ(help.find("parts")->get<JsonValue::Array>()->size(), parts.size());
    // Without part kinds the list must still be there as an empty array.
    EXPECT_EQ(json_text(*build_command_help({}).find("parts")), "[]");
    // The batch shown in the help must be valid.
    const std::string& example = *help.find("request")->find("example")->get<std::string>();
    EXPECT_TRUE(parse_command_request(example));
}

TEST(Help, ListsPropertiesInAFixedForm) {
    // Compares the start and the end of the text literally, so indentation, the order of keys,
    // decimals such as 0.0 and the final line break are part of the expected form.
    std::string tables = write_layer_prop_tables_json({});
    EXPECT_TRUE(tables.starts_with(R"({
  "shape": [
    {
      "name": "time.source_in",
      "kind": "number",
      "unit": "seconds",
      "default": 0.0,
      "range": [
        0.0,
        86400.0
      ],
      "animatable": false,
      "label": "원본 시작 시각"
    },
)")) << tables.substr(0, 300);
    EXPECT_TRUE(tables.ends_with("  \"parts\": []\n}\n"));
}

}  // namespace
}  // namespace stage
