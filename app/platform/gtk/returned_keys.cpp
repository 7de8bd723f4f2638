// While Hangul is written, ibus takes each key, and sends back those that it has no use for: Enter, arrows,
// Backspace. Its context for GTK 4 only asks itself about them, and nobody hears that it refuses: they are
// lost. So its filter gets another around it, which puts them into the window's queue: from there they come
// again, and reach the page.
#include "platform/gtk/returned_keys.h"

#include <gtk/gtk.h>
#include <gtk/gtkimmodule.h>

#include <algorithm>
#include <utility>
#include <vector>

namespace app {

namespace {

constexpr guint sent_back = 1 << 25;  // ibus marks such events in their state

decltype(GtkIMContextClass::filter_keypress) filter_of_ibus = nullptr;

std::vector<GdkEvent*> asked;  // ibus has yet to answer for them

// Those that it sent back, and those that are or were in the queue. They are held, so that no other event
// gets their address.
std::vector<GdkEvent*> sent, queued;

// Whether it has already been in the queue. The view asks more than once for an event, but for none that was
// queued before it.
bool comes_again(GdkEvent* event) {
    const auto found = std::ranges::find(queued, event);
    if (found == queued.end()) return false;
    std::for_each(queued.begin(), found, gdk_event_unref);
    queued.erase(queued.begin(), found);
    return true;
}

// What ibus sends is a copy, by which the view finds no shortcut.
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

// ibus runs the main loop while it waits for an answer, and a view can't take a key within another.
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
    // ibus's class looks for a file when it is made. For that gvfs opens the session's bus, while dconf's
    // thread may be opening it too: one holds GObject's lock for classes and the other needs it, for ever. So
    // both are there first.
    g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    g_vfs_get_default();
    GIOExtensionPoint* methods = g_io_extension_point_lookup(GTK_IM_MODULE_EXTENSION_POINT_NAME);
    GIOExtension* ibus = methods ? g_io_extension_point_get_extension_by_name(methods, "ibus") : nullptr;
    if (!ibus) return;
    auto* context = GTK_IM_CONTEXT_CLASS(g_type_class_ref(g_io_extension_get_type(ibus)));
    filter_of_ibus = std::exchange(context->filter_keypress, filter_key);
}

}  // namespace app
