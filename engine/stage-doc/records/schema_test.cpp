/*
 * Feeds short JSON texts to the record readers and compares what comes back: the value written out
 * again, or the path and message of the error. A table entry holds a pointer to an instantiation
 * of read_back, so records of different types can share one table. The check function runs a table
 * in both the File and the Command dialect, which differ here only in the wording of some errors.
 * The last test has a table type of its own and runs in the Command dialect alone.
 */
#include "stage-doc/records/schema.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

// Returns the text written again after reading, or the error with its path.
using Read = std::string (*)(std::string_view text, JsonDialect dialect);
// The form is a template argument rather than a parameter, so each instantiation is an ordinary
// function that fits the Read pointer type. A text that reads well also goes through the writer,
// so the result shows what reading normalizes: the color #FFAA00 comes back as #ffaa00ff.
template <auto& form>
std::string read_back(std::string_view text, JsonDialect dialect) {
    // The text has to be well-formed JSON. A scan error isn't turned into a result text, so the
    // tables can cover only errors found while the tree becomes a record.
    JsonTree tree = scan_json(text).value();
    // Reading starts at node 0, the root. An error carries the node where it was found, which
    // json_path prints as a place such as points[0].in, or as a lone dot for the root.
    auto value = read_json(tree, 0, dialect, form);
    if (!value) return json_path(tree, value.error().node) + ": " + value.error().message;
    JsonWriter out;
    write_json(out, *value, form);
    return out.take();
}
template <class T>
constexpr Read read_as = read_back<json_form<T>>;

// One text and what its reader must return. An empty in_command means that both dialects give the
// same result, so an empty text expected from the Command dialect alone can't be expressed.
struct Case {
    Read read;
    std::string_view text, result;
    std::string_view in_command = {};  // if different
};
// Runs each case once per dialect and adds the input to a failure, because all cases pass through
// the same two checks and would otherwise look alike.
void check(std::span<const Case> cases) {
    for (const Case& c : cases) {
        EXPECT_EQ(c.read(c.text, JsonDialect::File), c.result) << c.text;
        EXPECT_EQ(c.read(c.text, JsonDialect::Command), c.in_command.empty() ? c.result : c.in_command)
            << c.text;
    }
}

// The JSON type selects the kind of value, and for an object its member names do. Members of
// different kinds can't be mixed, and a path needs both closed and points, even if points is
// empty.
TEST(Schema, PropValues) {
    constexpr Read value = read_as<PropValue>;
    // A path point may be an object or an array in the order pos, in, out, but it is written as an
    // object. Negative zero becomes 0.0 even inside points, and a color of six digits gets the
    // alpha ff.
    const Case cases[] = {
        {value, "3", "3.0"},
        {value, "-0.0", "0.0"},
        {value, "1e20", "1e+20"},
        {value, "true", "true"},
        {value, "\"#FFAA00\"", "\"#ffaa00ff\""},
        {value, "\"#ffaa0080\"", "\"#ffaa0080\""},
        {value, R"({"text": ""})", R"({"text":""})"},
        {value, R"({"points": [], "closed": true})", R"({"closed":true,"points":[]})"},
        {value, R"({"closed": false, "points": [[[0, 0], [1, -0.0], [2, 2]]]})",
         R"({"closed":false,"points":[{"pos":[0.0,0.0],"in":[1.0,0.0],"out":[2.0,2.0]}]})"},
        {value, R"({"stops": [[0, "#000000"]]})", R"({"stops":[{"offset":0.0,"color":"#000000ff"}]})"},
        {value, R"("a \"b\"\\\n")",
         ".: 문자열 값은 색(#rrggbb 또는 #rrggbbaa)만 된다. 글은 {\"text\": \"…\"}로 적는다: "
         R"("a \"b\"\\\n")"},
        {value, "null",
         ".: invalid type: null, expected 숫자, true/false, \"#rrggbbaa\" 색, {\"text\": \"글\"}, 경로 "
         "{\"closed\", \"points\"}, 그러데이션 {\"stops\"} 가운데 하나"},
        {value, "[]",
         ".: 배열은 값으로 쓸 수 없다. 두 숫자가 필요한 속성은 position.x, position.y처럼 나눠 적는다"},
        {value, "{}", ".: 글 값에는 text 칸이 있어야 한다"},
        {value, R"({"color": 1})",
         ".: 모르는 칸: color. 글은 {\"text\"}, 경로는 {\"closed\", \"points\"}, 그러데이션은 {\"stops\"}만 "
         "쓴다"},
        {value, R"({"text": "a", "text": 1})", ".: 값에 text 칸이 두 번 있다"},
        {value, R"({"text": "a", "closed": true})",
         ".: 글(text), 경로(closed, points), 그러데이션(stops)의 칸을 한 값에 섞어 쓸 수 없다"},
        {value, R"({"points": []})", ".: 경로 값에는 closed와 points 칸이 함께 있어야 한다"},
        // Members are read in their order, before the kind is known.
        {value, R"({"text": 5, "stops": []})", "text: invalid type: integer `5`, expected a string"},
        {value, R"({"points": [{"pos": [0, 0], "in": [0, 0, 0]}]})", "points[0].in: trailing characters",
         "points[0].in: invalid length 3, expected 2 elements in sequence"},
        {value, R"({"points": [{"out": [0, 0]}]})", "points[0]: missing field `pos`"},
        {value, R"({"points": [[[0, 0]]]})",
         "points[0]: invalid length 1, expected struct PathPoint with 3 elements"},
        {value, R"({"stops": [{"offset": 0, "color": "red"}]})",
         "stops[0].color: 색은 #rrggbb 또는 #rrggbbaa로 적는다: red"},
        {read_as<PropMap>, R"({"b": 1, "a": 2})", R"({"a":2.0,"b":1.0})"},
        {read_as<PropMap>, "null", ".: invalid type: null, expected 이름을 열쇠로 하는 객체"},
        {read_as<PropMap>, R"({"a": 1, "a": 1})", ".: 같은 이름이 두 번 있다: a"},
    };
    check(cases);
}

