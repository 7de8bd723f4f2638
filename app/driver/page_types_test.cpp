#include "driver/page_types.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <regex>

#include "base/files.h"
#include "shell/app.h"

namespace app {
namespace {

namespace first {
struct Place {
    double x = 0;
};
constexpr auto json_record(Place*) {
    return stage::json_members("Place", stage::json_member<&Place::x>("x", stage::Required));
}
Answer<Place> find(Caller&, double) {
    return Place();
}
}  // namespace first

namespace second {
struct Place {
    std::string folder;
};
constexpr auto json_record(Place*) {
    return stage::json_members("Place", stage::json_member<&Place::folder>("folder", stage::Required));
}
Answer<void> open(Caller&, const Place&) {
    return {};
}
}  // namespace second

TEST(PageTypes, GiveEachNameToOneRecord) {
    constexpr CommandRow rows[] = {row<first::find, "x">("find"), row<first::find, "y">("look"),
                                   row<second::open>("open")};
    const auto types = page_types(std::span(rows).first(2));
    ASSERT_TRUE(types) << types.error();
    EXPECT_THAT(*types, testing::HasSubstr("interface Place {\n  x: number\n}"));
    EXPECT_THAT(*types, testing::HasSubstr("  look: { args: { y: number }; reply: Place }\n"));
    EXPECT_EQ(page_types(rows), stage::fail(std::string("two records are named Place")));

    const auto all = page_types(app_commands().rows());
    EXPECT_TRUE(all) << all.error();
}

size_t count(const std::string& text, std::string_view part) {
    size_t found = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++found;
    return found;
}

// Otherwise, if two sources have records with one name, the linker keeps only one form, and the other record
// is read into the wrong members.
TEST(PageTypes, RecordsOfOneSourceLieInItsUnnamedNamespace) {
    const std::regex described(R"(auto json_record\((\w+)\*\))");
    size_t looked_at = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(STAGE_SOURCE_DIR "/app")) {
        if (entry.path().extension() != ".cpp") continue;
        const std::string text = stage::read_file(entry.path()).value();
        for (std::sregex_iterator record(text.begin(), text.end(), described), end; record != end; ++record) {
            const size_t at = text.find("\nstruct " + record->str(1) + " {");
            if (at == text.npos) continue;  // declared in a header
            const std::string before = text.substr(0, at);
            EXPECT_GT(count(before, "\nnamespace {"), count(before, "\n}  // namespace\n"))
                << entry.path() << ": " << record->str(1);
            ++looked_at;
        }
    }
    EXPECT_GT(looked_at, 20u);
}

}  // namespace
}  // namespace app
