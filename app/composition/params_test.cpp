/*
 * Runs validate_params_schema on JSON texts and compares its answers with exact expected text.
 * `check` turns a converted list or an error into one string, so both tables hold plain pairs of
 * input and expected output. Inputs in the first table are converted, those in the second are
 * refused. Members of the expected JSON stand in alphabetical order, whatever their order in the
 * input.
 */
#include "composition/params.h"

#include <gtest/gtest.h>

#include "base/json/member.h"

using namespace app;

namespace {

// Returns the converted list followed by its notes, one per line, or the error.
std::string check(std::string_view schema) {
    const auto checked = validate_params_schema(stage::parse_json(schema).value());
    // Cuts the error off before its text about the form of one value, so the table names only what
    // the input causes. If that text isn't there, `find` gives npos and `substr` returns the whole
    // error.
    if (!checked) return checked.error().substr(0, checked.error().find(". 값 하나의 꼴"));
    std::string shown = stage::json_text(checked->fields);
    // A case whose expected text has no second line thus also proves that no correction was noted.
    for (const std::string& note : checked->notes) shown += "\n" + note;
    return shown;
}

}  // namespace

// Some corrections give a note and some don't. Swapping min 10 with max 0 is noted, while dropping
// a step of 0, dropping the options true and null, or reading "TRUE " as true is not.
TEST(ParamsSchema, ManyFormsBecomeOne) {
    const std::pair<std::string, std::string> cases[] = {
        {"null", "[]"},
        {"{}", "[]\nparams_schema 가 배열이 아니어서 배열로 바꿨어요"},
        {R"({"speed":{"type":"Number","default":" +3"}})",
         R"([{"default_value":3,"field_type":"number","key":"speed","label":"speed"}])"
         "\nparams_schema 가 배열이 아니어서 배열로 바꿨어요"
         "\n1번째 값(speed): type → field_type\n1번째 값(speed): default → default_value"
         "\n1번째 값(speed): field_type 'Number' → 'number'"},
        {R"([{"name":"a","title":"A","field_type":"font"}])",
         R"([{"field_type":"font","key":"a","label":"A"}])"
         "\n1번째 값(a): name → key\n1번째 값(a): title → label"},
        {R"([{"key":"a","default_value":"#FFAA0","unit":"px"}])",
         R"([{"default_value":"#FFAA0","field_type":"string","key":"a","label":"a","unit":"px"}])"
         "\n1번째 값(a): field_type 이 없어서 'string' 로 봤어요"},
        {R"([{"key":"a","field_type":"number","min":10,"max":0,"step":0}])",
         R"([{"field_type":"number","key":"a","label":"a","max":10,"min":0}])"
         "\n1번째 값(a): min 이 max 보다 커서 서로 바꿨어요"},
        {R"([{"key":"a","field_type":"select","options":[{"value":"a","label":"A"},2,true,null],"default_value":"z"}])",
         R"([{"default_value":"a","field_type":"select","key":"a","label":"a","options":["a","2"]}])"
         "\n1번째 값(a): default_value 가 options 에 없어서 첫 번째 것으로 바꿨어요"},
        {R"([{"key":"a","field_type":"textarea","default_value":["a",1]}])",
         R"([{"default_value":"a\n1","field_type":"textarea","key":"a","label":"a"}])"
         "\n1번째 값(a): default_value 의 배열을 줄마다 하나인 글로 바꿨어요"},
        {R"([{"key":"a","field_type":"boolean","default_value":"TRUE "}])",
         R"([{"default_value":true,"field_type":"boolean","key":"a","label":"a"}])"},
    };
    for (const auto& [schema, expected] : cases) EXPECT_EQ(check(schema), expected) << schema;
}

// Keys are compared after `name` has become `key`, so "x" under either name counts as a duplicate.
// A default that is an array is refused for a `string`, though a `textarea` takes it as lines.
TEST(ParamsSchema, WhatCantBePutRightIsNamed) {
    const std::pair<std::string, std::string> cases[] = {
        {"3", "params_schema 는 배열이어야 해요"},
        {R"({"a":1})", "params_schema 는 배열이어야 해요"},
        {"[1]", "1번째 값이 객체가 아니에요"},
        {R"([{"key":" ","label":"a"}])", "1번째 값에 key 가 없어요"},
        {R"({" ":{"label":"a"}})", "1번째 값에 key 가 없어요"},
        {R"([{"key":"a","type":5}])",
         "1번째 값(a)의 field_type '5' 은 없는 종류예요. 쓸 수 있는 종류: string · textarea · number · color "
         "· "
         "boolean · select · image · font"},
        {R"([{"key":"a","type":"boolean","default":2}])",
         "1번째 값(a)의 default_value 2 는 true · false 가 아니에요"},
        {R"([{"key":"a","type":"string","default":["a",1]}])",
         R"(1번째 값(a)의 default_value 는 글이어야 해요 (지금: ["a",1]))"},
        {R"([{"key":"a","type":"select","options":"a,b"}])",
         "1번째 값(a)는 select 인데 options(고를 글의 배열)가 없어요"},
        {R"([{"key":"x","type":"string"},{"name":"x","type":"string"}])",
         "params_schema 에 key 'x' 가 두 번 나와요"},
    };
    for (const auto& [schema, expected] : cases) EXPECT_EQ(check(schema), expected) << schema;
}
