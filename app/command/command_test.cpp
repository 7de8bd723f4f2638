/*
 * Calls commands the way a page would and compares the answers as text, then checks the order in
 * which the event bus passes messages on. Three small commands stand for the main ways to answer:
 * a record of arguments, a raw body and a thrown exception. Each case goes through ask_command
 * with the same table of rows, so finding the row, checking the origin, reading the arguments and
 * writing the answer are tested together.
 */
#include "command/command.h"

#include <gmock/gmock.h>

#include "command/ask.h"

namespace app {
namespace {

struct GreetArgs {
    std::string name;
    uint32_t times = 1;
};
// Required makes a missing name a refusal, while a null `times` keeps the 1 from the struct, as
// the second case shows.
constexpr auto json_record(GreetArgs*) {
    return stage::json_members("GreetArgs", stage::json_member<&GreetArgs::name>("name", stage::Required),
                               stage::json_member<&GreetArgs::times>("times", stage::Always));
}

// Answers "main: b1" for name b and times 1 in window main. Zero times gives the refusal that is
// an object instead of a sentence, so both forms are covered.
Answer<std::string> greet(Caller& caller, const GreetArgs& args) {
    if (args.times == 0) return stage::fail(Refusal::object(R"({"code":"none"})"));
    return caller.window + ": " + args.name + std::to_string(args.times);
}
// Answers with the number of bytes: 3 for the body abc, 2 for the JSON array [0, 255]. TRY passes
// a refusal of raw_body on as the answer.
Answer<uint64_t> measure(Caller&, Upload upload) {
    return TRY(raw_body(std::move(upload), "no bytes", "no array")).size();
}
// The exception must come back as a refusal with its text and not leave ask_command, for JSON and
// raw bodies alike.
Answer<void> overload(Caller&) {
    throw std::runtime_error("no memory");
}

// greet is listed twice so that the cases can tell apart which window finds which row: "draw"
// isn't found from main, and "greet" isn't found from html-1.
constexpr CommandRow rows[] = {
    row<greet>("greet", Thread::Main),
    row<measure>("measure", Thread::Worker, pages, 100),
    row<overload>("overload"),
    row<greet>("draw", Thread::Main, render_window),
};

TEST(Command, AnswersOrSaysWhatIsWrong) {
    const struct {
        // The answer is the JSON of the value, or the word refused followed by the JSON of the
        // refusal.
        std::string name, body, answer;
        std::string window = "main";
        // No origin at all is accepted, and so is one with blanks around it. A slash at the end or
        // the text null is refused.
        std::optional<std::string> origin = {};
        bool is_json = true;
        bool unseen = false;
    } cases[] = {
        {"greet", R"({"name":"a","other":1})", R"("main: a1")"},
        {"greet", R"({"name":"a","times":null,"name":"b"})", R"("main: b1")"},
        {"greet", R"({"name":"a"})", R"("main: a1")", "main", " app://localhost\t"},
        {"greet", "{}", R"(refused "command greet missing required key name")"},
        {"greet", R"({"name":"a","times":-1})",
         R"(refused "invalid args `times` for command `greet`: invalid value: integer `-1`, expected u32")"},
        {"greet", R"({"name":"a","times":0})", R"(refused {"code":"none"})"},
        {"greet",
         "abc",
         R"(refused "command greet expected a value for key name but the IPC call used a bytes payload")",
         "main",
         {},
         false},
        {"measure", "abc", "3", "main", {}, false},
        {"measure", "[0, 255]", "2"},
        {"measure", "[0, 1.0]", R"(refused "no bytes")"},
        {"measure", "{}", R"(refused "no array")"},
        {"overload", "{}", R"(refused "no memory")"},
        {"overload", "abc", R"(refused "no memory")", "main", {}, false},
        {"Greet", "{}", R"(refused "Command Greet not found")"},
        {"draw", "{}", R"(refused "Command draw not found")"},
        {"greet", "{}", R"(refused "Command greet not found")", "html-1", {}, true, true},
        {"draw", R"({"name":"a"})", R"("html-1: a1")", "html-1", {}, true, true},
        {"greet", "{}", R"(refused "허용되지 않은 출처의 요청이에요")", "main", "app://localhost/"},
        {"greet", "{}", R"(refused "허용되지 않은 출처의 요청이에요")", "main", "null"},
    };
    App app;
    for (const auto& c : cases) {
        const std::string answer = ask_command(
            app, rows, {c.name, c.window, c.origin, {.bytes = c.body, .args = {}}, c.is_json, c.unseen, {}});
        EXPECT_EQ(answer, c.answer) << c.name << c.body;
    }
    // The body wasn't read, so it must not be taken for an empty one.
    EXPECT_EQ(ask_command(app, rows, {.name = "greet", .window = "main", .upload = {.too_large = true}}),
              R"(refused "보내는 내용이 너무 큽니다")");
}

TEST(Command, ListenersAndPagesHearEventsInOrder) {
    App app;
    std::vector<std::string> heard;
    // Window, event and payload are joined without a separator, so an empty part shows: emit names
    // no window and gives "changed1", send names no event and gives "main3".
    app.events.set_pages([&](PageMessage message) {
        heard.push_back(message.window + message.event + std::get<std::string>(message.payload));
    });
    app.events.listen("changed", [&](const std::string& json) { heard.push_back("listener" + json); });
    app.events.emit("changed", "1");
    app.events.emit_to("main", "closed", "2");
    app.events.send({"main", 7}, "3");
    // The listener comes first because emit calls listeners before it delivers to pages.
    EXPECT_THAT(heard, testing::ElementsAre("listener1", "changed1", "mainclosed2", "main3"));
}

}  // namespace
}  // namespace app
