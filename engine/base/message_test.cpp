#include "base/message.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

TEST(Message, FillsEachGapOnceFromTheLeft) {
    struct {
        std::string got, wanted;
    } cases[] = {
        {fill("{}: {}은(는) 범위 {}~{}를 벗어난다", "opacity", 1.5, 0, 1e9),
         "opacity: 1.5은(는) 범위 0~1000000000를 벗어난다"},
        {fill("{} {}", "{}", "b"), "{} b"},
        {fill(R"({"text"}: {})", "x"), R"({"text"}: x)"},
        {fill("{} {}", 7), "7 {}"},
    };
    for (const auto& c : cases) EXPECT_EQ(c.got, c.wanted);
}

}  // namespace
}  // namespace stage
