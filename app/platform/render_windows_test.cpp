/*
 * Runs real pages in child processes of this test program and checks the pixels they return. A
 * page asks for an order, which names a mark, a colour and a width. It waits until it has that
 * width, paints both and asks again. The test hands out the orders and captures by mark, so that a
 * picture from an earlier order isn't mistaken for the new one.
 */
#include "platform/render_windows.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <thread>

#include "base/message.h"

namespace app {
namespace {

using namespace stage;
using namespace std::chrono_literals;

// Shows the mark and the colour in its address, then asks for the next address.
constexpr std::string_view page =
    R"(<!doctype html><style>body { margin: 0; overflow: hidden } canvas { position: fixed; left: 0; bottom: 0 }</style>
<canvas id="strip" width="256" height="8"></canvas><script>
const { key } = pageHost, pen = strip.getContext('2d')
async function go() {
  for (;;) {
    const answer = await fetch('/ipc/next', { method: 'POST', headers: { 'x-key': key }, body: '{}' })
    const [mark, color, width] = await answer.json()
    for (let left = 2; left; left -= innerWidth === width) await new Promise(requestAnimationFrame)
    document.body.style.background = color
    for (let k = 0; k < 16; k++) pen.fillStyle = mark >> k & 1 ? '#fff' : '#000', pen.fillRect(k * 16, 0, 16, 8)
  }
}
go()
</script>)";

// The pages run in another process of this same program.
struct RenderProcess : testing::Environment {
    void SetUp() override {
        // WebKit's sandbox needs user namespaces
        setenv("WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS", "1", true);
        // A child starts this whole program again, so it must leave here, before any test begins.
        // It serves the same page for every path.
        if (!is_render_process()) return;
        _exit(run_render_pages([](const std::string&) {
            return WebReply{.body = {.type = "text/html", .head = std::string(page)}};
        }));
    }
};
// Registered while globals are initialised, before the tests run. GoogleTest owns the object and
// deletes it.
const auto* const process = testing::AddGlobalTestEnvironment(new RenderProcess);

// Tells each page what to draw next.
class Orders {
  public:
    // The order or the page's question may come first, and whichever does waits under the window's
    // name. extract() removes it, so an order is used only once. Answering under the lock is
    // short, as a worker sends the reply.
    void give(const std::string& window, std::string order) {
        std::lock_guard guard(lock_);
        if (const auto waiting = waiting_.extract(window))
            return waiting.mapped()(PagePayload(std::move(order)));
        orders_[window] = std::move(order);
    }
    void ask(PageRequest request) {
        EXPECT_TRUE(request.unseen && request.name == "next");
        std::lock_guard guard(lock_);
        if (const auto order = orders_.extract(request.window))
            return request.answer(PagePayload(order.mapped()));
        waiting_[request.window] = std::move(request.answer);
    }

  private:
    std::mutex lock_;
    std::map<std::string, std::string> orders_;
    std::map<std::string, std::function<void(Answer<PagePayload>)>> waiting_;
};

TEST(RenderWindows, SeveralPagesDrawAtOnceAndChangeTheirSize) {
    Orders orders;
    RenderWindows windows([&](PageRequest request) { orders.ask(std::move(request)); });
    const auto capture = [&](const std::string& label, uint32_t width, uint32_t height, uint16_t mark) {
        const auto pixels = windows.webview_capture_pixels(label, width, height, mark);
        if (!pixels) return pixels.error();
        if (!*pixels) return std::string("never");
        const uint8_t *first = (*pixels)->data(), *last = first + (*pixels)->size() - 4;
        return fill("{} {} {} {} {}", first[0], first[1], first[2], first[3],
                    std::equal(first, first + 4, last) ? "all" : "first");
    };
    ASSERT_TRUE(windows.build_render_window("small", "/a", 100, 60, {}, Painting::Flat));
    ASSERT_TRUE(windows.build_render_window("large", "/b", 1200, 700));
    // The width is 256 although the picture is 100 wide: the page draws only once innerWidth
    // equals it, and the mark takes up 16 x 16 = 256 pixels. The mark 65535 turns all 16 cells
    // white.
    orders.give("small", R"([65535,"#0a141e",256])");
    orders.give("large", R"([7,"#f00",1200])");
    std::string large;
    std::thread other([&] { large = capture("large", 1200, 700, 7); });
    // Bytes are in the order blue, green, red and alpha, so #0a141e gives 30 20 10 255.
    EXPECT_EQ(capture("small", 100, 60, 65535), "30 20 10 255 all");
    other.join();
    EXPECT_EQ(large, "0 0 255 255 all");

    windows.size_render_window("large", 300, 900);
    orders.give("large", R"([8,"#0f0",300])");
    EXPECT_EQ(capture("large", 300, 900, 8), "0 255 0 255 all");
    windows.close_render_window("small");
    EXPECT_EQ(capture("small", 100, 60, 65535), "화면을 캡처하지 못했어요");
    orders.give("large", R"([9,"#00f",300])");
    EXPECT_EQ(capture("large", 300, 900, 9), "255 0 0 255 all");
    // The page still shows 9 and has no further order, so the capture ends without a picture
    // rather than with an error.
    EXPECT_EQ(windows.webview_capture_pixels("large", 300, 900, 10).value().has_value(),
              false);  // it never shows this mark
    windows.close_render_window("large");
    EXPECT_EQ(capture("large", 300, 900, 9), "화면을 캡처하지 못했어요");
}

}  // namespace
}  // namespace app
