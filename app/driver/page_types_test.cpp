#include "driver/page_types.h"

#include <gmock/gmock.h>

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

}  // namespace
}  // namespace app