// Records may be given as arrays in field order or as objects in any order, and are written as
// objects in a fixed order. A bad member is reported before a missing one: a key with only the
// tangent "Aligned" fails at the tangent, not for its lacking time.
TEST(Schema, Keys) {
    constexpr Read interp = read_as<Interp>, key = read_as<Key>, channel = read_as<Channel>;
    // This form isn't the json_form of a type, so it is passed to read_back directly. It is
    // stricter than the one for Channel: a key has to be an object, and the array [0, 1, {"type":
    // "linear"}] is refused.
    constexpr Read command_keys = read_back<command_keys_form>;
    // The tangent broken is left out when written, so it is also what a reader must assume when
    // the member is absent. An enum value may also be an object with the name as its only key, as
    // in {"aligned": null}.
    const Case cases[] = {
        {interp, R"(["linear"])", R"({"type":"linear"})"},
        {interp, R"({"y2": 1, "x2": 0.75, "y1": 0, "x1": 0.25, "type": "bezier"})",
         R"({"type":"bezier","x1":0.25,"y1":0.0,"x2":0.75,"y2":1.0})"},
        {interp, R"({"type": "elastic", "amplitude": 1, "period": 0.3, "ease": "in_out"})",
         R"({"type":"elastic","amplitude":1.0,"period":0.3,"ease":"in_out"})"},
        {interp, R"("linear")", ".: invalid type: string \"linear\", expected struct InterpFields"},
        {interp, "[]", ".: invalid length 0, expected struct InterpFields with 15 elements"},
        {interp, R"({"type": "bezier", "x1": 0, "y1": 0, "x2": 1})", ".: bezier에는 y2 칸이 있어야 한다"},
        {interp, R"({"type": "spring_fit", "bounce": 1, "x1": 0})", ".: spring_fit에는 x1 칸을 쓰지 않는다"},
        {interp, R"({"type": "bezier", "x1": null})", "x1: invalid type: null, expected f64"},
        {key, R"({"time": 1, "value": 0, "interp": {"type": "hold"}, "tangent": "broken"})",
         R"({"time":1.0,"value":0.0,"interp":{"type":"hold"}})"},
        {key, R"([0, 1, {"type": "hold"}, {"aligned": null}])",
         R"({"time":0.0,"value":1.0,"interp":{"type":"hold"},"tangent":"aligned"})"},
        {key, "[0, 1]", ".: invalid length 2, expected struct Key with 4 elements"},
        {key, R"({"value": 0})", ".: missing field `time`"},
        {key, R"({"tangent": "Aligned"})",
         "tangent: unknown variant `Aligned`, expected one of `broken`, `aligned`, `mirrored`"},
        {key, R"({"tangent": 1})", "tangent: expected value",
         "tangent: invalid type: integer `1`, expected string or map"},
        {channel, "[[]]", R"({"keys":[]})"},
        {channel, "{}", ".: missing field `keys`"},
        {channel, R"({"keys": [], "loop": 1})", "loop: unknown field `loop`, expected `keys`"},
        {channel, "[[], 1]", ".: trailing characters", ".: invalid length 2, expected 1 element in sequence"},
        {command_keys, R"([[0, 1, {"type": "linear"}]])", "[0]: invalid type: sequence, expected JSON 객체"},
    };
    check(cases);
}

