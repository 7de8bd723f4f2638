/*
 * Registers the program with the session manager over D-Bus and calls a function when the session
 * ends. The reply to the registration names an object, whose signals are followed from then on.
 * Only the connection itself is made synchronously; the reply and the signals arrive through the
 * main loop, which has to run.
 */
#include "platform/gtk/session.h"

#include <gio/gio.h>

#include <string_view>

namespace app {

namespace {

constexpr const char* manager = "org.gnome.SessionManager";  // of GNOME and its relatives
constexpr const char* client = "org.gnome.SessionManager.ClientPrivate";
using Quit = std::function<void()>;

void on_signal(GDBusConnection* bus, const char*, const char* path, const char*, const char* signal,
               GVariant*, gpointer quit) {
    const std::string_view name = signal;
    // Comes for the real end, after the question below was answered, or when the manager wants
    // just this client to stop.
    if (name == "EndSession" || name == "Stop") (*static_cast<Quit*>(quit))();
    if (name != "QueryEndSession") return;
    // Agrees to the end at once, with no reason against it. Quitting waits for the later signal,
    // since another program may still object.
    g_dbus_connection_call(bus, manager, path, client, "EndSessionResponse", g_variant_new("(bs)", true, ""),
                           nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr, nullptr);
}

void on_registered(GObject* source, GAsyncResult* result, gpointer quit) {
    GDBusConnection* bus = G_DBUS_CONNECTION(source);
    GVariant* reply = g_dbus_connection_call_finish(bus, result, nullptr);
    if (!reply) return;  // other desktops
    const char* path = nullptr;
    // The path points into the reply, which therefore is released only after the subscription has
    // copied it.
    g_variant_get(reply, "(&o)", &path);
    g_dbus_connection_signal_subscribe(bus, manager, client, nullptr, path, nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
                                       on_signal, quit, nullptr);
    g_variant_unref(reply);
}

}  // namespace

void follow_session(std::function<void()> quit) {
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!bus) return;
    // Both are needed until the program ends.
    g_dbus_connection_call(bus, manager, "/org/gnome/SessionManager", manager, "RegisterClient",
                           g_variant_new("(ss)", g_get_prgname() ? g_get_prgname() : "", ""),
                           G_VARIANT_TYPE("(o)"), G_DBUS_CALL_FLAGS_NO_AUTO_START, -1, nullptr, on_registered,
                           new Quit(std::move(quit)));
}

}  // namespace app
