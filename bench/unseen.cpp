// link: platform system base
// Compares five hidden windows with one, for each way to paint: the pictures per second, at 1920 x 1080, of a
// title over gradients. bench/unseen.mjs compares one with another browser.
#include <atomic>
#include <cstdio>
#include <thread>

#include "platform/render_windows.h"
#include "system/workers.h"

using namespace app;
using namespace std::chrono_literals;

namespace {

// Each turn writes its mark as 16 squares in the strip at the bottom left, the lowest bit first:
// mark 5 makes squares 0 and 2 white and the others black. Marks run from 1 to 60,000, so they fit
// in 16 bits and are never 0. The page waits for the answer to its request before it draws the
// next mark.
constexpr std::string_view page = R"(<!doctype html><style>
body { margin: 0; overflow: hidden; background: #124 } canvas { position: fixed; left: 0; bottom: 0 }
#ground { position: absolute; width: 1920px; height: 1080px }
#title { position: absolute; left: 300px; font: 160px sans-serif; color: #fc6; text-shadow: 0 8px 24px #000 }
</style><div id="ground"></div><div id="title">Title</div>
<canvas id="strip" width="256" height="8"></canvas><script>
const pen = strip.getContext('2d')
async function go() {
  for (let mark = 1; ; mark = mark % 60000 + 1) {
    ground.style.background = `linear-gradient(${mark}deg, #124, #a46 60%, #fc8)`
    title.style.transform = `translate(${mark % 500}px, ${300 + mark % 200}px) scale(${1 + mark % 90 / 90})`
    for (let k = 0; k < 16; k++) pen.fillStyle = mark >> k & 1 ? '#fff' : '#000', pen.fillRect(k * 16, 0, 16, 8)
    await fetch('/ipc/drawn', { method: 'POST', headers: { 'x-key': pageHost.key }, body: `${mark}` })
  }
}
go()
</script>)";

double pictures_a_second(int count, Painting painting) {
    // Both are atomic, since workers use them while this thread sleeps and reads the count.
    std::atomic<int> taken = 0;
    std::atomic<bool> over = false;
    RenderWindows windows([&](PageRequest request) {
        // The shared pointer keeps the request alive until the worker has answered it, after this
        // callback has returned.
        run_on_worker([&, request = std::make_shared<PageRequest>(std::move(request))] {
            if (over) return;
            const auto mark = uint16_t(std::atoi(request->upload.bytes.c_str()));
            // Asks for the picture with exactly the mark that the page has just reported, so an
            // older picture doesn't count.
            const auto pixels = windows.webview_capture_pixels(request->window, 1920, 1080, mark);
            if (pixels && *pixels) ++taken;
            // Lets the page go on only now, so the rate covers drawing, reporting and capturing
            // together. It's also sent when the capture gave nothing, or the page would stand
            // still.
            request->answer(PagePayload(std::string("null")));
        });
    });
    for (int i = 0; i < count; ++i) {
        if (!windows.build_render_window(std::to_string(i), "/", 1920, 1080, {}, painting)) return 0;
    }
    // The first four seconds, in which the windows load and start, don't count. The next six do:
    // 360 pictures in them are 60 a second, summed over all windows.
    std::this_thread::sleep_for(4s);
    const int before = taken;
    std::this_thread::sleep_for(6s);
    const int after = taken;
    over = true;
    for (int i = 0; i < count; ++i) windows.close_render_window(std::to_string(i));
    std::this_thread::sleep_for(1s);  // the last captures finish
    return (after - before) / 6.0;
}

}  // namespace

int main() {
    // The same program also runs as the render process. This has to come first, so that such a
    // process serves the page instead of starting the benchmark again.
    if (is_render_process()) {
        return run_render_pages([](const std::string&) {
            return WebReply{.body = {.type = "text/html", .head = std::string(page)}};
        });
    }
    setenv("WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS", "1", true);  // it needs user namespaces
    for (const auto& [name, painting] : {std::pair("layered", Painting::Layered), {"flat", Painting::Flat}}) {
        const double one = pictures_a_second(1, painting), five = pictures_a_second(5, painting);
        // Five windows that don't hinder each other would reach 5.0 times, and 1.0 means that they
        // share the speed of one.
        std::printf("%-8s one window: %5.1f a second, five: %5.1f, that is %.1f times\n", name, one, five,
                    five / one);
    }
}