// Covers which members each layer type demands or forbids, the defaults of omitted members, and
// the records that hold named properties, channels and nested parts.
TEST(Schema, Layers) {
    constexpr Read kind = read_as<LayerKind>, transform = read_as<Transform3D>, cloud = read_as<Cloud>;
    constexpr Read parts = read_as<PartLists>;
    // Repeated names are treated differently by each record. A second property or channels member
    // in a transform is an error, while the second shapes list in the parts replaces the first.
    // Parts at the top of a list may be arrays such as ["a", "k"], but their children must be
    // objects.
    const Case cases[] = {
        {kind, R"({"shape": "ellipse", "type": "shape"})", R"({"type":"shape","shape":"ellipse"})"},
        {kind, R"({"type": "media", "media": "m"})", R"({"type":"media","media":"m"})"},
        {kind, R"({"type": "shape"})", ".: shape 레이어에는 shape 칸이 있어야 한다"},
        {kind, R"({"type": "text", "media": "a"})", ".: text 레이어에는 media 칸을 쓰지 않는다"},
        {kind, R"({"type": "media", "shape": "rect"})", ".: media 레이어에는 shape 칸을 쓰지 않는다"},
        {kind, R"({"type": "Shape"})",
         ".: 모르는 레이어 종류다: Shape. shape, text, media, group, artboard, solid, cloud 가운데 하나를 "
         "쓴다"},
        {kind, R"({"type": "image", "media": "Intro"})", "media: ID에 쓸 수 없는 글자가 있다: Intro"},
        {kind, "[]", ".: invalid type: sequence, expected JSON 객체"},
        {transform, R"({"b": 1, "channels": {}, "a": 2})", R"({"a":2.0,"b":1.0})"},
        {transform, R"({"a": 1, "channels": {"x": [[]]}})", R"({"channels":{"x":{"keys":[]}},"a":1.0})"},
        // Channels are read first, and errors in properties have no path of their own.
        {transform, R"({"a": [1], "channels": 5})",
         "channels: invalid type: integer `5`, expected 이름을 열쇠로 하는 객체"},
        {transform, R"({"a": {"text": 1}})", ".: invalid type: integer `1`, expected a string"},
        {transform, R"({"a": 1, "a": 2})", ".: 같은 이름이 두 번 있다: a"},
        {transform, R"({"channels": {}, "channels": {}})", ".: duplicate field `channels`"},
        {cloud, "{}", R"({"edge":"soft","width_mode":"screen","falloff":0.0})"},
        {cloud,
         R"({"points": [{"position": [0, 1, 2]}], "lines": [{"vertices": []}], "edge": {"glow": null}})",
         R"({"points":[{"position":[0.0,1.0,2.0],"size":2.0,"color":"#ffffffff","brightness":1.0}],)"
         R"("lines":[{"vertices":[],"width":1.0,"color":"#ffffffff"}],)"
         R"("edge":"glow","width_mode":"screen","falloff":0.0})"},
        {cloud, R"({"generator": {"name": "x", "expressions": ["u", "v"]}})",
         "generator.expressions: invalid length 2, expected an array of length 3"},
        {cloud, R"({"generator": null})", "generator: invalid type: null, expected JSON 객체"},
        {cloud, R"({"edge": []})", "edge: invalid type: sequence, expected variant identifier",
         "edge: invalid type: sequence, expected string or map"},
        {parts, R"({"shapes": [], "effects": [["a", "k"]], "shapes": [{"id": "b", "kind": ""}]})",
         R"({"effects":[{"id":"a","kind":"k","enabled":true}],"shapes":[{"id":"b","kind":"","enabled":true}]})"},
        {parts, R"({"effects": [{"id": "a", "kind": "", "children": [["b", "k"]]}]})",
         "effects[0].children[0]: invalid type: sequence, expected JSON 객체"},
        {parts, R"({"effects": [5]})", "effects[0]: invalid type: integer `5`, expected struct Part"},
        {read_as<LayerMeta>, R"({"data": {"n": "", "n": ""}})", "data: 같은 이름이 두 번 있다: n"},
        {read_as<LayerMeta>, R"({"origin": {"source": "", "node": "", "part": null}})",
         "origin.part: invalid type: null, expected a string"},
    };
    check(cases);
}

