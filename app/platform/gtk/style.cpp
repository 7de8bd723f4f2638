// Light and dark windows.
#include "platform/gtk/platform.h"

namespace app {

namespace {

// Returns null if the desktop has no such setting. GTK 4.8 doesn't follow it by itself.
GSettings* desktop_style() {
    // Looked up once and kept until the program ends, even if it is null.
    static GSettings* const style = []() -> GSettings* {
        GSettingsSchemaSource* source = g_settings_schema_source_get_default();
        GSettingsSchema* schema =
            source ? g_settings_schema_source_lookup(source, "org.gnome.desktop.interface", true) : nullptr;
        // GLib ends the program if a schema or a key is missing, so both are checked before they
        // are used.
        const bool has_style = schema && g_settings_schema_has_key(schema, "color-scheme");
        GSettings* settings = has_style ? g_settings_new_full(schema, nullptr, nullptr) : nullptr;
        if (schema) g_settings_schema_unref(schema);
        return settings;
    }();
    return style;
}

}  // namespace

// Without a value the window follows the desktop, and with one it stops doing so.
void GtkPlatform::set_dark(std::optional<bool> dark) {
    GSettings* desktop = desktop_style();
    // The handler below calls this method again, so without this line every change would add
    // another handler.
    if (desktop) g_signal_handlers_disconnect_by_data(desktop, this);
    if (desktop && !dark) {
        g_signal_connect_swapped(desktop, "changed::color-scheme",
                                 G_CALLBACK(+[](GtkPlatform* self) { self->set_dark({}); }), this);
        // Read after connecting, since GSettings reports changes only for a key that was read
        // while a handler was connected.
        char* scheme = g_settings_get_string(desktop, "color-scheme");
        if (scheme == std::string_view("prefer-dark")) dark = true;
        g_free(scheme);
    }
    GtkSettings* settings = gtk_settings_get_default();
    // Any value but "prefer-dark" ends here and gives the property back to GTK's own default.
    if (!dark) return gtk_settings_reset_property(settings, "gtk-application-prefer-dark-theme");
    gboolean is_dark = false;
    g_object_get(settings, "gtk-application-prefer-dark-theme", &is_dark, nullptr);
    if (is_dark == *dark) return;  // setting it again would restyle everything
    g_object_set(settings, "gtk-application-prefer-dark-theme", gboolean(*dark), nullptr);
}

}  // namespace app
