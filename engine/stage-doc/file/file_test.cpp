/*
 * Checks the text layer of document files: the exact error messages with their positions, the
 * upgrade from format 1, the exact text that is written, and numbers that JSON or the file form
 * treat specially. The tests build small documents by filling extra members into a minimal one,
 * read them without the document check, and compare either the formatted error or the text written
 * back. Expected columns depend on the exact length of these templates, so changing a template can
 * shift them.
 */
#include "stage-doc/file/file.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <limits>

#include "base/message.h"
#include "stage-doc/records/digest.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

// The smallest document, with extra members added.
std::string document(std::string_view more, std::string_view format = "2") {
    // Only the pairs {} are slots, the other braces are plain JSON. The last slot follows the
    // value of next_id, so extra members have to begin with a comma.
    return fill(
        R"({"format":{},"width":16,"height":9,"fps":{"num":60,"den":2},"background":"#FF8000","next_id":1{}})",
        format, more);
}
std::string with_layer(std::string_view more) {
    return document(fill(R"(,"artboards":[{"id":"b","name":"","width":1,"height":1,"layers":[
{"id":"a","name":"","kind":{"type":"text"},"range":{"start":0,"end":1}{}}]}])",
                         more));
}

// Gives an empty string when reading succeeds, so a case that expects an error fails if the text
// is accepted.
std::string load_message(std::string_view text) {
    Result<Project, LoadError> project = read_document_text(text);
    return project ? "" : fmt_load_error(project.error());
}

TEST(DocumentFile, SyntaxAndFormat) {
    struct Case {
        std::string text;
        std::string_view message;
    };
    const std::string whole = document("");
    // Columns count bytes from 1, and the byte order mark isn't counted: the mark followed by one
    // brace ends at column 1. For the recursion case, the 5 characters before the brackets and the
    // 127 brackets give column 132, where the object and the arrays reach 128 levels. A format has
    // to be written exactly as 1 or 2, so 2.0 and a quoted 2 are unknown, and [ 1 ] is shown
    // without its spaces.
    const Case cases[] = {
        {"", "JSON 문법이 틀렸다(1줄 0칸): EOF while parsing a value at line 1 column 0"},
        {"\xef\xbb\xbf{", "JSON 문법이 틀렸다(1줄 1칸): EOF while parsing an object at line 1 column 1"},
        {whole + "\n{}", "JSON 문법이 틀렸다(2줄 1칸): trailing characters at line 2 column 1"},
        {whole.substr(0, 16), "JSON 문법이 틀렸다(1줄 16칸): EOF while parsing a string at line 1 column 16"},
        {"{\"format\":2,\n\"name\":\"\xff\"}",
         "JSON 문법이 틀렸다(2줄 9칸): invalid unicode code point at line 2 column 9"},
        {"{\"a\":" + std::string(127, '['),
         "JSON 문법이 틀렸다(1줄 132칸): recursion limit exceeded at line 1 column 132"},
        {"[]",
         ".: 맨 위 칸(format)을 읽지 못했다. 문서는 format이 한 번 있는 JSON 객체여야 한다: invalid type: "
         "sequence, expected JSON 객체 at line 1 column 1"},
        {R"({"format":2,"format":2})",
         ".: 맨 위 칸(format)을 읽지 못했다. 문서는 format이 한 번 있는 JSON 객체여야 한다: duplicate field "
         "`format` at line 1 column 20"},
        {R"({"width":1})", R"(format 칸이 없다. 맨 위에 "format": 2을 적는다)"},
        {document("", "null"), R"(format 칸이 없다. 맨 위에 "format": 2을 적는다)"},
        {document("", "3"), "모르는 형식 버전이다: 3. 이 프로그램은 1~2을 읽는다"},
        {document("", "2.0"), "모르는 형식 버전이다: 2.0. 이 프로그램은 1~2을 읽는다"},
        {document("", "\"2\""), "모르는 형식 버전이다: \"2\". 이 프로그램은 1~2을 읽는다"},
        {document("", "[ 1 ]"), "모르는 형식 버전이다: [1]. 이 프로그램은 1~2을 읽는다"},
    };
    for (const Case& c : cases) EXPECT_EQ(load_message(c.text), c.message);
}