// In an array that is too short, the reported length is the index of the first required place
// without a value, not the number of elements. The marker ["m"] has one element but reports 2,
// because place 1 accepts null and place 2 holds the required time.
TEST(Schema, Annotations) {
    constexpr Read marker = read_as<Marker>, tag = read_as<Tag>, bins = read_as<Bins>;
    // The files of the bins accept a repeated name and keep the last value, so "n" ends as 3, and
    // they are written in sorted order. Trailing places that have defaults may be left out of an
    // array, such as the colors here.
    const Case cases[] = {
        {marker, R"(["m", null, 1, 0, "a", "#000000"])",
         R"({"id":"m","time":1.0,"duration":0.0,"label":"a","color":"#000000","notes":"","keywords":""})"},
        {marker, R"(["m"])", ".: invalid length 2, expected struct Marker with 8 elements"},
        {marker, R"({"id": "m", "color": ""})", ".: missing field `time`"},
        {marker, R"({"owner": "A b"})", "owner: ID에 쓸 수 없는 글자가 있다: A b"},
        {tag, R"({"colors": [], "kind": "scenes", "target": null})", R"({"kind":"scenes","colors":[]})"},
        {tag, R"(["clip", null])", ".: invalid length 2, expected struct Tag with 3 elements"},
        {tag, "5", ".: invalid type: integer `5`, expected struct Tag"},
        {bins, R"([["a"], {"n": "2", "m": "1", "n": "3"}])",
         R"({"folders":["a"],"files":{"m":"1","n":"3"},"colors":{}})"},
        {bins, R"({"colors": []})", "colors: invalid type: sequence, expected a map"},
    };
    check(cases);
}

// Covers the values that appear inside commands. A variant may be given by name or by number, so
// the array [0, 0, 3] selects chars with its first 0 and then gives start 0 and end 3.
TEST(Schema, CommandValues) {
    constexpr Read path = read_as<PropPath>, edit = read_as<VertexEdit>;
    // Has no second result like Case, because these texts are read in one dialect only.
    struct CommandCase {
        Read read;
        std::string_view text, result;
    };
    // Reading checks the shape of a value, not its sense: a range with start 5 and end 3 passes
    // through unchanged. For an edit given as an array, the type isn't counted, so ["bend", 0]
    // reports length 1 of 3.
    const CommandCase cases[] = {
        {path, R"({"target": "a", "prop": "", "sub": null})", R"({"target":"a","prop":""})"},
        {path, R"({"target": "a", "prop": "p", "sub": {"end": 3, "start": 5, "type": "chars"}})",
         R"({"target":"a","prop":"p","sub":{"type":"chars","start":5,"end":3}})"},
        {path, R"({"target": "a", "prop": "p", "sub": [0, 0, 3]})",
         R"({"target":"a","prop":"p","sub":{"type":"chars","start":0,"end":3}})"},
        {path, R"(["a", "p"])", ".: invalid type: sequence, expected JSON 객체"},
        {path, R"({"sub": {"start": 0}})", "sub: missing field `type`"},
        {path, R"({"sub": {"type": "char"}})", "sub.type: unknown variant `char`, expected `chars`"},
        {path, R"({"sub": {"type": "chars", "start": -1}})",
         "sub: invalid value: integer `-1`, expected u32"},
        {path, R"({"sub": "chars"})",
         "sub: invalid type: string \"chars\", expected internally tagged enum SubTarget"},
        {edit, R"(["move", 0, [2, 4]])", R"({"type":"move","index":0,"pos":[2.0,4.0]})"},
        {edit, R"({"type": 4, "index": 0})",
         "type: invalid value: integer `4`, expected variant index 0 <= i < 4"},
        {edit, R"({"type": -1})", "type: invalid type: integer `-1`, expected variant identifier"},
        {edit, R"({"type": "insert", "pos": [1, 2]})", ".: unknown field `pos`, expected `index` or `t`"},
        {edit, R"({"type": "remove", "type": "move"})", ".: duplicate field `type`"},
        {edit, R"({"type": "remove", "index": 1.0})",
         ".: invalid type: floating point `1.0`, expected usize"},
        {edit, R"(["bend", 0])",
         ".: invalid length 1, expected struct variant VertexEdit::Bend with 3 elements"},
        {edit, R"(["remove", 0, 1, 2])", ".: invalid length 3, expected 1 element in sequence"},
        {edit, "[]", ".: missing field `type`"},
        {read_as<DataFormat>, R"({"csv": {}})", "\"csv\""},
        {read_as<Placement>, R"({"push": null, "strict": null})",
         ".: invalid value: map, expected map with a single key"},
    };
    for (const CommandCase& c : cases) EXPECT_EQ(c.read(c.text, JsonDialect::Command), c.result) << c.text;
}

}  // namespace
}  // namespace stage
