/*
 * Pins down the exact message, JSON and debug text of edit errors, and the form of issues that
 * lack a target or a property. A table holds one error per row with its three expected texts, and
 * a single loop runs them all. The rows cover errors with zero to three members, the special cases
 * of BadValue and Check, and a number that isn't finite.
 */
#include "stage-doc/edit/error.h"

#include <gtest/gtest.h>

#include <cmath>

#include "stage-doc/edit/labels.h"

namespace stage {
namespace {

using namespace edit_error;

// Shared by the rows for Check, which repeat it to get lists of one and three issues.
const Issue issue = {Severity::Error, "layer-2", "opacity", "M"};

// The reason "{}" in the BadValue row shows that braces inside a member are not filled again. The
// expected JSON has its keys in alphabetical order, not in member order.
TEST(EditError, TextsAndMembers) {
    const std::string check = "명령을 적용한 뒤 문서 검사에서 오류가 났다: ";
    struct {
        EditError error;
        std::string text, json, debug;
    } cases[] = {
        {NotFound{"a"}, "a: 없는 대상이다", R"({"code":"not_found","target":"a"})",
         R"(NotFound { target: Id("a") })"},
        {BadValue{"a", "p", "{}"}, "a: {}", R"({"code":"bad_value","prop":"p","reason":"{}","target":"a"})",
         R"(BadValue { target: "a", prop: "p", reason: "{}" })"},
        {BadTime{"add_layer", 86400.5}, "add_layer: 시각 86400.5초는 0~86400초 안의 유한한 수여야 한다",
         R"({"code":"bad_time","value":86400.5,"what":"add_layer"})",
         R"(BadTime { what: "add_layer", value: 86400.5 })"},
        {NoKey{"layer-2", "opacity", 2}, "layer-2.opacity: 2초에 키가 없다",
         R"({"code":"no_key","prop":"opacity","target":"layer-2","time":2.0})",
         R"(NoKey { target: Id("layer-2"), prop: "opacity", time: 2.0 })"},
        {KeyExists{"a", "b", NAN}, "a.b: NaN초에 이미 키가 있다",
         R"({"code":"key_exists","prop":"b","target":"a","time":null})",
         R"(KeyExists { target: Id("a"), prop: "b", time: NaN })"},
        {Overlap{"a", "b", "겹친다"}, "장면 a: 장면 b과(와) 겹친다",
         R"({"code":"overlap","other":"b","reason":"겹친다","scene":"a"})",
         R"(Overlap { scene: Id("a"), other: Id("b"), reason: "겹친다" })"},
        {StaleRevision{4, 7}, "개정 4을(를) 보고 만든 명령인데 문서는 이미 개정 7이다",
         R"({"actual":7,"code":"stale_revision","expected":4})", "StaleRevision { expected: 4, actual: 7 }"},
        {Check{{issue, issue, issue}}, check + "[오류] layer-2 opacity: M 외 2개", "", ""},
        {Check{{issue}}, check + "[오류] layer-2 opacity: M",
         R"({"code":"check","issues":[{"message":"M","prop":"opacity","severity":"error","target":"layer-2"}]})",
         R"(Check { issues: [Issue { severity: Error, target: Some(Id("layer-2")), prop: Some("opacity"), message: "M" }] })"},
        {Check{}, check, R"({"code":"check","issues":[]})", "Check { issues: [] }"},
        {Empty{}, "명령이 하나도 없다", R"({"code":"empty"})", "Empty"},
    };
    for (const auto& [error, text, json, debug] : cases) {
        EXPECT_EQ(fmt_edit_error(error), text);
        // An empty debug text means that the row tests only the message, as the one with three
        // issues does.
        if (debug.empty()) continue;
        EXPECT_EQ(json_text(edit_error_to_json(error)), json);
        EXPECT_EQ(debug_edit_error(error), debug);
    }
}

// Without a target or a property the message leaves out its place together with the space, and
// JSON leaves out the key instead of writing null.
TEST(EditError, IssuesWithoutTarget) {
    EXPECT_EQ(fmt_issue({Severity::Warning, {}, {}, "M"}), "[경고]: M");
    EXPECT_EQ(fmt_issue({Severity::Error, {}, "width", "M"}), "[오류] width: M");
    EXPECT_EQ(json_text(issue_to_json({Severity::Warning, {}, {}, "M"})),
              R"({"message":"M","severity":"warning"})");
}

}  // namespace
}  // namespace stage