TEST(DocumentFile, FaultsOfRecords) {
    struct Case {
        std::string text;  // the ^ marks where reading stops
        std::string_view message;
    };
    const Case cases[] = {
        {document(",\"version\"^:1"),
         "version: unknown field `version`, expected one of `format`, `width`, `height`, `fps`, "
         "`background`, "
         "`working_space`, `soundtrack`, `annotations`, `overlay`, `camera`, `optics`, `next_id`, `fonts`, "
         "`media`, `scenes`, `artboards`"},
        {document(",\"overlay\":\"Board\"^"), "overlay: ID에 쓸 수 없는 글자가 있다: Board"},
        {document(",\"soundtrack\":null^"), "soundtrack: invalid type: null, expected a string"},
        {R"({"format":2,"fps":{"num":0,"den":1}^})", "fps: 프레임률의 분자와 분모는 1 이상이어야 한다: 0/1"},
        {R"({"format":2,"next_id":1}^)", ".: missing field `width`"},
        {R"({"format":2,"background":"#ff800"^})",
         "background: 색은 #rrggbb 또는 #rrggbbaa로 적는다: #ff800"},
        {R"({"format":2,"optics":{"shutter_samples":300^}})",
         "optics.shutter_samples: invalid value: integer `300`, expected u8"},
        {R"({"format":2,"annotations":{"markers":[["m",null,1,0]^]}})",
         "annotations.markers[0]: invalid length 4, expected struct Marker with 8 elements"},
        {R"({"format":2,"annotations":{"bins":{"files":{"A"^:"x"}}}})",
         "annotations.bins.files.A: ID에 쓸 수 없는 글자가 있다: A"},
        {with_layer(R"(,"opacity"^:1)"),
         "artboards[0].layers[0].opacity: unknown field `opacity`, expected one of `id`, `name`, `kind`, "
         "`range`, "
         "`parent`, `locked`, `visible`, `blend`, `mask`, `clips`, `adjustment`, `isolate`, "
         "`continuous_raster`, "
         "`motion_links`, `cloud`, `transform_3d`, `props`, `channels`, `char_channels`, `text_styles`, "
         "`parts`, "
         "`meta`"},
        {with_layer(R"(,"blend":5^7)"), "artboards[0].layers[0].blend: expected value"},
        {with_layer(R"(,"parts":{"effect"^:[]})"),
         "artboards[0].layers[0].parts.effect: unknown variant `effect`, expected one of `effects`, "
         "`shapes`, "
         "`masks`, `animators`, `modifiers`"},
        {with_layer(R"(,"parts":[^])"),
         "artboards[0].layers[0].parts: invalid type: sequence, expected a map"},
        {with_layer(R"(,"motion_links":[{"point":[1]^}])"),
         "artboards[0].layers[0].motion_links[0].point: invalid length 1, expected an array of length 2"},
    };
    for (const Case& c : cases) {
        size_t stop = c.text.find('^');
        // With a line break before the mark, the column counts from that break instead. The
        // templates contain at most one break, so the line is 1 or 2.
        size_t line_break = c.text.rfind('\n', stop);
        bool first = line_break == std::string::npos;
        std::string place =
            fill(" at line {} column {}", first ? 1 : 2, first ? stop : stop - line_break - 1);
        // The mark is removed before reading, as it isn't part of the JSON.
        EXPECT_EQ(load_message(std::string(c.text).erase(stop, 1)), std::string(c.message) + place);
    }
}

TEST(DocumentFile, OldFormat) {
    std::string layer = R"({"id":"a","name":"","kind":{"type":"group"},"range":{"start":0,"end":1}{}})";
    // The first artboard has no layers member, so the search for part lists has to step over it
    // and still find the layer in artboards[1].
    auto old = [&](std::string_view parts, std::string_view more = "") {
        return document(fill(R"(,"artboards":[{"id":"b","name":"","width":1,"height":1},
{"id":"c","name":"","width":1,"height":1,"layers":[{}]}]{})",
                             fill(layer, parts), more),
                        "1");
    };
    // The file says 1, but a document in memory has the current format after reading.
    EXPECT_EQ(read_document_text(old(""))->format, 2);
    // Even an empty part list is refused, because what counts is that the member is there.
    EXPECT_EQ(load_message(old(R"(,"parts":{})")),
              "artboards[1].layers[0].parts: 형식 1 파일에는 이 칸이 없다. format을 2로 올린다");
    // All other errors are reported first.
    EXPECT_EQ(load_message(old(R"(,"parts":{})", R"(,"overlay":"")")),
              "overlay: ID가 비어 있다 at line 2 column 150");
}

