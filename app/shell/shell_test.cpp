/*
 * Tests the shell's commands and its start and end on a platform without real windows. Shell sends
 * requests as a page would and collects the events that pages would hear, so that both can be
 * compared as text. Folder gives a test a data directory of its own, which the saved window, the
 * films and the permission to write depend on. The tests about a single instance fork where the
 * first start has to end or hang, as that takes a process of its own.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>

#include <future>
#include <thread>

#include "base/files.h"
#include "base/message.h"
#include "files/chosen_files.h"
#include "platform/none/none.h"
#include "shell/app.h"
#include "shell/commands.h"
#include "shell/examples.h"
#include "shell/instance.h"
#include "shell/lifecycle.h"
#include "shell/policy.h"
#include "shell/saved_window.h"
#include "stage-doc/command/read.h"
#include "stage_session/session.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

// An application with the minimum that the shell's commands need.
struct Shell {
    App app;
    std::shared_ptr<PlainPlatform> platform = std::make_shared<PlainPlatform>();
    std::shared_ptr<Lifecycle> life = std::make_shared<Lifecycle>();
    std::vector<std::string> heard;

    Shell() {
        app.state.manage<Platform>(platform);
        app.state.manage(life);
        app.state.manage(std::make_shared<ChosenFiles>());
        // Writes an event as window, ">", name and payload, so {"b":1} sent to "agent-chat" as "a"
        // reads agent-chat>a{"b":1}. An event for all pages has nothing before the ">". The
        // callback holds this, so a Shell must stay where it was created.
        app.events.set_pages([this](PageMessage message) {
            heard.push_back(message.window + ">" + message.event + std::get<std::string>(message.payload));
        });
        platform->open_window({.label = "main", .title = "Film", .page = "/"});
    }
    // Sends args as the raw JSON of a request and returns the answer as JSON, with "refused "
    // before an error. The callback writes to a local variable, so this suits only requests that
    // are answered before it returns.
    std::string ask(std::string name, std::string args = "{}", std::string window = "main") {
        std::string reply;
        PageRequest request = {.name = name, .window = window, .upload = {.bytes = args}};
        request.answer = [&](Answer<PagePayload> answer) {
            reply = answer ? std::get<std::string>(*answer) : "refused " + answer.error().json;
        };
        static constexpr std::span<const CommandRow> none;
        const std::span<const CommandRow> lists[] = {none, shell_commands};
        const CommandTable commands(lists);
        // The shell's commands come first, and only other names go to answer_operation. The lookup
        // uses name, which the request has copied.
        commands.find(name) ? commands.handle(app, std::move(request))
                            : answer_operation(app, std::move(request));
        return reply;
    }
};

// Create it before anything that reads or writes the app's data, because the constructor points
// the data directory of the whole process here.
struct Folder {
    static inline int count = 0;
    // The process id keeps test runs at the same time apart, and the counter keeps the tests of
    // one run apart.
    std::filesystem::path path =
        std::filesystem::path(testing::TempDir()) / stage::fill("shell-{}-{}", getpid(), ++count);
    Folder() { std::filesystem::create_directories(path / "data"), set_app_data_dir(path / "data"); }
    ~Folder() { std::filesystem::remove_all(path); }
};

TEST(Shell, OffersItsOperationsToItsWindowsOnly) {
    Shell shell;
    // Shows who is refused and why: "agent-chat" has access but no open window here, "render-1"
    // has no access at all, and "tray_new" is granted but not offered.
    const struct {
        std::string name, args, window, answer;
    } cases[] = {
        {"window_title", "{}", "main", R"("Film")"},
        {"window_title", R"({"window":"main"})", "agent-chat", R"("Film")"},
        {"window_title", "{}", "agent-chat", R"(refused "window not found")"},
        {"window_title", "{}", "render-1", R"(refused "Command window_title not allowed by ACL")"},
        {"close_window", "{}", "main", R"(refused "Command close_window not allowed by ACL")"},
        {"tray_new", "{}", "main", R"(refused "이 시스템에서는 쓸 수 없는 기능이에요.")"},
        {"set_background", R"({"color":"#12345"})", "main", R"(refused "a color is #rrggbb")"},
        {"set_background", R"({"color":"#123456"})", "main", "null"},
        {"emit_to", R"({"window":"agent-chat","event":"a","payload":{"b":1}})", "main", "null"},
    };
    for (const auto& c : cases) EXPECT_EQ(shell.ask(c.name, c.args, c.window), c.answer) << c.name;
    EXPECT_THAT(shell.heard, ElementsAre(R"(agent-chat>a{"b":1})"));
}

TEST(Shell, EndsOnceTheMainPageIsReadyOrTheTimeIsOver) {
    for (const bool answers : {true, false}) {
        Shell shell;
        // With an answer, 10 s are far more than needed, so the page must be what ends the run.
        // Without one, 50 ms let the time run out quickly.
        shell.life->patience = answers ? 10s : 50ms;
        shell.ask("app_quit_ready");
        EXPECT_FALSE(shell.life->app_quitting);  // nobody wants to quit yet
        PageHost host;
        host.start = [&] {
            // Asking twice must tell the pages only once, as the single event at the end shows.
            request_exit(shell.app), request_exit(shell.app);
            // Only the main page counts; a menu that is ready doesn't end the app.
            shell.ask("app_quit_ready", "{}", "context-menu");
            EXPECT_FALSE(shell.life->app_quitting);
            if (answers) shell.ask("app_quit_ready");
        };
        EXPECT_EQ(shell.platform->run(shell.app, std::move(host)), 0);
        EXPECT_THAT(shell.heard, ElementsAre(">app://quittingnull"));
    }
}

TEST(Shell, StaysOnceWhenUnsavedChangesCanNotBeKept) {
    Folder folder;
    Shell shell;
    const auto films = folder.path / "data/stage-projects";
    const auto session = StageSession::create(films).value();
    shell.app.state.manage(session);
    // This edit gives the session something to save.
    const auto edit = stage::parse_command_request(
        R"({"commands":[{"op":"add_media","id":"m","kind":"image","path":"assets/a.bmp"}]})");
    ASSERT_TRUE(stage_session_request(shell.app, *session, 0, session_request::Edit{*edit}));
    // A plain file where the folder of the films should be makes saving fail with "Not a
    // directory", error 20 on Linux.
    ASSERT_TRUE(stage::write_file(films, "no folder"));
    PageHost host;
    host.start = [&] {
        // The first attempt stays and tells the pages why. The second goes ahead although the
        // changes still can't be saved.
        quit(shell.app);
        EXPECT_FALSE(shell.life->quit_requested);
        EXPECT_EQ(shell.heard.back(), R"t(>app://unsaved"Not a directory (os error 20)")t");
        quit(shell.app);
        EXPECT_TRUE(shell.life->quit_requested);
        shell.ask("app_quit_ready");
    };
    EXPECT_EQ(shell.platform->run(shell.app, std::move(host)), 0);
}

TEST(Shell, HidesTheMainWindowInsteadOfClosingIt) {
    Shell shell;
    // Besides answering, may_close hides the main window and tells its page, which is the first
    // event below.
    EXPECT_FALSE(may_close(shell.app, "main"));
    EXPECT_FALSE(shell.platform->window_state("main")->visible);
    EXPECT_TRUE(may_close(shell.app, "agent-chat"));
    tell_of_closed(shell.app, "agent-chat");
    // A closed menu is no news to the main page, so no third event follows.
    tell_of_closed(shell.app, "context-menu");
    EXPECT_THAT(shell.heard, ElementsAre("main>app://hiddennull", "main>agent:detached-closednull"));
}

TEST(Shell, PagesWriteOnlyWhereAPersonPointed) {
    Folder folder;
    Shell shell;
    const auto save = [&](const std::filesystem::path& path) {
        return shell.ask("save_text", R"({"path":")" + path.string() + R"(","contents":"text"})");
    };
    // A link inside the data folder that leads out of it again. The path data/out/a.html looks
    // allowed, but it is the a.html outside.
    std::filesystem::create_directory_symlink(folder.path, folder.path / "data/out");
    EXPECT_THAT(save(folder.path / "a.html"), HasSubstr("a.html: "));
    EXPECT_THAT(save(folder.path / "data/../a.html"), HasSubstr("refused"));
    EXPECT_THAT(save(folder.path / "data/out/a.html"), HasSubstr("refused"));
    EXPECT_FALSE(std::filesystem::exists(folder.path / "a.html"));
    EXPECT_EQ(save(folder.path / "data/a.html"), "null");

    // The same path as in the first attempt: only having been chosen makes the difference.
    shell.app.state.find<ChosenFiles>()->add(folder.path / "a.html");
    EXPECT_EQ(save(folder.path / "a.html"), "null");
    EXPECT_EQ(stage::read_file(folder.path / "a.html").value(), "text");
}

TEST(Shell, TheMainWindowOpensAsItWasLeft) {
    Folder folder;
    Shell shell;
    // Sets 1300 by 8192, as fractions are cut off and 1e9 is clamped.
    shell.ask("set_window_size", R"({"width":1300.4,"height":1e9})");
    shell.ask("set_background", R"({"color":"#f0f1f2"})");
    shell.platform->set_folder("/where/files/were/chosen");
    save_window(*shell.platform);
    // Cleared, so that the folder checked below can only come from the file.
    shell.platform->set_folder("");
    // The saved width of 1300 is below this minimum and has to come back as 1400.
    WindowSettings main = {.label = "main", .title = "", .page = "/", .min_width = 1400};
    restore_window(*shell.platform, main);
    EXPECT_THAT((std::array{main.width, main.height, int(main.color)}), ElementsAre(1400, 8192, 0xf0f1f2));
    EXPECT_EQ(shell.platform->folder(), "/where/files/were/chosen");
}

TEST(Shell, OpensWebAddressesOnly) {
    Shell shell;
    // Schemes are compared as written, so even "HTTPS" in capitals is refused.
    for (const std::string address : {"HTTPS://a", "ftp://a", "mailto:a", "file:///a"}) {
        EXPECT_EQ(shell.ask("open_external", R"({"url":")" + address + R"("})"),
                  R"(refused "http(s) 주소만 열 수 있어요")");
    }
    // An address with nothing after the scheme passes. This platform only records what it was
    // asked to open.
    EXPECT_EQ(shell.ask("open_external", R"({"url":"http://"})"), "null");
    EXPECT_THAT(shell.platform->opened(), ElementsAre("http://"));
    EXPECT_EQ(shell.ask("template_soundtrack_path", R"({"templateId":"other"})"),
              R"(refused "이 템플릿에는 원본 음원이 없어요")");
}

TEST(Shell, TheFirstStartFindsTheExamples) {
    Folder folder;
    // The folder for films doesn't exist yet, which makes the copy below a first start.
    const auto examples = folder.path / "share", films = folder.path / "data/films";
    std::filesystem::create_directories(examples / "hello");
    ASSERT_TRUE(stage::write_file(examples / "hello.stage.json", "{}"));
    copy_examples(examples, films);
    EXPECT_TRUE(std::filesystem::exists(films / "hello"));
    std::filesystem::remove(films / "hello.stage.json");
    copy_examples(examples, films);  // examples that somebody has deleted don't come back
    EXPECT_FALSE(std::filesystem::exists(films / "hello.stage.json"));
}

TEST(Shell, ASecondStartBringsTheFirstToTheFront) {
    Folder folder;
    // A promise takes one value only, so a second call of the callback would throw instead of
    // passing unnoticed.
    std::promise<std::string> again;
    const auto is_again = [&](const std::string& permission) { again.set_value(permission); };
    ASSERT_TRUE(become_only_instance(folder.path, {}, is_again));
    // The second start passes its text to the first, whose callback gets it, and returns false.
    EXPECT_FALSE(become_only_instance(folder.path, "permission", {}));
    auto permission = again.get_future();
    // The text may arrive a little later, on another thread. The limit turns a lost one into a
    // failure instead of a test that hangs.
    ASSERT_EQ(permission.wait_for(10s), std::future_status::ready);
    EXPECT_EQ(permission.get(), "permission");
}

TEST(Shell, ASecondNeverStartsInAFolderThatWasDeletedMeanwhile) {
    Folder folder;
    std::promise<std::string> again;
    ASSERT_TRUE(
        become_only_instance(folder.path, {}, [&](const std::string& said) { again.set_value(said); }));
    // Takes away every file that the first start has left in the folder. The second still has to
    // find the first, and its text has to arrive.
    std::filesystem::remove_all(folder.path);
    std::filesystem::create_directory(folder.path);
    EXPECT_FALSE(become_only_instance(folder.path, "permission", {}));
    EXPECT_EQ(again.get_future().get(), "permission");
}

TEST(Shell, AStartWhileTheFirstIsYetToBeginAsksForNothing) {
    App app;
    // Nothing has been registered with this app, so the test is passed if the call returns without
    // failing.
    reopen(app, {});
}

TEST(Shell, AStartWhileTheFirstIsAboutToEndWaitsForThat) {
    Folder folder;
    const pid_t first = fork();
    if (first == 0) {
        become_only_instance(folder.path, {}, {});
        // From here on the child no longer claims the place but lives for another 300 ms, which
        // the parent has to wait out.
        make_way();
        std::this_thread::sleep_for(300ms);
        // Skips destructors: that of Folder would delete the directory that the parent still uses.
        _exit(0);
    }
    // Gives the child time to become the first. About 200 ms of its life are then left, so a wait
    // of more than 50 ms is proof enough.
    std::this_thread::sleep_for(100ms);
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_TRUE(become_only_instance(folder.path, {}, {}));
    EXPECT_GT(std::chrono::steady_clock::now() - begin, 50ms);
    waitpid(first, nullptr, 0);
}

TEST(Shell, AStartWhileTheFirstIsBeingKilledTakesItsPlace) {
    Folder folder;
    const pid_t first = fork();
    if (first == 0) {
        become_only_instance(folder.path, {}, {});
        raise(SIGSTOP);  // it keeps the lock and the name but does nothing any more
    }
    int state = 0;
    // WUNTRACED makes this return once the child has stopped; otherwise it would wait for an end
    // that only comes later.
    waitpid(first, &state, WUNTRACED);
    // The kill has to come from another thread, because this one is busy in become_only_instance
    // by then. SIGKILL also ends a stopped process.
    std::jthread end([first] {
        std::this_thread::sleep_for(100ms);
        kill(first, SIGKILL);
    });
    EXPECT_TRUE(become_only_instance(folder.path, {}, {}));
    // Collects the dead child, so that no zombie is left.
    waitpid(first, nullptr, 0);
}

TEST(Pages, ThePolicyListsTheScripts) {
    const std::string hashes[] = {"'sha256-a'", "'sha256-b'"};
    EXPECT_THAT(
        content_policy(hashes),
        HasSubstr("script-src 'self' 'unsafe-inline' 'unsafe-eval' 'sha256-a' 'sha256-b'; style-src"));
}

}  // namespace
}  // namespace app
