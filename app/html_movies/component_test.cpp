/*
 * Tests reading, checking and writing of component records by passing whole JSON texts through a
 * file. The fixture writes a text to the place where load_html_component looks for it, loads it,
 * and returns either the record written again or the error message, so one string comparison
 * covers both outcomes. Nearly all cases are small changes to the smallest valid record, so each
 * refusal comes from the member that was changed.
 */
#include "html_movies/component.h"

#include <gmock/gmock.h>

#include <fstream>

#include "base/message.h"
#include "files/test_folder.h"

namespace app {
namespace {

using namespace stage;
namespace fs = std::filesystem;

// Has 32 hex digits in both cases of letters, and also serves as the id and anchor of events.
const std::string id = "0123456789abcdefABCDEF0123456789";
// At 60/2 frames per second its 3 frames last 0.1 seconds, which the event times below depend on.
constexpr std::string_view least =
    R"({"name":"a","html":"<b>","css":"","script":"","width":1,"height":2,"fps":{"num":60,"den":2},"frames":3})";

class ComponentFile : public InFolder {
  protected:
    // The stream in load() creates a file but no folder, so "assets" must exist first.
    void SetUp() override { fs::create_directory(folder / "assets"); }

    // Reads a record and writes it again, or returns the error message.
    std::string load(std::string_view text) {
        // The stream is a temporary that is closed at the end of this statement, so the whole text
        // is in the file before it is loaded.
        std::ofstream(folder / "assets" / ("html-" + id + ".json")) << text;
        const auto component = load_html_component(folder, id);
        return component ? write_html_component_json(*component) : component.error();
    }
    // Does the same with the smallest valid record and other values for some members.
    std::string load_with(std::string_view members) {
        // Puts the members before the closing brace. A member that the smallest record already has
        // thus occurs twice, which the "duplicate field" case uses.
        std::string text(least);
        return load(text.insert(text.size() - 1, fill(",{}", members)));
    }
};

// The rate 60/2 comes back reduced to 30/1. Video and motion blur are written even if they were
// missing, while the default mode and an empty list of events are left out.
TEST_F(ComponentFile, IsReadAndWrittenWithItsDefaults) {
    EXPECT_EQ(
        load(least),
        R"({"name":"a","html":"<b>","css":"","script":"","video":null,"width":1,"height":2,)"
        R"("fps":{"num":30,"den":1},"frames":3,"motion_blur":{"enabled":false,"samples":4,"angle":180}})");
    // Has no closing brace, so that a point can be added or left out.
    const std::string event = fill(R"({"id":"{}","anchor":"{}","name":"e","time":0.0)", id, id);
    EXPECT_THAT(load_with(fill(R"("mode":"linked","events":[{},"point":[1,2.5]}])", event)),
                testing::EndsWith(fill(R"(,"mode":"linked","events":[{},"point":[1.0,2.5]}]})", event)));
    // An event that isn't linked may lack its point, and then no "point" is written, not even
    // null.
    EXPECT_THAT(load_with(fill(R"("mode":"animated","events":[{}}])", event)),
                testing::EndsWith(event + "}]}"));
}

TEST_F(ComponentFile, SaysWhatIsWrong) {
    const std::string events = "연동 이벤트의 ID, 이름, 위치와 시각을 확인하세요.";
    const std::string blur = "모션 블러는 2·4·8·16표본과 1~360°를 지원합니다.";
    const std::string text = "이름과 HTML을 입력하세요. 원본 크기는 1 MiB 이하여야 합니다.";
    const std::string size =
        "컴포넌트는 최대 1시간, 21만 6천 프레임, 한 변 8192px, 1677만 픽셀까지 지원합니다.";
    const auto event = [](std::string_view more) {
        return fill(R"("events":[{"id":"{}","anchor":"{}","name":"e"{}}])", id, id, more);
    };
    // The first two events are in an animated component, so only their times are wrong. In a
    // linked one, a missing point is refused, and so is a time of 0.1, because an event must come
    // before the end. Motion blur is checked even when it is disabled.
    const std::pair<std::string, std::string> members[] = {
        {event(R"(,"time":-0.001)"), events},
        {event(R"(,"time":3600.5)"), events},
        {event(R"(,"time":0)") + R"(,"mode":"linked")", events},
        {event(R"(,"time":0.1,"point":[0,0])") + R"(,"mode":"linked")", events},  // behind the end
        {fill(R"("events":[{"id":"a","anchor":"{}","name":"e","time":0}])", id), events},
        {R"("motion_blur":{"enabled":false,"samples":3,"angle":180})", blur},
        {R"("motion_blur":{"enabled":true,"samples":4,"angle":361})", blur},
        {R"("motion_blur":{"enabled":true,"samples":4})", "missing field `angle` at line 1 column"},
        {R"("colour":1)", "unknown field `colour`"},
        {R"("name":"b")", "duplicate field `name`"},
        {R"("mode":"fast")", "unknown variant `fast`, expected one of `static`, `animated`, `linked`"},
    };
    for (const auto& [member, message] : members)
        EXPECT_THAT(load_with(member), testing::StartsWith(message)) << member;

    // The text to replace must occur in the smallest record, otherwise replace() throws. Only its
    // first occurrence changes.
    const auto changed = [](std::string_view from, std::string_view to) {
        std::string text(least);
        return text.replace(text.find(from), from.size(), to);
    };
    // 8192 × 2049 is 16,785,408 pixels, just too many although each side is allowed. 216000 frames
    // are allowed too, but not at 30 per second, where they last 7200 seconds.
    const std::pair<std::string, std::string> records[] = {
        {changed(R"("a")", R"("  ")"), text},
        {changed(R"("a")", '"' + std::string(241, 'n') + '"'), text},
        {changed("<b>", " "), text},
        {changed(R"("width":1)", R"("width":8193)"), size},
        {changed(R"("width":1,"height":2)", R"("width":8192,"height":2049)"), size},
        {changed(R"("frames":3)", R"("frames":216000)"), size},  // two hours
        {changed(R"("den":2)", R"("den":0)"), "프레임률의 분자와 분모는 1 이상이어야 한다: 60/0"},
        {std::string(least) + "x", "trailing characters"},
        {std::string(least) + std::string(max_component_text + 1 - least.size(), ' '), "HTML 원본 크기 초과"},
    };
    for (const auto& [record, message] : records) {
        EXPECT_THAT(load(record), testing::StartsWith(message)) << record.substr(0, 200);
    }
    // Spaces after the record count towards its size, and exactly the maximum is still accepted.
    EXPECT_THAT(load(std::string(least) + std::string(max_component_text - least.size(), ' ')),
                testing::StartsWith("{"));
    EXPECT_EQ(load_html_component(folder, id.substr(1)).error(), "잘못된 컴포넌트 ID입니다");
    fs::remove(folder / "assets" / ("html-" + id + ".json"));
    EXPECT_EQ(load_html_component(folder, id).error(), "HTML 원본이 없습니다");
}

}  // namespace
}  // namespace app
