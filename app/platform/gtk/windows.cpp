// Windows and popovers with pages.
#include <gdk/wayland/gdkwayland.h>

#include <cmath>

#include "platform/gtk/clipboard.h"
#include "platform/gtk/page_memory.h"
#include "platform/gtk/platform.h"

namespace app {

using namespace std::chrono_literals;

namespace {

// ---- Files that are dragged over a page

struct PageDrops {
    GtkPlatform& platform;
    std::string window;

    void tell(const char* kind, double x, double y, const std::vector<std::filesystem::path>& paths) const {
        stage::JsonWriter out;
        out.begin_object();
        out.key("kind"), out.text(kind);
        out.key("x"), out.number(x / page_scale());
        out.key("y"), out.number(y / page_scale());
        out.key("names"), out.begin_array();
        for (const auto& path : paths) out.text(path.filename().string());
        out.end_array();
        out.key("paths"), out.begin_array();
        for (const auto& path : paths) out.text(path.string());
        out.end_array(), out.end_object();
        platform.app->events.emit_to(window, "app://files", out.take());
    }
};

GdkDragAction on_drag(GtkDropTarget* target, double x, double y, gpointer drops) {
    static_cast<PageDrops*>(drops)->tell("move", x, y, paths_of(gtk_drop_target_get_value(target)));
    return GDK_ACTION_COPY;
}

gboolean on_drop(GtkDropTarget*, const GValue* value, double x, double y, gpointer data) {
    const auto& drops = *static_cast<PageDrops*>(data);
    const auto paths = paths_of(value);
    drops.platform.keep_files(paths);
    drops.tell("drop", x, y, paths);
    return true;
}

void accept_files(GtkPlatform& platform, const PageWindow& window) {
    GtkDropTarget* target = gtk_drop_target_new(GDK_TYPE_FILE_LIST, GDK_ACTION_COPY);
    gtk_drop_target_set_preload(target, true);
    auto* drops = new PageDrops{platform, window.settings.label};
    g_object_set_data_full(G_OBJECT(target), "drops", drops,
                           [](gpointer drops) { delete static_cast<PageDrops*>(drops); });
    g_signal_connect(target, "enter", G_CALLBACK(on_drag), drops);
    g_signal_connect(target, "motion", G_CALLBACK(on_drag), drops);
    g_signal_connect(target, "leave", G_CALLBACK(+[](GtkDropTarget*, gpointer drops) {
                         static_cast<PageDrops*>(drops)->tell("leave", 0, 0, {});
                     }),
                     drops);
    g_signal_connect(target, "drop", G_CALLBACK(on_drop), drops);
    gtk_widget_add_controller(GTK_WIDGET(window.view), GTK_EVENT_CONTROLLER(target));
}

// ---- Signals of a window's parts. They get the window's entry as data, which outlives them.

GtkPlatform* platform;  // there is only one

// Ends and reloads a page that gives no sign of life for long, since a user's component may block it for
// ever. Questions are counted instead of seconds, because time also passes while the machine sleeps.
constexpr guint pulse = 4;  // seconds between two questions
constexpr int patience = 5;

// While a page shows `alert` or something similar, it waits for an answer.
bool waits_for_person(const PageWindow& window) {
    const GType dialog = g_type_from_name("WebKitScriptDialogImpl");
    GtkWidget* at = gtk_widget_get_first_child(GTK_WIDGET(window.view));
    while (at && !(dialog && g_type_is_a(G_OBJECT_TYPE(at), dialog))) at = gtk_widget_get_next_sibling(at);
    return at;
}

void on_answer(GObject* view, GAsyncResult* result, gpointer) {
    if (JSCValue* value = webkit_web_view_evaluate_javascript_finish(WEBKIT_WEB_VIEW(view), result, nullptr))
        g_object_unref(value);
    for (const auto& [label, window] : platform->windows) {
        if (G_OBJECT(window->view) == view) window->unanswered = 0;
    }
}

gboolean on_pulse(gpointer data) {
    auto& window = *static_cast<PageWindow*>(data);
    if (window.unanswered && (waits_for_person(window) || is_page_held())) {
        window.unanswered = 1;  // it can't answer now, so counting starts again
    } else if (window.unanswered == patience) {
        webkit_web_view_terminate_web_process(window.view);
    } else {
        // Asked anew each time, since a question is lost if the page is just being left.
        ++window.unanswered;
        webkit_web_view_evaluate_javascript(window.view, "", -1, nullptr, nullptr, nullptr, on_answer,
                                            nullptr);
    }
    return G_SOURCE_CONTINUE;
}

void on_page_ended(WebKitWebView*, WebKitWebProcessTerminationReason, gpointer data) {
    auto& window = *static_cast<PageWindow*>(data);
    window.unanswered = 0;
    remove_all_pictures(window.pictures);
    const auto now = std::chrono::steady_clock::now();
    std::erase_if(window.ends, [&](auto end) { return now - end > 1min; });
    window.ends.push_back(now);
    if (platform->host.page_ended) platform->host.page_ended(window.settings.label);
    window.abandoned =
        window.ends.size() > 1 && window.settings.label == "main" && window.settings.page != "/";
    if (window.abandoned) {
        window.settings.page = "/";
        window.ends.clear();
    }
    // Slows down, so that a page that ends whenever it is loaded doesn't keep the machine busy.
    const guint pause = window.ends.size() < 3 ? 0 : 30'000;
    g_timeout_add_full(
        G_PRIORITY_DEFAULT, pause,
        [](gpointer label) -> gboolean {
            if (const PageWindow* window = platform->find(*static_cast<std::string*>(label)))
                platform->load_page(*window, true);
            return G_SOURCE_REMOVE;
        },
        new std::string(window.settings.label),
        [](gpointer label) { delete static_cast<std::string*>(label); });
}

// Popovers share the main page's process. They are loaded once the main page has finished its first requests.
gboolean load_popovers(gpointer) {
    if (std::chrono::steady_clock::now() - platform->last_request < 500ms) return G_SOURCE_CONTINUE;
    for (const auto& [label, window] : platform->windows) {
        if (window->settings.popover && !webkit_web_view_get_uri(window->view)) platform->load_page(*window);
    }
    return G_SOURCE_REMOVE;
}

void on_load_changed(WebKitWebView*, WebKitLoadEvent event, gpointer data) {
    const auto& window = *static_cast<PageWindow*>(data);
    if (event == WEBKIT_LOAD_STARTED) remove_all_pictures(window.pictures);
    if (event == WEBKIT_LOAD_FINISHED && window.settings.label == "main")
        g_timeout_add(500, load_popovers, nullptr);
}

// Remembers the address, so that a page that must be reloaded returns to it.
void on_address(WebKitWebView* view, GParamSpec*, gpointer data) {
    WindowSettings& settings = static_cast<PageWindow*>(data)->settings;
    const std::string_view address = webkit_web_view_get_uri(view) ? webkit_web_view_get_uri(view) : "";
    if (!address.starts_with(page_origin)) return;
    settings.page = address.substr(page_origin.size());
    platform->note_page(settings.label, settings.page);
}

gboolean on_close_request(GtkWindow*, gpointer data) {
    const std::string label = static_cast<PageWindow*>(data)->settings.label;
    if (platform->host.closing(label)) platform->close_window(label);
    return true;
}

// ---- Making windows

// The view contains a hidden text field for its own use. Tab after a page's last element would focus it, and
// the page would get no more keys. So the view takes the focus back, and the next Tab starts from the
// beginning.
void on_focus(GtkWindow* window, GParamSpec*, gpointer view) {
    GtkWidget* focus = gtk_window_get_focus(window);
    if (GTK_IS_TEXT_VIEW(focus) && gtk_widget_get_parent(focus) == view)
        gtk_widget_grab_focus(GTK_WIDGET(view));
}

void quit_action(GSimpleAction*, GVariant*, gpointer) {
    platform->host.quit();
}

// The menu only has the keys while it is open. Otherwise the bar would take them when the pointer passes over
// it, and keep them after the menu was closed by Escape.
void leave_keys_to_page(GtkWidget* menu_bar, WebKitWebView* view) {
    GtkWidget* item = gtk_widget_get_first_child(menu_bar);
    GtkWidget* menu = gtk_widget_get_last_child(item);
    gtk_widget_set_focusable(item, false);
    g_signal_connect_object(menu, "closed", G_CALLBACK(gtk_widget_grab_focus), view, G_CONNECT_SWAPPED);
}

// Each window has them, not only the one with the menu.
void add_quit_keys(GtkWidget* window) {
    GSimpleAction* quit = g_simple_action_new("quit", nullptr);
    g_signal_connect(quit, "activate", G_CALLBACK(quit_action), nullptr);
    GSimpleActionGroup* actions = g_simple_action_group_new();
    g_action_map_add_action(G_ACTION_MAP(actions), G_ACTION(quit));
    gtk_widget_insert_action_group(window, "app", G_ACTION_GROUP(actions));
    g_object_unref(quit);
    g_object_unref(actions);

    GtkEventController* shortcuts = gtk_shortcut_controller_new();
    gtk_shortcut_controller_set_scope(GTK_SHORTCUT_CONTROLLER(shortcuts), GTK_SHORTCUT_SCOPE_GLOBAL);
    gtk_shortcut_controller_add_shortcut(
        GTK_SHORTCUT_CONTROLLER(shortcuts),
        gtk_shortcut_new(gtk_shortcut_trigger_parse_string("<Control>q"), gtk_named_action_new("app.quit")));
    gtk_widget_add_controller(window, shortcuts);
}

// Creates a title bar with the application's only menu.
GtkWidget* new_menu_bar(const std::string& title) {
    GMenu *bar = g_menu_new(), *menu = g_menu_new();
    GMenuItem* item = g_menu_item_new((title + " 끝내기").c_str(), "app.quit");
    g_menu_item_set_attribute(item, "accel", "s", "<Control>q");
    g_menu_append_item(menu, item);
    g_menu_append_submenu(bar, title.c_str(), G_MENU_MODEL(menu));
    GtkWidget* widget = gtk_popover_menu_bar_new_from_model(G_MENU_MODEL(bar));
    g_object_unref(item);
    g_object_unref(menu);
    g_object_unref(bar);
    return widget;
}

// Larger text makes the page larger too. But the window must fit between the bars of a small desktop: one of
// 1280 x 720 leaves 688 rows.
void set_smallest_size(const PageWindow& window) {
    const int width = window.settings.min_width, height = window.settings.min_height;
    double wide = width * page_scale(), high = height * page_scale();
    GListModel* displays = gdk_display_get_monitors(gtk_widget_get_display(window.shell));
    for (guint i = 0; i < g_list_model_get_n_items(displays); ++i) {
        auto* display = static_cast<GdkMonitor*>(g_list_model_get_item(displays, i));
        GdkRectangle area;
        gdk_monitor_get_geometry(display, &area);
        // GNOME counts the display's own pixels here, and others the larger ones of windows.
        const double room = 0.9 / gdk_monitor_get_scale_factor(display);
        wide = std::min(wide, area.width * room);
        high = std::min(high, area.height * room);
        g_object_unref(display);
    }
    gtk_widget_set_size_request(window.shell, std::max(width, int(wide)), std::max(height, int(high)));
}

void set_smallest_sizes() {
    for (const auto& [label, window] : platform->windows)
        if (window->window()) set_smallest_size(*window);
}

void on_displays(GListModel* displays, guint first, guint, guint added, gpointer) {
    for (guint i = first; i < first + added; ++i) {
        gpointer display = g_list_model_get_item(displays, i);
        g_signal_connect(display, "notify", G_CALLBACK(set_smallest_sizes), nullptr);
        g_object_unref(display);
    }
    set_smallest_sizes();
}

// The window's parts are realized after it, so this handler comes before the web view's own.
void on_realized(GtkWidget* shell, gpointer) {
    const auto keep_from_view = +[](GdkSurface* surface, GdkMonitor* monitor) {
        if (!monitor) g_signal_stop_emission_by_name(surface, "leave-monitor");
    };
    g_signal_connect(gtk_native_get_surface(GTK_NATIVE(shell)), "leave-monitor", G_CALLBACK(keep_from_view),
                     nullptr);
}

void on_first_picture(GdkFrameClock* clock, GtkWindow* window) {
    g_signal_handlers_disconnect_by_func(clock, gpointer(on_first_picture), window);
    gtk_window_maximize(window);
}

// GNOME finds a place for a window by its first picture. One that is maximised before that would have its
// corner in the middle of the screen as soon as it isn't any more.
void on_map(GtkWidget* shell, PageWindow* made) {
    if (!made->settings.maximized) return;
    if (!GDK_IS_WAYLAND_DISPLAY(gtk_widget_get_display(shell))) return gtk_window_maximize(GTK_WINDOW(shell));
    g_signal_connect_object(gtk_widget_get_frame_clock(shell), "after-paint", G_CALLBACK(on_first_picture),
                            shell, GConnectFlags(0));
}

void build_window(PageWindow& made) {
    const WindowSettings& settings = made.settings;
    made.shell = gtk_window_new();
    outlive_monitors(made.shell);
    GtkWindow* window = made.window();
    gtk_window_set_title(window, settings.title.c_str());
    gtk_window_set_default_size(window, settings.width, settings.height);
    g_signal_connect(window, "map", G_CALLBACK(on_map), &made);
    set_smallest_size(made);  // the window's bars included
    add_quit_keys(made.shell);
    GtkWidget* content = made.overlay;
    if (settings.menu_bar) {
        content = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
        GtkWidget* menu_bar = new_menu_bar(settings.title);
        leave_keys_to_page(menu_bar, made.view);
        gtk_box_append(GTK_BOX(content), menu_bar);
        gtk_box_append(GTK_BOX(content), made.overlay);
        gtk_widget_set_vexpand(made.overlay, true);
    }
    gtk_window_set_child(window, content);
    g_signal_connect(window, "close-request", G_CALLBACK(on_close_request), &made);
    g_signal_connect(window, "notify::focus-widget", G_CALLBACK(on_focus), made.view);
    // Starts the page's process first, so that it and the window get ready side by side.
    const auto present = [](gpointer window) -> gboolean {
        return gtk_window_present(GTK_WINDOW(window)), G_SOURCE_REMOVE;
    };
    if (settings.visible)
        g_idle_add_full(G_PRIORITY_DEFAULT_IDLE, present, g_object_ref(window), g_object_unref);
}

void build_popover(PageWindow& made) {
    made.shell = gtk_popover_new();
    outlive_monitors(made.shell);
    g_object_ref_sink(made.shell);
    gtk_popover_set_has_arrow(GTK_POPOVER(made.shell), false);
    gtk_popover_set_position(GTK_POPOVER(made.shell), GTK_POS_BOTTOM);
    gtk_widget_set_halign(made.shell, GTK_ALIGN_START);
    gtk_widget_add_css_class(made.shell, "page");
    gtk_widget_set_size_request(made.overlay, made.settings.width, made.settings.height);
    gtk_popover_set_child(GTK_POPOVER(made.shell), made.overlay);
    g_signal_connect(made.shell, "closed", G_CALLBACK(+[](GtkPopover*, gpointer window) {
                         const std::string& label = static_cast<PageWindow*>(window)->settings.label;
                         platform->app->events.emit_to(label, label + ":closed", "null");
                     }),
                     &made);
}

// Without a permission, GTK asks for one in the name of this window, which gets none as it isn't in use.
void bring_to_front(GtkWindow* window, std::string permission) {
    if (permission.empty()) permission = ask_to_focus();
    if (!permission.empty()) gtk_window_set_startup_id(window, permission.c_str());
    // GTK 4.8 doesn't pass it on to Wayland.
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    GdkDisplay* display = gtk_widget_get_display(GTK_WIDGET(window));
    if (!permission.empty() && GDK_IS_WAYLAND_DISPLAY(display))
        gdk_wayland_display_set_startup_notification_id(display, permission.c_str());
    G_GNUC_END_IGNORE_DEPRECATIONS
    gtk_window_unminimize(window);
    gtk_window_present(window);
}

}  // namespace

// A window that is larger than its display can't be maximised, and its end can't be reached.
void GtkPlatform::follow_displays() {
    platform = this;
    g_signal_connect(gtk_settings_get_default(), "notify::gtk-xft-dpi", G_CALLBACK(set_smallest_sizes),
                     nullptr);
    GListModel* displays = gdk_display_get_monitors(gdk_display_get_default());
    g_signal_connect(displays, "items-changed", G_CALLBACK(on_displays), nullptr);
    on_displays(displays, 0, 0, g_list_model_get_n_items(displays), nullptr);
}

void GtkPlatform::open_window(const WindowSettings& settings) {
    if (find(settings.label)) return act_on_window(settings.label, WindowAction::Focus);
    auto& made = *(windows[settings.label] = std::make_unique<PageWindow>());
    made.settings = settings;
    // A popover needs the main page, whose process it shares.
    const PageWindow* main = settings.popover ? find("main") : nullptr;
    made.view = new_view(settings, main ? main->view : nullptr);
    made.pictures = new_pictures();
    set_pictures_color(made.pictures, settings.color);
    made.overlay = gtk_overlay_new();
    gtk_overlay_set_child(GTK_OVERLAY(made.overlay), widget_of(made.pictures));
    gtk_overlay_add_overlay(GTK_OVERLAY(made.overlay), GTK_WIDGET(made.view));
    made.contents = gtk_widget_paintable_new(made.overlay);
    made.page_contents = gtk_widget_paintable_new(GTK_WIDGET(made.view));
    g_signal_connect_swapped(made.page_contents, "invalidate-contents", G_CALLBACK(on_page_repainted),
                             made.pictures);
    g_signal_connect(made.view, "web-process-terminated", G_CALLBACK(on_page_ended), &made);
    g_signal_connect(made.view, "notify::uri", G_CALLBACK(on_address), &made);
    g_signal_connect(made.view, "load-changed", G_CALLBACK(on_load_changed), &made);
    accept_files(*this, made);
    // Popovers share the main page's process, and whoever captures an unseen page notices by itself if it
    // hangs.
    if (!settings.popover && !settings.unseen) made.pulse = g_timeout_add_seconds(pulse, on_pulse, &made);
    if (!main) load_page(made);
    settings.popover ? build_popover(made) : build_window(made);
}

void GtkPlatform::close_window(const std::string& label) {
    const auto at = windows.find(label);
    if (at == windows.end()) return;
    const std::unique_ptr<PageWindow> window = std::move(at->second);
    windows.erase(at);
    g_signal_handlers_disconnect_by_data(window->view, window.get());
    if (window->pulse) g_source_remove(window->pulse);
    g_clear_object(&window->contents);
    g_clear_object(&window->page_contents);
    if (window->settings.popover) {
        if (gtk_widget_get_parent(window->shell)) gtk_widget_unparent(window->shell);
        g_object_unref(window->shell);
    } else {
        gtk_window_destroy(window->window());
    }
    host.closed(label);
}

PageWindow* GtkPlatform::find(const std::string& label) const {
    const auto at = windows.find(label);
    return at == windows.end() ? nullptr : at->second.get();
}

std::vector<std::string> GtkPlatform::window_labels() const {
    std::vector<std::string> labels;
    for (const auto& [label, window] : windows) labels.push_back(label);
    return labels;
}

std::optional<WindowState> GtkPlatform::window_state(const std::string& label) const {
    const PageWindow* window = find(label);
    if (!window) return {};
    GtkWidget* view = GTK_WIDGET(window->view);
    gboolean dark = false;
    g_object_get(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", &dark, nullptr);
    WindowState state = {.title = window->settings.title,
                         .page = window->settings.page,
                         .width = int(gtk_widget_get_width(view) / page_scale()),
                         .height = int(gtk_widget_get_height(view) / page_scale()),
                         .color = pictures_color(window->pictures),
                         .scale = double(gtk_widget_get_scale_factor(view)),
                         .dark = bool(dark),
                         .visible = bool(gtk_widget_get_mapped(window->shell))};
    if (GtkWindow* shell = window->window()) {
        gtk_window_get_default_size(shell, &state.outer_width, &state.outer_height);
        state.focused = gtk_window_is_active(shell);
        state.maximized = state.visible ? gtk_window_is_maximized(shell) : window->settings.maximized;
        state.fullscreen = gtk_window_is_fullscreen(shell);
    }
    return state;
}

void GtkPlatform::act_on_window(const std::string& label, WindowAction action) {
    PageWindow* window = find(label);
    if (!window) return;
    GtkWindow* shell = window->window();
    if (!shell) {
        if (action == WindowAction::Hide) gtk_popover_popdown(GTK_POPOVER(window->shell));
        if (action == WindowAction::Show && gtk_widget_get_parent(window->shell)) {
            gtk_popover_popup(GTK_POPOVER(window->shell));
        }
        if (action != WindowAction::Hide) gtk_widget_grab_focus(GTK_WIDGET(window->view));
        return;
    }
    switch (action) {
        case WindowAction::Show:
            return gtk_widget_set_visible(window->shell, true);
        case WindowAction::Hide:
            if (!gtk_widget_get_visible(window->shell)) return;
            window->settings.maximized = gtk_window_is_maximized(shell);
            gtk_widget_set_visible(window->shell, false);
            return gtk_window_unmaximize(shell);  // until `on_map`
        case WindowAction::Focus:
            return bring_to_front(shell, std::exchange(permission_, {}));
        case WindowAction::LeaveFullscreen:
            return gtk_window_unfullscreen(shell);
        case WindowAction::ToggleMaximized:
            return gtk_window_is_maximized(shell) ? gtk_window_unmaximize(shell) : gtk_window_maximize(shell);
    }
}

void GtkPlatform::resize_window(const std::string& label, int width, int height) {
    const PageWindow* window = find(label);
    if (!window) return;
    width = std::clamp(int(std::ceil(width * page_scale())), 1, 8192);
    height = std::clamp(int(std::ceil(height * page_scale())), 1, 8192);
    if (window->settings.popover) return gtk_widget_set_size_request(window->overlay, width, height);
    gtk_window_set_default_size(window->window(), width, height);
}

void GtkPlatform::place_popover(const std::string& label, const std::string& owner, int x, int y) {
    const PageWindow *window = find(label), *above = find(owner);
    if (!window || !window->settings.popover) return;
    GtkWidget* parent = gtk_widget_get_parent(window->shell);
    if (above && !above->settings.popover && parent != above->overlay) {
        if (parent) gtk_widget_unparent(window->shell);
        gtk_widget_set_parent(window->shell, above->overlay);
    }
    const GdkRectangle point = {int(x * page_scale()), int(y * page_scale()), 1, 1};
    gtk_popover_set_pointing_to(GTK_POPOVER(window->shell), &point);
}

void GtkPlatform::set_background(const std::string& label, uint32_t rgb) {
    if (const PageWindow* window = find(label)) set_pictures_color(window->pictures, rgb);
}

void outlive_monitors(GtkWidget* shell) {
    g_signal_connect(shell, "realize", G_CALLBACK(on_realized), nullptr);
}

double page_scale() {
    int dots = 0;  // 1024 times the dots per inch
    g_object_get(gtk_settings_get_default(), "gtk-xft-dpi", &dots, nullptr);
    return dots > 0 ? dots / 1024.0 / 96 : 1;
}

void GtkPlatform::place_picture(const Channel& channel, const Place& frame, const Place& clip) {
    const auto in_window = [](Place place) {
        for (float& length : place) length *= float(page_scale());
        return place;
    };
    if (const PageWindow* window = find(channel.window))
        put_picture(*window, channel.number, in_window(frame), in_window(clip));
}

void GtkPlatform::put_picture(const PageWindow& window, uint64_t channel, const Place& frame,
                              const Place& clip) {
    const auto rectangle = [](const Place& place) {
        return graphene_rect_t{{place[0], place[1]}, {place[2], place[3]}};
    };
    app::place_picture(window.pictures, channel, rectangle(frame), rectangle(clip));
    // In case nothing changed in the page itself.
    g_timeout_add_full(
        G_PRIORITY_DEFAULT, 100,
        [](gpointer pictures) -> gboolean {
            on_page_repainted(static_cast<Pictures*>(pictures));
            return G_SOURCE_REMOVE;
        },
        g_object_ref(window.pictures), g_object_unref);
}

void GtkPlatform::remove_picture(const Channel& channel) {
    if (const PageWindow* window = find(channel.window))
        app::remove_picture(window->pictures, channel.number);
}

}  // namespace app
