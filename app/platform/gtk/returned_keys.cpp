// Takes care that ibus neither loses keys nor changes their order.
//
// While somebody writes Hangul, ibus takes every key and sends back a copy of those that it doesn't use:
// Enter, arrows, Backspace. Its context for GTK 4 passes them only to itself and ignores the refusal, so they
// would be lost. It also runs the main loop while it waits for an answer. A key that is handled meanwhile
// overtakes the first one, whose shortcut the view then no longer finds.
//
// So keys wait in a row until ibus has answered, and go through the window's event queue again.
#include "platform/gtk/returned_keys.h"

#include <gtk/gtk.h>
#include <gtk/gtkimmodule.h>

#include <algorithm>
#include <utility>
#include <vector>

namespace app {

namespace {

constexpr guint sent_back = 1 << 25;  // ibus sets this bit in the state of its copies

decltype(GtkIMContextClass::filter_keypress) filter_of_ibus = nullptr;

struct Waiting {
    GdkEvent* event;
    bool refused = false;  // by ibus
    uint64_t number = 0;   // in the event queue, or 0 if it isn't there
};
std::vector<Waiting> row;
GdkEvent* asked = nullptr;    // while ibus is being asked
GdkEvent* refused = nullptr;  // left the row last. It is kept, so that no other event gets its address.

void queue_row() {
    static uint64_t latest = 0;
    for (Waiting& key : row) {
        if (key.number) continue;
        key.number = ++latest;
        G_GNUC_BEGIN_IGNORE_DEPRECATIONS
        gdk_display_put_event(gdk_event_get_display(key.event), key.event);
        G_GNUC_END_IGNORE_DEPRECATIONS
    }
}

// Sees every event of a window first.
gboolean on_event(GtkEventController*, GdkEvent* event, gpointer) {
    const GdkEventType type = gdk_event_get_event_type(event);
    if (type != GDK_KEY_PRESS && type != GDK_KEY_RELEASE) return false;
    size_t place = size_t(std::ranges::find(row, event, &Waiting::event) - row.begin());
    const uint64_t number = place < row.size() ? row[place].number : 0;
    // A closed popover's keys never come out of the queue.
    for (; place > 0 && row[0].number && row[0].number < number; --place) {
        gdk_event_unref(row[0].event);
        row.erase(row.begin());
    }
    if (asked || (!row.empty() && place > 0)) {
        if (place == row.size()) row.push_back({gdk_event_ref(event)});
        row[place].number = 0;
        if (!asked) queue_row();
        return true;
    }
    if (row.empty()) return false;
    if (row[0].refused) std::swap(refused, row[0].event);
    if (row[0].event) gdk_event_unref(row[0].event);
    row.erase(row.begin());
    return false;
}

void watch_window(GdkEvent* event) {
    GtkNative* native = gtk_native_get_for_surface(gdk_event_get_surface(event));
    GtkRoot* window = native ? gtk_widget_get_root(GTK_WIDGET(native)) : nullptr;
    if (!window || g_object_get_data(G_OBJECT(window), "keys")) return;
    GtkEventController* keys = gtk_event_controller_legacy_new();
    gtk_event_controller_set_propagation_phase(keys, GTK_PHASE_CAPTURE);
    g_signal_connect(keys, "event", G_CALLBACK(on_event), nullptr);
    gtk_widget_add_controller(GTK_WIDGET(window), keys);
    g_object_set_data(G_OBJECT(window), "keys", keys);
}

// The page gets the original, since the view finds no shortcut for the copy.
void take_back(GdkEvent* copy) {
    const bool is_asked = asked && gdk_key_event_get_keycode(asked) == gdk_key_event_get_keycode(copy);
    const auto place = std::ranges::find(row, false, &Waiting::refused);
    row.insert(place, {gdk_event_ref(is_asked ? asked : copy), true});
    if (!asked) queue_row();
}

gboolean filter_key(GtkIMContext* context, GdkEvent* event) {
    if (event == refused) return false;
    if (gdk_event_get_modifier_state(event) & sent_back) {
        if (!filter_of_ibus(context, event)) take_back(event);
        return true;
    }
    watch_window(event);
    asked = event;
    const bool taken = filter_of_ibus(context, event);
    asked = nullptr;
    queue_row();
    return taken;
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
