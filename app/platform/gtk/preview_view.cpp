// Shows the picture of a design's canvas beneath its page.
#include "platform/gtk/platform.h"

namespace app {

using namespace stage;

namespace {

constexpr uint64_t preview_channel = 0;  // pages number their channels by the clock, so none of them is 0

// Places the picture. The page above it still gets all input.
Result<int64_t, std::string> fit_preview_view(GtkPlatform& platform, const PageWindow& window,
                                              const PreviewArea& area) {
    GtkWidget *view = GTK_WIDGET(window.view), *above = gtk_widget_get_parent(view);
    if (!above) return fail(std::string("웹뷰 상위 뷰 없음"));
    const PreviewPlace place =
        TRY(fit_preview_area(area, gtk_widget_get_width(view), gtk_widget_get_height(view)));
    const Platform::Place frame = {float(place.x), float(place.y), float(place.width), float(place.height)};
    platform.put_picture(window, preview_channel, frame, frame);
    // Tests the middle of the area: x 100 and width 400 give 300. The widget found may be a child
    // of the web view, so descendants count as well. If anything else lies on top there, the call
    // fails although the picture is already placed.
    GtkWidget* hit =
        gtk_widget_pick(above, place.x + place.width / 2, place.y + place.height / 2, GTK_PICK_DEFAULT);
    if (!hit || (hit != view && !gtk_widget_is_ancestor(hit, view)))
        return fail(std::string("입력 대상이 디자인 웹뷰가 아닙니다"));
    if (!gtk_widget_get_root(view)) return fail(std::string("닫힌 창"));
    // Counts up with each window made, so a window reopened under the same label gives a different
    // number.
    return window.number;
}

}  // namespace

// Fits the new place before it gives up the old one, so a failure leaves the earlier session in
// `preview_`.
Result<int64_t, std::string> GtkPlatform::attach_preview_view(const std::string& session,
                                                              const PreviewArea& area,
                                                              const std::string& label) {
    if (!is_main()) return fail(std::string("메인 스레드가 아닙니다"));
    const PageWindow* window = find(label);
    if (!window) return fail(std::string("표시할 창 없음"));
    const auto number = fit_preview_view(*this, *window, area);
    // The failed attempt may have put a picture into a window that had no preview. In the window
    // that already has it, the picture stays. `app::` is needed because the method of the same
    // name hides the function.
    if (!number && preview_.window != label) app::remove_picture(window->pictures, preview_channel);
    if (!number) return number;
    // Must come before `preview_` is overwritten, since detaching finds the old window through it.
    if (preview_.window != label) detach_preview_view(preview_.session);
    preview_ = {session, label};
    return number;
}

Result<int64_t, std::string> GtkPlatform::place_preview_view(const std::string& session,
                                                             const PreviewArea& area) {
    if (preview_.window.empty() || preview_.session != session) return fail(std::string("표시 세션 종료"));
    const PageWindow* window = find(preview_.window);
    if (!window) return fail(std::string("닫힌 창"));
    return fit_preview_view(*this, *window, area);
}

void GtkPlatform::show_preview_view(const std::string& session, PageBytes picture) {
    // Pictures that arrive for a replaced session are dropped.
    const PageWindow* window = preview_.session == session ? find(preview_.window) : nullptr;
    if (window) show_pixels(window->pictures, preview_channel, picture);
}

void GtkPlatform::detach_preview_view(const std::string& session) {
    // A late call for an earlier session must not remove its successor's picture.
    if (preview_.session != session) return;
    if (const PageWindow* window = find(preview_.window))
        app::remove_picture(window->pictures, preview_channel);
    preview_ = {};
}

}  // namespace app
