/*
 * Runs the brand commands by name with JSON arguments and compares the text they answer. The
 * fixture keeps the app's data in a test folder, and its helpers shorten each list of kits to
 * names with a star. The first test follows which kit is in use through saving, choosing and
 * removing, and the second follows a logo from its source file to its copy and its loss.
 */
#include <gmock/gmock.h>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "command/ask.h"
#include "editor_projects/commands.h"
#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::MatchesRegex;

class Brands : public InFolder {
  protected:
    // Must happen before the first command, because keep_logo asks for this folder when it copies.
    Brands() { set_app_data_dir(folder / "data"); }

    std::string ask(std::string name, const JsonValue& args) {
        return ask_command(app, brand_commands, std::move(name), json_text(args));
    }
    // Returns the names in the list that a command answers. The one in use is marked by a star.
    std::vector<std::string> names(std::string name, const JsonValue& args) {
        // A refusal isn't JSON, so this helper suits only commands that should succeed.
        const JsonValue brands = parse_json(ask(std::move(name), args)).value();
        std::vector<std::string> shown;
        for (const JsonValue& brand : *brands.get<JsonValue::Array>()) {
            shown.push_back(fill("{}{}", text_at(brand, {"name"}), flag_at(brand, {"main"}) ? "*" : ""));
        }
        return shown;
    }
    // Sends `main` as true each time, so the expected stars also prove that saving ignores it. An
    // empty id asks for a new kit.
    std::vector<std::string> save(std::string_view name, std::string_view id = "") {
        return names(
            "brand_save",
            JsonValue::Object{{"brand", JsonValue::Object{{"name", name}, {"id", id}, {"main", true}}}});
    }

    App app;
};

TEST_F(Brands, AlwaysHaveOneInUse) {
    EXPECT_THAT(save("a", "a"), ElementsAre("a*"));
    EXPECT_THAT(save("b", "b"), ElementsAre("a*", "b"));
    EXPECT_THAT(names("brand_use", JsonValue::Object{{"id", "b"}}), ElementsAre("b*", "a"));
    // Editing a kit that isn't in use makes it the newest, but it still comes after the one in
    // use.
    EXPECT_THAT(save("a2", "a"), ElementsAre("b*", "a2"));
    EXPECT_THAT(names("brand_remove", JsonValue::Object{{"id", "b"}}), ElementsAre("a2*"));
    EXPECT_EQ(save("new").size(), 2u);
    EXPECT_EQ(save("new").size(), 3u);  // each gets its own id

    // The second value is a JSON string without members, and the id of the third contains a
    // hyphen.
    const std::pair<std::string_view, std::string_view> refused[] = {
        {R"({"name":" "})", "브랜드 이름을 적어 주세요"},
        {R"("name")", "브랜드 이름을 적어 주세요"},
        {R"({"name":"a","id":"a-b"})", "브랜드 id 가 올바르지 않아요"},
    };
    for (const auto& [brand, fault] : refused) {
        EXPECT_EQ(ask("brand_save", JsonValue::Object{{"brand", *parse_json(brand)}}),
                  fill("refused \"{}\"", fault));
    }
    EXPECT_EQ(ask("brand_use", JsonValue::Object{{"id", "gone"}}), "refused \"없는 브랜드예요\"");
}

TEST_F(Brands, KeepTheirLogos) {
    const auto logo = [&](std::string_view name, bool copy) {
        return ask("brand_logo", JsonValue::Object{{"path", (folder / name).string()}, {"copy", copy}});
    };
    ASSERT_TRUE(write_file(folder / "Logo.PNG", "abc"));
    EXPECT_EQ(logo("Logo.PNG", false),
              fill(R"({"path":"{}/Logo.PNG","url":"data:image/png;base64,YWJj"})", folder.string()));
    const std::string kept(text_at(*parse_json(logo("Logo.PNG", true)), {"path"}));
    // These are the first 20 hex digits of the SHA-256 of "abc".
    EXPECT_THAT(kept, MatchesRegex(".*/data/brands/logo-ba7816bf8f01cfea4141.png"));
    EXPECT_EQ(read_file(kept), "abc");

    // Saves under the same id on both calls, so the list has one kit and front() is that kit.
    const auto is_missing = [&] {
        const JsonValue brand = JsonValue::Object{{"name", "n"}, {"id", "n"}, {"logo", kept}};
        const JsonValue listed = parse_json(ask("brand_save", JsonValue::Object{{"brand", brand}})).value();
        return flag_at(listed.get<JsonValue::Array>()->front(), {"logo_missing"});
    };
    EXPECT_FALSE(is_missing());
    std::filesystem::remove(kept);
    EXPECT_TRUE(is_missing());

    // One byte above the limit.
    ASSERT_TRUE(write_file(folder / "large.svg", std::string((8 << 20) + 1, ' ')));
    EXPECT_EQ(logo("large.svg", false), "refused \"로고 파일은 8MB 까지예요\"");
    // The type fits and there is no file to measure, so the refusal comes from reading.
    EXPECT_EQ(logo("gone.png", false), "refused \"로고 파일을 읽지 못했어요\"");
    // These files needn't exist, since the type is checked first. The name ".png" is all stem and
    // has no extension.
    for (const char* name : {"a.gif", ".png", "a"}) {
        EXPECT_EQ(logo(name, false), "refused \"로고는 PNG · SVG · JPG · WebP 파일로 골라 주세요\"") << name;
    }
}

}  // namespace
}  // namespace app
