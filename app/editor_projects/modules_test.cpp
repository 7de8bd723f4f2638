/*
 * Saves modules given as JSON to a database in a test folder and checks the form in which they
 * come back. The fixture sets the data folder before a test body runs, since the functions under
 * test take no database and find it through that folder. A save answers with the stored module, so
 * the tests compare that answer with the input, or read the error when a module is refused. One
 * test changes the table itself to imitate an older database.
 */
#include "editor_projects/modules.h"

#include <gmock/gmock.h>

#include "base/json/member.h"
#include "editor_projects/tables.h"
#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::StartsWith;

class Modules : public InFolder {
  protected:
    Modules() { set_app_data_dir(folder); }
    static JsonValue save(std::string_view module) {
        auto saved = save_foundry_module_and_reload(*parse_json(module));
        // A refusal comes back as a JSON string, so a test can compare the error text directly.
        return saved ? *std::move(saved) : JsonValue(saved.error());
    }
    static std::string id_of(std::string_view id) {
        // The code only has to be non-empty here, as a module without a body is refused before its
        // id can be seen.
        const JsonValue module = JsonValue::Object{{"id", id}, {"code_js", "x"}};
        return std::string(text_at(save_foundry_module_and_reload(module).value(), {"id"}));
    }
};

TEST_F(Modules, GetPlainIds) {
    EXPECT_EQ(id_of("  Hero Card!  "), "hero-card");
    EXPECT_EQ(id_of("Glow_Text-2"), "glow_text-2");
    // Each Korean letter becomes a "-". The first one is then at the start and is dropped, the
    // second stays between "a" and "bc".
    EXPECT_EQ(id_of("가a나bc"), "a-bc");
    EXPECT_EQ(id_of("--abc--"), "abc");
    // Nothing is left of the first text, and two characters are too few, though three were enough
    // for "abc" above. Both get a generated id, which has to differ each time.
    const std::string first = id_of("카드판"), second = id_of("ab");
    EXPECT_THAT(first, StartsWith("custom-mod-"));
    EXPECT_THAT(second, StartsWith("custom-mod-"));
    EXPECT_NE(first, second);
}

TEST_F(Modules, AreStoredInOneForm) {
    const JsonValue saved =
        save(R"({"id":"card","kind":"Camera","title":" ","code_js":"return {}","html":"<p>",
        "params_schema":[{"key":"a","field_type":"number","default_value":2},
                         {"key":"b","field_type":"number","default_value":3},{"key":"c"}],
        "default_params":{"a":null},"source_job_id":"job"})");
    EXPECT_EQ(text_at(saved, {"kind"}), "ui-component");
    EXPECT_EQ(text_at(saved, {"title"}), "card");
    // A given default wins over the one in the schema, even if it is null: "a" stays null instead
    // of 2. "b" takes 3 from the schema, and "c" has no default, so it is left out.
    EXPECT_EQ(json_text(json_at(saved, {"default_params"})), R"({"a":null,"b":3})");
    EXPECT_EQ(json_text(json_at(saved, {"tags"})), "[]");
    EXPECT_FALSE(saved.find("html"));

    // The same id replaces the module. The format now decides that the HTML is the body, so the
    // code is dropped.
    const JsonValue page = save(R"({"id":"card","kind":"three-3d","format":"html","html":"<p>","code_js":"x",
        "default_params_json":"no","tags":["t"],"source_job_id":"other"})");
    EXPECT_EQ(text_at(page, {"code_js"}), "");
    EXPECT_EQ(text_at(page, {"html"}), "<p>");
    EXPECT_EQ(text_at(page, {"kind"}), "three-3d");
    EXPECT_EQ(json_text(json_at(page, {"default_params"})), "{}");
    // The source and the creation time stay those of the first save.
    EXPECT_EQ(text_at(page, {"source_job_id"}), "job");
    EXPECT_EQ(json_at(page, {"created_at"}), json_at(saved, {"created_at"}));
    EXPECT_EQ(load_foundry_modules()->size(), 1u);

    ASSERT_TRUE(remove_foundry_module("card"));
    EXPECT_TRUE(load_foundry_modules()->empty());
}

TEST_F(Modules, KeepTheCodeThatAnAgentReplaces) {
    const auto write = [](std::string_view code, bool by_agent, std::string_view title = "") {
        const JsonValue module = JsonValue::Object{{"id", "card"}, {"code_js", code}, {"title", title}};
        ASSERT_TRUE(save_foundry_module_and_reload(module, by_agent));
    };
    const auto former = [] { return std::string(text_at(*former_module_code("card"), {"code_js"})); };
    write("first", false);
    write("mine", false);
    EXPECT_EQ(former_module_code("card"), JsonValue());
    write("theirs", true);
    // A second change by the agent must not push out the user's code: "mine" stays the former
    // code, not "theirs".
    write("theirs 2", true);
    // The user saves the agent's code unchanged under a new title, which keeps the former code.
    // Only new code from the user, as below, clears it.
    write("theirs 2", false, "renamed");
    EXPECT_EQ(former(), "mine");
    write("mine again", false);
    EXPECT_EQ(former_module_code("card"), JsonValue());
    EXPECT_EQ(former_module_code("none"), JsonValue());
}

TEST_F(Modules, WithoutABodyAreRefused) {
    // The format is compared exactly, so "HTML" counts as a code module, and that has no code.
    EXPECT_EQ(save(R"({"format":"HTML","html":"<p>"})"), "모듈 실행 코드(code_js)가 비어 있어요");
    EXPECT_EQ(save(R"({"format":"html","html":" \n"})"), "HTML 칸(html)이 비어 있어요");
    EXPECT_THAT(std::string(*save(R"({"code_js":"x","params_schema":[1]})").get<std::string>()),
                StartsWith("받는 값 목록(params_schema)이 틀렸어요. "));
    EXPECT_TRUE(load_foundry_modules()->empty());
}

TEST_F(Modules, OfOlderFilesCanBeListed) {
    Database database = *open_foundry_db();
    // Leaves tags that aren't JSON and a table without one of its later columns. Opening it again
    // with open_foundry_db adds the column.
    ASSERT_TRUE(database.run(
        "INSERT INTO foundry_modules (id, kind, title, code_js, tags_json) VALUES ('a', 'k', 't', "
        "'c', 'no'); ALTER TABLE foundry_modules DROP COLUMN css"));
    const JsonValue::Array modules = *load_foundry_modules();
    ASSERT_EQ(modules.size(), 1u);
    EXPECT_EQ(json_text(json_at(modules[0], {"tags"})), "[]");
}

}  // namespace
}  // namespace app