TEST(DocumentFile, WrittenText) {
    // Shows what reading and writing change: the byte order mark and the empty fonts and
    // annotations disappear, 60/2 becomes 30/1, the color gets lowercase digits and an alpha of
    // ff, and the optics are written out with their defaults.
    EXPECT_EQ(
        write_document_text(*read_document_text("\xef\xbb\xbf" + document(R"(,"fonts":[],"annotations":{})")))
            .value(),
        R"({
  "format": 2,
  "width": 16,
  "height": 9,
  "fps": {
    "num": 30,
    "den": 1
  },
  "background": "#ff8000ff",
  "optics": {
    "shutter_samples": 0,
    "shutter_angle": 180.0,
    "bloom": 0.0,
    "bloom_threshold": 0.72,
    "bloom_radius": 1.0,
    "lens_distortion": 0.0,
    "chromatic_aberration": 0.0,
    "grain": 0.0,
    "dither": true,
    "seed": 0
  },
  "next_id": 1
}
)");
}

// Counts where a 0 keeps its sign in the file and in the digest's text.
TEST(DocumentFile, NegativeZeros) {
    // One list of keys has four zeros with a sign: the time, value and x1 of the first key and the
    // velocity of the second. It is used three times, in the layer, its transform and a part,
    // which makes twelve in the text that is read.
    std::string keys =
        R"({"x":{"keys":[{"time":-0.0,"value":-0.0,"interp":{"type":"bezier","x1":-0.0,"y1":0,"x2":1,"y2":1}},
{"time":1,"value":1,"interp":{"type":"spring","mass":1,"stiffness":1,"damping":1,"velocity":-0.0}}]}})";
    std::string more = fill(
        R"(,"channels":{},"transform_3d":{"channels":{}},"parts":{"effects":[{"id":"p","kind":"","channels":{}}]})",
        keys, keys, keys);
    Project project = read_document_text(with_layer(more)).value();
    auto count = [](std::string_view text) {
        size_t found = 0;
        // Moving on by one character after a match keeps find from returning the same place again.
        for (size_t at = 0; (at = text.find("-0.0", at)) != std::string_view::npos; ++at) ++found;
        return found;
    };
    JsonWriter compact;
    write_json(compact, project);
    // Nine of the twelve are still there in memory. Writing a file then clears the time and x1 in
    // the layer's channels and in the part, so 9 - 4 = 5 remain.
    EXPECT_EQ(count(compact.take()), 9);
    // Three velocities, and the time and curve of the transform's first key.
    EXPECT_EQ(count(write_document_text(project).value()), 5);
}

TEST(DocumentFile, NumbersThatAreNotFinite) {
    Project project = read_document_text(with_layer("")).value();
    // The layer is copied before it is changed, and the copy then replaces the one in the list.
    auto layer = std::make_shared<DocLayer>(*project.artboards[0].layers[0]);
    layer->range.end = std::numeric_limits<double>::infinity();
    project.artboards[0].layers.set(0, layer);
    // Such a file could never be read again, so it isn't written. The digest only has to tell documents
    // apart.
    EXPECT_EQ(fmt_save_error(write_document_text(project).error()),
              "문서를 JSON으로 바꾸지 못했다: 숫자는 유한해야 한다. NaN과 무한대는 저장할 수 없다");
    EXPECT_TRUE(hash_project_json(project));
    // A plain number that isn't finite becomes null in the value for tools, while the file writer
    // refuses it.
    EXPECT_EQ(*layer_to_json_value(*layer)->find("range")->find("end"), JsonValue());

    layer = std::make_shared<DocLayer>(*layer);
    // A NaN inside a path is treated more strictly than the infinite range end above: both the
    // digest and the value for tools fail.
    layer->props["x"] = PathValue{true, {{{0, 0}, {NAN, 0}, {0, 0}}}};
    project.artboards[0].layers.set(0, layer);
    EXPECT_EQ(hash_project_json(project).error(), not_finite_message);
    EXPECT_FALSE(layer_to_json_value(*layer));
}

TEST(DocumentFile, ValuesForTools) {
    Project project = read_document_text(with_layer("")).value();
    // Members come out in alphabetical order here, so "end" stands before "start", unlike in
    // files. The blend, locked and visible members weren't in the text and show their defaults.
    EXPECT_EQ(
        json_text(*layer_to_json_value(*project.artboards[0].layers[0])),
        R"({"blend":"normal","id":"a","kind":{"type":"text"},"locked":false,"name":"","range":{"end":1.0,"start":0.0},"visible":true})");
    // The value is the float widened to a double, which isn't equal to the double 0.72. The file
    // still shows 0.72.
    EXPECT_EQ(project_to_json_value(project)->find("optics")->find("bloom_threshold")->number(),
              double(0.72f));
}

}  // namespace
}  // namespace stage
