/*
 * Pins down the exact text of each number form and checks that the parser reads such texts back.
 * Tables hold borderline values with their expected texts, while a random test takes doubles
 * through the JSON and sentence forms and back. A separate table sets what the parser refuses, and
 * what becomes 0 or nothing when a value doesn't fit a double.
 */
#include "base/text/number_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <random>

namespace stage {
namespace {

// A template, so that a float reaches the overload for floats. Widened to double first, 0.1f would
// print as 0.10000000149011612.
template <class Float>
std::string json(Float value) {
    std::string out;
    append_json_number(out, value);
    return out;
}

TEST(NumberText, EachFormPlacesPointAndExponentItsOwnWay) {
    struct {
        double value;
        const char *sentence, *json, *fault, *debug;
    } cases[] = {
        {0, "0", "0.0", "0.0", "0.0"},
        {-0.0, "-0", "-0.0", "-0.0", "-0.0"},
        {1, "1", "1.0", "1.0", "1.0"},
        {-12.34, "-12.34", "-12.34", "-12.34", "-12.34"},
        {100, "100", "100.0", "100.0", "100.0"},
        {0.001234, "0.001234", "0.001234", "0.001234", "0.001234"},
        {1e-4, "0.0001", "0.0001", "0.0001", "0.0001"},
        {1e-5, "0.00001", "0.00001", "0.00001", "1e-5"},
        {2.5e-7, "0.00000025", "2.5e-7", "2.5e-7", "2.5e-7"},
        {1e15, "1000000000000000", "1000000000000000.0", "1000000000000000.0", "1000000000000000.0"},
        {1.5e16, "15000000000000000", "1.5e+16", "1.5e16", "1.5e16"},
        {1e23, "100000000000000000000000", "1e+23", "1e23", "1e23"},
        {9007199254740992, "9007199254740992", "9007199254740992.0", "9007199254740992.0",
         "9007199254740992.0"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(sentence_number(c.value), c.sentence);
        EXPECT_EQ(json(c.value), c.json);
        EXPECT_EQ(fault_number(c.value), c.fault);
        EXPECT_EQ(debug_number(c.value), c.debug);
    }
    EXPECT_EQ(json(5e-324), "5e-324");
    EXPECT_EQ(sentence_number(std::nan("")) + sentence_number(-INFINITY), "NaN-inf");
    EXPECT_EQ(debug_number(float(INFINITY)), "inf");
    EXPECT_EQ(fixed_number(1.99, 6), "1.990000");
    // A sign and 301 digits, so the result can't rely on a small buffer of fixed size.
    EXPECT_EQ(fixed_number(-1e300, 0).size(), 302u);
}

TEST(NumberText, SingleNumbersShowTheirOwnDigits) {
    EXPECT_EQ(json(0.1f), "0.1");
    EXPECT_EQ(json(1e-6f), "0.000001");
    EXPECT_EQ(json(1e-7f), "1e-7");
    EXPECT_EQ(json(1e12f), "1000000000000.0");
    EXPECT_EQ(json(1e13f), "1e+13");
    EXPECT_EQ(sentence_number(16777216.0f), "16777216");
    EXPECT_EQ(debug_number(1.1f), "1.1");
}

TEST(NumberText, EveryDoubleSurvivesItsText) {
    // The fixed seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937_64 random(1);
    for (int i = 0; i < 20000; ++i) {
        uint64_t bits = random();
        double value;
        std::memcpy(&value, &bits, sizeof value);
        // Raw bits give mostly very large or very small numbers. Every second value is therefore
        // made an ordinary one with at most two decimals, up to about 9.2 million either way.
        if (i % 2) value = std::round(double(int64_t(bits)) / 1e10) / 100;
        // Random bits can also form NaN, which doesn't equal itself, or an infinity, which JSON
        // can't hold.
        if (!std::isfinite(value)) continue;
        ASSERT_EQ(parse_number(json(value)), value);
        ASSERT_EQ(parse_number(sentence_number(value)), value);
    }
}

TEST(NumberText, ParsesOnlyWholeNumbersOfTheForm) {
    struct {
        const char* text;
        std::optional<double> value;
    } cases[] = {
        {"-12.5e3", -12500},
        {"0.5E-1", 0.05},
        {".5", 0.5},
        {"5.", 5},
        {"1e-310", 1e-310},
        {"1e-400", 0},
        {"1e400", {}},
        {"0e999", 0},
        {"1e-99999999999999999999", 0},
        {"1e99999999999999999999", {}},
        {"", {}},
        {"-", {}},
        {".", {}},
        {"1e", {}},
        {"+1", {}},
        {" 1", {}},
        {"1 ", {}},
        {"1,5", {}},
        {"inf", {}},
        {"nan", {}},
        {"0x10", {}},
        {"--1", {}},
    };
    for (const auto& c : cases) EXPECT_EQ(parse_number(c.text), c.value) << c.text;
    // The first text is 1e-401, so it reads as 0 alone but as exactly 1 with e401. The size must
    // be judged from digits and exponent together, not from either one.
    std::string long_tiny = "0." + std::string(400, '0') + "1", long_huge = std::string(400, '9');
    EXPECT_EQ(parse_number(long_tiny), 0.0);
    EXPECT_EQ(parse_number(long_tiny + "e401"), 1.0);
    EXPECT_EQ(parse_number(long_huge), std::nullopt);

    // The smallest integer has no positive counterpart, so reading the digits first and negating
    // afterwards would overflow.
    EXPECT_EQ(parse_integer("-9223372036854775808"), std::numeric_limits<int64_t>::min());
    for (const char* text : {"9223372036854775808", "1.0", "", "1x"})
        EXPECT_EQ(parse_integer(text), std::nullopt);
}

}  // namespace
}  // namespace stage
