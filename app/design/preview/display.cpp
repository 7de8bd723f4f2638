/*
 * Shows frames in two steps: render_to_display draws one and holds it as pending, and
 * present_display hands it to the main thread when asked for its stamp. Attaching and placing the
 * view run on the main thread too, but there the caller waits for the window's number, whereas
 * showing is not waited for. A pending frame is shown at most once, and drawing another drops it.
 */
#include "design/preview/display.h"

#include <future>

namespace app::preview {

using namespace stage;

namespace {

// Runs work on the main thread, which owns all windows and may be busy.
Drawn<int64_t> ask_main(Platform& platform, std::function<Drawn<int64_t>()> work) {
    constexpr auto patience = std::chrono::seconds(4);
    // Shared with the work, so that work which only runs after the caller gave up still has a
    // promise to fill.
    auto answer = std::make_shared<std::promise<Drawn<int64_t>>>();
    auto waiting = answer->get_future();
    platform.on_main([answer, work = std::move(work)] { answer->set_value(work()); });
    if (waiting.wait_for(patience) != std::future_status::ready)
        return refuse("timed out waiting on channel");
    return waiting.get();
}

}  // namespace

Drawn<std::unique_ptr<DesignDisplay>> open_design_display(Platform& platform, const std::string& window,
                                                          const std::string& session,
                                                          const PreviewArea& area) {
    auto display = std::make_unique<DesignDisplay>();
    display->session = session;
    display->area = area;
    display->window = TRY(ask_main(platform, [&platform, session, area, window] {
        return platform.attach_preview_view(session, area, window);
    }));
    return display;
}

Drawn<std::string> render_to_display(DesignDisplay& display, Platform& platform, const Packet& packet,
                                     const PreviewArea& area) {
    display.pending.reset();  // nobody will ask for it any more
    // The desktop only takes sRGB pictures.
    if (packet.p3) return refuse("Display P3 직접 표시를 지원하지 않는 화면입니다");
    if (display.area != area) {
        display.window = TRY(ask_main(platform, [&platform, session = display.session, area] {
            return platform.place_preview_view(session, area);
        }));
        // Set only after the view was placed. If placing fails, the old area stays and the next
        // frame tries again.
        display.area = area;
    }
    RenderedPacket drawn = TRY(render_design_packet(display.renderer, packet, true));
    display.pending = {std::move(drawn.pixels), drawn.stamp};
    return std::move(drawn.head);
}

Drawn<int64_t> present_display(DesignDisplay& display, Platform& platform, uint64_t stamp) {
    if (!display.pending || display.pending->stamp != stamp) return refuse("이전 디자인 프레임");
    // Empties pending before anything is shown, so a second request with the same stamp is
    // refused.
    const Pixels pixels = std::exchange(display.pending, std::nullopt)->pixels;
    PageBytes picture = {.pixels = pixels.bytes, .width = pixels.size.width, .height = pixels.size.height};
    platform.on_main([&platform, session = display.session, picture = std::move(picture)] {
        platform.show_preview_view(session, picture);
    });
    return display.window;
}

}  // namespace app::preview
