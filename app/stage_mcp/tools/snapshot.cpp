/*
 * Captures the main window while it shows the editor, cuts out a rectangle of the page, scales it
 * and returns it as a JPEG in base64. The rectangle is given in units of the page and the capture
 * in pixels, so the ratio of their widths converts one into the other. The cheap checks come
 * before the capture, and each failure becomes a refusal with a message.
 */
#include "stage_mcp/tools/snapshot.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <future>

#include "base/text/base64.h"
#include "platform/platform.h"
#include "stage-media/resize.h"
#include "stage-media/still/encode.h"
#include "stage-media/still/still.h"

namespace app {

using namespace stage;

namespace {

constexpr double longest_side = 1600, largest_zoom = 1.5, longest_page = 32768;

struct Picture {
    FrameSize size;
    std::vector<uint8_t> pixels;
};

// Areas outside the window stay empty.
Picture cut(const Still& window, const PageRect& rect, double scale) {
    // Converts a length in the page to window pixels. Clamping before the cast keeps the number in
    // the range of the integer.
    const auto at = [&](double value, uint32_t most) {
        return uint32_t(std::clamp(std::round(value * scale), 0.0, double(most)));
    };
    // The corner stays at least one pixel inside the window, so the clamps for the size below have
    // a valid range. In a window 800 pixels wide, a left of 900 becomes 799 and leaves a width of
    // 1. This needs a window that isn't empty.
    const uint32_t left = std::min(at(rect[0], window.size.width), window.size.width - 1);
    const uint32_t top = std::min(at(rect[1], window.size.height), window.size.height - 1);
    const FrameSize size = {std::clamp(at(rect[2], window.size.width), 1u, window.size.width - left),
                            std::clamp(at(rect[3], window.size.height), 1u, window.size.height - top)};
    Picture part = {size, std::vector<uint8_t>(size_t(size.width) * size.height * 4)};
    for (uint32_t row = 0; row < size.height; ++row) {
        // Pixels take four bytes each. The casts to size_t keep the products from overflowing 32
        // bits.
        const uint8_t* from = window.pixels.data() + (size_t(top + row) * window.size.width + left) * 4;
        std::memcpy(part.pixels.data() + size_t(row) * size.width * 4, from, size_t(size.width) * 4);
    }
    return part;
}

std::optional<WindowState> ask_for_state(Platform& platform, const std::string& window) {
    std::promise<std::optional<WindowState>> state;
    // The lambda refers to local variables, which is fine because the next line waits until it has
    // run on the main thread.
    platform.on_main([&] { state.set_value(platform.window_state(window)); });
    return state.get_future().get();
}

// Ignores the query, the fragment and slashes at the end: "/editor/?a=1" counts as the editor,
// "/editor/a" doesn't.
bool shows_editor(std::string_view page) {
    page = page.substr(0, page.find_first_of("?#"));
    while (page.ends_with('/')) page.remove_suffix(1);
    return page == "/editor";
}

}  // namespace

std::optional<FrameSize> snapshot_size(const PageRect& rect) {
    // NaN fails these comparisons as well, so it is refused here.
    const bool is_sound =
        std::ranges::all_of(rect, [](double side) { return side >= 0 && side <= longest_page; });
    if (!is_sound || rect[2] < 1 || rect[3] < 1) return {};
    // For 800 by 400 the factor would be 2 but is limited to 1.5, which gives 1200 by 600. For
    // 3200 by 100 it is 0.5, which gives 1600 by 50.
    const double zoom = std::min(longest_side / std::max(rect[2], rect[3]), largest_zoom);
    // A very thin strip would round to 0, so each side gets at least one pixel.
    const auto side = [&](double length) { return uint32_t(std::max(std::round(length * zoom), 1.0)); };
    return FrameSize{side(rect[2]), side(rect[3])};
}

Answer<std::string> stage_editor_snapshot(Caller& caller, const PageRect& rect) {
    const auto platform = caller.find<Platform>();
    const auto state = caller.window == "main" ? ask_for_state(*platform, caller.window) : std::nullopt;
    if (!state || !shows_editor(state->page)) return fail(Refusal("영상 편집기에서만 캡처할 수 있습니다."));
    const auto wanted = snapshot_size(rect);
    if (!wanted) return fail(Refusal("캡처 영역을 확인하세요."));
    const auto png = platform->capture_window(caller.window);
    if (!png) return fail(Refusal(png.error()));
    const auto window = decode_png(*png);
    if (!window || !state->width) return fail(Refusal("화면 캡처가 응답하지 않아요"));
    // A capture 2880 pixels wide of a page 1440 wide gives a scale of 2. A page width of 0 was
    // refused above, so the division is sound.
    const Picture part = cut(*window, rect, double(window->size.width) / state->width);
    Picture small = {*wanted, std::vector<uint8_t>(size_t(wanted->width) * wanted->height * 4)};
    resize_picture(part.pixels.data(), part.size, small.pixels.data(), small.size, false);
    std::string jpeg;
    if (const auto done = append_jpeg(jpeg, small.size, small.pixels, 88); !done)
        return fail(Refusal(done.error()));
    return base64_text(jpeg);
}

}  // namespace app
