/*
 * Plays the desktop's part on a private bus and checks that the program registers, agrees to the
 * end of the session and then quits. Both sides run on this one thread: the desktop's connection,
 * the program's and the timer are all served by the loop at the end of the test. What happened is
 * gathered in a set, which the test compares in the end.
 */
#include "platform/gtk/session.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include <set>
#include <string>

namespace app {
namespace {

// GLib refuses calls that aren't described here, or whose arguments have other types.
constexpr const char* description = R"(<node><interface name="org.gnome.SessionManager">
  <method name="RegisterClient"><arg type="s"/><arg type="s"/><arg type="o" direction="out"/></method>
</interface><interface name="org.gnome.SessionManager.ClientPrivate">
  <method name="EndSessionResponse"><arg type="b"/><arg type="s"/></method>
</interface></node>)";

// A set, because the signals are repeated and the program may answer more than once.
std::set<std::string> heard;
// Serves as a clock: at one signal every 20 ms, 1500 of them take 30 seconds.
int asked = 0;  // how often

void on_call(GDBusConnection*, const char*, const char*, const char*, const char* method, GVariant*,
             GDBusMethodInvocation* call, gpointer) {
    heard.insert(method);
    const bool registers = method == std::string("RegisterClient");
    // The path has to be the one that the signals are sent from, as the program subscribes to what
    // this reply names. A null value is an empty reply.
    g_dbus_method_invocation_return_value(call, registers ? g_variant_new("(o)", "/client") : nullptr);
}

// The desktop asks again and again, since nobody knows when the program begins to listen.
gboolean log_out(gpointer desktop) {
    ++asked;
    // Asks whether the session may end until the program has agreed, and only then ends it. A
    // signal sent before the program has subscribed is lost without harm, since the next one
    // follows.
    g_dbus_connection_emit_signal(G_DBUS_CONNECTION(desktop), nullptr, "/client",
                                  "org.gnome.SessionManager.ClientPrivate",
                                  heard.contains("EndSessionResponse") ? "EndSession" : "QueryEndSession",
                                  g_variant_new("(u)", 0), nullptr);
    return G_SOURCE_CONTINUE;
}

TEST(Session, LoggingOutQuitsTheProgram) {
    char* daemon = g_find_program_in_path("dbus-daemon");
    if (!daemon) GTEST_SKIP() << "dbus-daemon is missing";
    g_free(daemon);
    // It ends with this process, as the program keeps its connection.
    GTestDBus* test = g_test_dbus_new(G_TEST_DBUS_NONE);
    // Also puts the address of the new bus into the environment, where `g_bus_get_sync` in the
    // program's code finds it.
    g_test_dbus_up(test);
    // A connection of its own, since the shared one belongs to the program. So the messages really
    // cross the bus.
    GDBusConnection* desktop = g_dbus_connection_new_for_address_sync(
        g_test_dbus_get_bus_address(test),
        GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                             G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
        nullptr, nullptr, nullptr);
    ASSERT_TRUE(desktop);
    GDBusNodeInfo* node = g_dbus_node_info_new_for_xml(description, nullptr);
    const GDBusInterfaceVTable table = {on_call, nullptr, nullptr, {}};
    g_dbus_connection_register_object(desktop, "/org/gnome/SessionManager", node->interfaces[0], &table,
                                      nullptr, nullptr, nullptr);
    g_dbus_connection_register_object(desktop, "/client", node->interfaces[1], &table, nullptr, nullptr,
                                      nullptr);
    // The name must be taken before the program registers. Its call doesn't start a service, so it
    // would fail and never be repeated.
    g_variant_unref(g_dbus_connection_call_sync(desktop, "org.freedesktop.DBus", "/org/freedesktop/DBus",
                                                "org.freedesktop.DBus", "RequestName",
                                                g_variant_new("(su)", "org.gnome.SessionManager", 0), nullptr,
                                                G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr));

    follow_session([] { heard.insert("quit"); });
    const guint asking = g_timeout_add(20, log_out, desktop);
    // Gives up after half a minute, as a test that waits for ever would also leave its bus behind.
    while (!heard.contains("quit") && asked < 1500) g_main_context_iteration(nullptr, true);
    // The timer uses the connection that is released below.
    g_source_remove(asking);
    EXPECT_EQ(heard, std::set<std::string>({"RegisterClient", "EndSessionResponse", "quit"}));
    g_dbus_node_info_unref(node);
    g_object_unref(desktop);
}

}  // namespace
}  // namespace app
