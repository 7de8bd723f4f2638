// While somebody writes Hangul, ibus takes every key and sends back those that it doesn't use: Enter, arrows,
// Backspace. Its context for GTK 4 passes them only to itself and ignores the refusal, so they are lost. The
// filter installed here puts them into the window's event queue instead. From there they return and reach the
// page.
#include "platform/gtk/returned_keys.h"

#include <gtk/gtk.h>
#include <gtk/gtkimmodule.h>

#include <algorithm>
#include <utility>
#include <vector>

namespace app {

namespace {

constexpr guint sent_back = 1 << 25;  // ibus sets this bit in the state of such events

decltype(GtkIMContextClass::filter_keypress) filter_of_ibus = nullptr;

std::vector<GdkEvent*> asked;  // events that ibus hasn't answered yet

// Events that ibus sent back, and events that are or were in the queue. They are kept alive so that no other
// event gets the same address.
std::vector<GdkEvent*> sent, queued;

// Whether the event has been in the queue before. The view may ask more than once for the same event, but
// never for one that was queued earlier.
bool comes_again(GdkEvent* event) {
    const auto found = std::ranges::find(queued, event);
    if (found == queued.end()) return false;
    std::for_each(queued.begin(), found, gdk_event_unref);
    queued.erase(queued.begin(), found);
    return true;
}

// ibus sends a copy, for which the view finds no shortcut.
GdkEvent* original_of(GdkEvent* copy) {
    const auto found = std::ranges::find(asked, gdk_key_event_get_keycode(copy), gdk_key_event_get_keycode);
    return found == asked.end() ? copy : *found;
}

void queue_sent() {
    for (GdkEvent* event : std::exchange(sent, {})) {
        queued.push_back(event);
        G_GNUC_BEGIN_IGNORE_DEPRECATIONS
        gdk_display_put_event(gdk_event_get_display(event), event);
        G_GNUC_END_IGNORE_DEPRECATIONS
    }
}

// ibus runs the main loop while it waits for an answer, and a view can't handle a key while it handles
// another.
gboolean filter_key(GtkIMContext* context, GdkEvent* event) {
    if (comes_again(event)) return false;
    const bool is_copy = gdk_event_get_modifier_state(event) & sent_back;
    if (!is_copy) asked.push_back(event);
    const bool taken = filter_of_ibus(context, event);
    if (!is_copy) std::erase(asked, event);
    const bool is_lost = is_copy && !taken;
    if (is_lost) sent.push_back(gdk_event_ref(original_of(event)));
    if (asked.empty()) queue_sent();
    return taken || is_lost;
}

}  // namespace

void take_returned_keys() {
    // Opens the session's bus and gvfs first. Creating ibus's class looks for a file, for which gvfs opens
    // the bus, while dconf's thread may be opening it too. One of them would hold GObject's lock for classes
    // and wait for the other for ever.
    g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    g_vfs_get_default();
    GIOExtensionPoint* methods = g_io_extension_point_lookup(GTK_IM_MODULE_EXTENSION_POINT_NAME);
    GIOExtension* ibus = methods ? g_io_extension_point_get_extension_by_name(methods, "ibus") : nullptr;
    if (!ibus) return;
    auto* context = GTK_IM_CONTEXT_CLASS(g_type_class_ref(g_io_extension_get_type(ibus)));
    filter_of_ibus = std::exchange(context->filter_keypress, filter_key);
}

}  // namespace app
