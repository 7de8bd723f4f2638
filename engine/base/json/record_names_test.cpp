#include <gtest/gtest.h>

#include "base/json/record.h"

namespace stage {
namespace {

// record_test.cpp has a record with the same names, whose members are elsewhere.
struct Inner {
    std::string first;
    double weight = 0;
    uint32_t size = 0;
};
constexpr JsonMember inner_members[] = {
    json_member<&Inner::size>("size", Required),
    json_member<&Inner::weight>("weight", Sparse),
};
constexpr JsonRecord inner_record = {"Inner", inner_members};

TEST(JsonRecord, IsItsOwnInEachFile) {
    const auto tree = scan_json(R"({"size": 7, "weight": 2})");
    JsonReader in = {*tree, JsonDialect::Command};
    Inner inner;
    ASSERT_TRUE(read_record(inner_record, in, 0, &inner));
    EXPECT_EQ(inner.size, 7);
    EXPECT_EQ(inner.weight, 2);
}

}  // namespace
}  // namespace stage
