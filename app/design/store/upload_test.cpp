// Tests failures between the page and a command.
#include "design/store/upload.h"

#include <gmock/gmock.h>

#include "command/ask.h"
#include "design/store/row.h"

namespace app {
namespace {

using namespace stage;

struct Args {
    std::string name;
};
constexpr auto json_record(Args*) {
    return json_members("Args", json_member<&Args::name>("name", Required));
}

Answer<std::string> greet(Caller&, Upload upload) {
    const auto args = TRY(read_design_args<Args>(upload));
    const std::string bytes = TRY(read_raw_body(std::move(upload), {"too_large", "x"}));
    if (bytes.empty()) throw std::runtime_error("no memory");
    return args.name + " " + bytes;
}

TEST(DesignCommands, AnswerEveryFailureInOneForm) {
    const struct {
        std::string bytes, args;
        std::string_view answer;
        bool is_json = false;
    } cases[] = {
        {"a", R"({"name":"+%EA%B0%80"})", R"("+가 a")"},
        {"[97, 98]", R"({"name":""})", R"(" ab")", true},
        {"[256]", R"({"name":""})", R"({"code":"bad_body","message":"바이트 배열이 아닙니다."})", true},
        {"{}", R"({"name":""})", "이 명령은 바이트(ArrayBuffer · Uint8Array)를 본문으로 받습니다.", true},
        {"a", "%E", "x-design-args의 퍼센트 인코딩이 깨졌습니다."},
        {"a", "가", "x-design-args는 퍼센트 인코딩한 ASCII여야 합니다."},
        {"a", "", "인수를 읽지 못했습니다: missing field `name` at line 1 column 2"},
        {"", R"({"name":""})", R"({"code":"worker","message":"no memory"})"},
    };
    constexpr CommandRow rows[] = {design_row<greet>("greet", 10)};
    App app;
    for (const auto& c : cases) {
        const std::string answer = ask_command(
            app, rows,
            {.name = "greet", .window = "main", .upload = {c.bytes, c.args}, .is_json = c.is_json});
        EXPECT_THAT(answer, testing::HasSubstr(c.answer));
    }
}

}  // namespace
}  // namespace app
