// The main loop, dialogs, and pictures of windows.
#include "platform/gtk/platform.h"

#include <epoxy/gl.h>
#include <gdk/wayland/gdkwayland.h>
#include <gdk/x11/gdkx.h>
#include <glib-unix.h>

#include <chrono>
#include <clocale>
#include <semaphore>
#include <thread>

#include "base/message.h"
#include "platform/gtk/clipboard.h"
#include "platform/gtk/page_memory.h"
#include "platform/gtk/replaced_text.h"
#include "platform/gtk/returned_keys.h"
#include "platform/gtk/secrets.h"
#include "platform/gtk/session.h"
#include "platform/render_windows.h"
#include "system/tools.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// Asks GL itself, since a virtual machine can have a card's device and still draw without one.
bool has_graphics_card(GdkDisplay* display) {
    // If there is no context, or it can't be realized, the name stays empty and the answer is no.
    GdkGLContext* context = gdk_display_create_gl_context(display, nullptr);
    if (!context) return false;
    std::string renderer;
    if (gdk_gl_context_realize(context, nullptr)) {
        // glGetString only answers for the context that is current on this thread.
        gdk_gl_context_make_current(context);
        if (const auto* name = reinterpret_cast<const char*>(glGetString(GL_RENDERER))) renderer = name;
        gdk_gl_context_clear_current();
    }
    g_object_unref(context);
    const auto is_named = [&](std::string_view name) { return renderer.contains(name); };
    // These are the names of Mesa's renderers that draw on the processor. The name can be followed
    // by details, as in "llvmpipe (LLVM ...)", hence the search within the text.
    return !renderer.empty() && !is_named("llvmpipe") && !is_named("softpipe") &&
           !is_named("Software Rasterizer");
}

// GTK, and much else, would wait for ever for a bus that accepts connections and never answers.
void leave_silent_bus() {
    // The connection is made here while a second thread cancels it after ten seconds.
    GCancellable* patience = g_cancellable_new();
    std::binary_semaphore answered(0);
    std::thread watch([&] {
        if (!answered.try_acquire_for(10s)) g_cancellable_cancel(patience);
    });
    // The reference is kept on purpose, so that later requests for the session bus get this same
    // connection.
    g_bus_get_sync(G_BUS_TYPE_SESSION, patience, nullptr);  // stays open
    // Wakes the other thread at once, so a bus that answers costs no waiting.
    answered.release();
    watch.join();
    // Only read after the join, when the other thread can no longer cancel. GLib knows no
    // transport of this name, so later attempts to connect fail at once instead of waiting. A bus
    // that refuses the connection by itself leaves the address as it was.
    if (g_cancellable_is_cancelled(patience)) setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", true);
    g_object_unref(patience);
}

}  // namespace

std::shared_ptr<Platform> create_gtk_platform() {
    // Numbers in files and messages must never depend on the desktop's language.
    std::setlocale(LC_ALL, "");
    // Must follow the line above, which sets all categories, this one included. With a German
    // desktop, 1.5 would otherwise be written as "1,5".
    std::setlocale(LC_NUMERIC, "C");
    // Must come before GTK starts, since it would set the locale again and undo the line above.
    gtk_disable_setlocale();
    // Desktops use this name to find the program's entry and icon.
    const std::string name(app_identifier);
    g_set_prgname(name.c_str());
    // Must come before GTK starts, so that it already finds the changed address.
    leave_silent_bus();
    if (!gtk_init_check()) return nullptr;
    // GTK's inspector would open with Ctrl+Shift+D, which splits layers.
    GTK_WINDOW_CLASS(g_type_class_ref(GTK_TYPE_WINDOW))->enable_debugging =
        [](GtkWindow*, gboolean) -> gboolean { return false; };
    take_returned_keys();
    let_text_be_replaced();
    GdkDisplay* display = gdk_display_get_default();
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    if (GDK_IS_X11_DISPLAY(display)) gdk_x11_display_set_program_class(display, name.c_str());
    G_GNUC_END_IGNORE_DEPRECATIONS
    // Cut films are painted from `<video>`s outside the page's layout, which WebKitGTK 2.54 would never play.
    setenv("WEBKIT_GST_ALLOW_PLAYBACK_OF_INVISIBLE_VIDEOS", "1", false);
    // Without a card, the processor paints pages' tiles and videos faster than GL does, with the same pixels.
    if (!has_graphics_card(display))
        for (const char* name : {"WEBKIT_SKIA_ENABLE_CPU_RENDERING", "WEBKIT_GST_DISABLE_GL_SINK"})
            setenv(name, "1", false);
    // The variables must be set by now, since the processes of web views inherit them when they
    // start. Values that were set outside the program are kept.
    return std::make_shared<GtkPlatform>();
}

// On whichever thread `feed` calls this, the messages are delivered on the main one.
GtkPlatform::GtkPlatform() : feed([this] { on_main([this] { deliver_messages(); }); }) {}

// Returns only after exit() was called, with the code given there. The services, the pages'
// message feed and the schemes are set up before the host starts, because it may open windows that
// need them.
int GtkPlatform::run(App& application, PageHost page_host) {
    app = &application;
    app->state.manage(create_secret_service());
    app->state.manage(create_gtk_clipboard([this](std::function<void()> work) { on_main(std::move(work)); }));
    host = std::move(page_host);
    app->events.set_pages([this](PageMessage message) { feed.push(std::move(message)); });
    register_schemes();
    GtkCssProvider* style = gtk_css_provider_new();
    gtk_css_provider_load_from_data(style,
                                    "popover.page > contents { padding: 0; border: none; box-shadow: none;"
                                    " background: transparent; }",
                                    -1);
    gtk_style_context_add_provider_for_display(gdk_display_get_default(), GTK_STYLE_PROVIDER(style),
                                               GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    // The display keeps its own reference to the style.
    g_object_unref(style);
    // The second signal ends the program even if work is lost, since there may be nobody to decide.
    const auto on_signal = [](gpointer self) -> gboolean {
        const auto& quit = static_cast<GtkPlatform*>(self)->host.quit;
        return quit(), quit(), G_SOURCE_CONTINUE;
    };
    // GLib calls the handler from the main loop and not within the signal, so it may do ordinary
    // work. It stays installed for further signals.
    for (int signal : {SIGTERM, SIGINT, SIGHUP}) g_unix_signal_add(signal, on_signal, this);
    if (!is_render_process()) follow_session(host.quit);
    follow_displays();
    follow_pages();
    watch_page_memory();
    // Work that this posts with on_main waits until the loop below runs.
    host.start();
    g_main_loop_run(loop_);
    return exit_code_;
}

void GtkPlatform::exit(int code) {
    // Posted even from the main thread: quitting a loop that doesn't run yet would have no effect,
    // so a call during the start would be lost.
    on_main([this, code] {
        exit_code_ = code;
        g_main_loop_quit(loop_);
    });
}

// Idle priority would wait until there is nothing left to paint.
void GtkPlatform::on_main(std::function<void()> work) {
    using Work = std::function<void()>;
    // Runs the work once, from the main loop and never within the call to on_main, even on the
    // main thread. Work of equal priority runs in the order in which it was posted.
    const auto run = [](gpointer work) -> gboolean { return (*static_cast<Work*>(work))(), G_SOURCE_REMOVE; };
    // GLib calls this when it drops the source, so the work is freed whether or not it ran.
    const auto release = [](gpointer work) { delete static_cast<Work*>(work); };
    g_idle_add_full(G_PRIORITY_DEFAULT, run, new Work(std::move(work)), release);
}

// ---- Files and addresses

namespace {

void add_filters(GtkFileChooser* chooser, const std::vector<FileFilter>& filters) {
    for (const FileFilter& filter : filters) {
        GtkFileFilter* made = gtk_file_filter_new();
        gtk_file_filter_set_name(made, filter.name.c_str());
        // Extensions come without a dot and match in any case: "png" also accepts "a.PNG".
        for (const std::string& extension : filter.extensions)
            gtk_file_filter_add_suffix(made, extension.c_str());
        // A filter without rules would match no file.
        if (filter.extensions.empty()) gtk_file_filter_add_pattern(made, "*");
        gtk_file_chooser_add_filter(chooser, made);
        // The chooser holds its own reference.
        g_object_unref(made);
    }
}

using GiveFiles = std::function<void(std::vector<fs::path>)>;

// Owns `data` and releases the dialog, so it must run once for each dialog. Any answer but
// acceptance gives an empty list.
void on_response(GtkNativeDialog* dialog, int response, gpointer data) {
    const std::unique_ptr<GiveFiles> give(static_cast<GiveFiles*>(data));
    std::vector<fs::path> files;
    if (response == GTK_RESPONSE_ACCEPT) {
        GListModel* list = gtk_file_chooser_get_files(GTK_FILE_CHOOSER(dialog));
        for (guint i = 0; i < g_list_model_get_n_items(list); ++i) {
            // The list hands out a new reference for each item, which is released below.
            auto* file = G_FILE(g_list_model_get_item(list, i));
            char* path = g_file_get_path(file);
            files.emplace_back(path ? path : "");  // empty if the file is on another machine
            g_free(path);
            g_object_unref(file);
        }
        g_object_unref(list);
    }
    g_object_unref(dialog);
    (*give)(std::move(files));
}

// Skips folders that are empty paths, don't exist or can't be read, and ends with the home folder.
fs::path first_folder(std::initializer_list<fs::path> folders) {
    std::error_code error;
    for (const fs::path& folder : folders) {
        if (fs::is_directory(folder, error)) return folder;
    }
    return g_get_home_dir();
}

}  // namespace

std::vector<fs::path> GtkPlatform::show_file_dialog(const FileQuestion& question) {
    // Returns as soon as the dialog is open; the answer comes later through `give`. So the
    // question is copied here and again into `take`.
    const auto show = [this, question](GiveFiles give) {
        // Indexed by the question's kind, so the order must match that of the enumeration.
        constexpr GtkFileChooserAction actions[] = {
            GTK_FILE_CHOOSER_ACTION_OPEN, GTK_FILE_CHOOSER_ACTION_OPEN, GTK_FILE_CHOOSER_ACTION_SAVE,
            GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER};
        // May be null, for example if the window has closed; the dialog then has no parent.
        const PageWindow* window = find(question.window);
        GtkFileChooserNative* dialog = gtk_file_chooser_native_new(
            question.title.empty() ? nullptr : question.title.c_str(), window ? window->window() : nullptr,
            actions[question.kind], nullptr, nullptr);
        GtkFileChooser* chooser = GTK_FILE_CHOOSER(dialog);
        add_filters(chooser, question.filters);
        gtk_file_chooser_set_select_multiple(chooser, question.kind == FileQuestion::OpenMany);
        if (question.kind == FileQuestion::Save)
            gtk_file_chooser_set_current_name(chooser, question.name.c_str());
        // Prefers the folder of the question to the one remembered from an earlier dialog.
        GFile* start = g_file_new_for_path(first_folder({question.folder, folder()}).c_str());
        gtk_file_chooser_set_current_folder(chooser, start, nullptr);
        g_object_unref(start);
        gtk_native_dialog_set_modal(GTK_NATIVE_DIALOG(dialog), true);
        // Remembers where a file was chosen. Cancelling, or choosing a folder, leaves the
        // remembered one as it is.
        GiveFiles take = [this, question, give = std::move(give)](std::vector<fs::path> files) {
            if (question.kind != FileQuestion::Folder && !files.empty()) set_folder(files[0].parent_path());
            give(std::move(files));
        };
        // on_response deletes this copy.
        g_signal_connect(dialog, "response", G_CALLBACK(on_response), new GiveFiles(std::move(take)));
        gtk_native_dialog_show(GTK_NATIVE_DIALOG(dialog));
    };
    // The long limit leaves people time to decide.
    return ask_main<std::vector<fs::path>>(show, std::chrono::hours(24), {});
}

namespace {

// Returns a new reference, which the caller must release.
GAppLaunchContext* launch_context() {
    return G_APP_LAUNCH_CONTEXT(gdk_display_get_app_launch_context(gdk_display_get_default()));
}

}  // namespace

// Under Wayland a program can't raise its own window; it needs a token that the focused program
// requested. Returns that token for another program, or an empty text on other displays or if none
// was given. Uses GDK, so it must run on the main thread.
std::string ask_to_focus() {
    if (!GDK_IS_WAYLAND_DISPLAY(gdk_display_get_default())) return {};
    GAppLaunchContext* context = launch_context();
    // Never started: the request for a token just needs some program to name.
    GAppInfo* any = g_app_info_create_from_commandline("any", nullptr, G_APP_INFO_CREATE_NONE, nullptr);
    char* permission = g_app_launch_context_get_startup_notify_id(context, any, nullptr);
    const std::string text = permission ? permission : "";
    g_free(permission);
    g_object_unref(any);
    g_object_unref(context);
    return text;
}

Result<void, std::string> GtkPlatform::open_external(const std::string& address) {
    using Opened = Result<void, std::string>;
    const auto open = [address](std::function<void(Opened)> give) {
        // File names may contain characters with a meaning in addresses.
        char* file =
            address.starts_with('/') ? g_filename_to_uri(address.c_str(), nullptr, nullptr) : nullptr;
        GError* error = nullptr;
        GAppLaunchContext* context = launch_context();
        g_app_info_launch_default_for_uri(file ? file : address.c_str(), context, &error);
        g_object_unref(context);
        g_free(file);
        // Copies the message, since the error is freed right after.
        give(error ? Opened(fail(std::string(error->message))) : Opened());
        g_clear_error(&error);
    };
    return ask_main<Opened>(open, 10s, fail(std::string("the program doesn't answer")));
}

// Selects the file in the file manager if possible; otherwise shows its folder.
Result<void, std::string> GtkPlatform::reveal(const fs::path& file) {
    // Only the token needs the main thread. The call to the file manager below blocks, so it is
    // made on the caller's thread.
    const auto ask = [](std::function<void(std::string)> give) { give(ask_to_focus()); };
    // Without an answer the token is empty, and the file manager is asked all the same.
    const std::string permission = ask_main<std::string>(ask, 10s, {});
    GFile* target = g_file_new_for_path(file.c_str());
    char* address = g_file_get_uri(target);
    g_object_unref(target);
    // The format "^as" below expects an array that ends with null.
    const char* addresses[] = {address, nullptr};
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    // Stays null if there is no bus, no file manager offers this service or none answers within
    // five seconds. Each of these leads to the folder being opened instead.
    GVariant* reply =
        bus ? g_dbus_connection_call_sync(bus, "org.freedesktop.FileManager1",
                                          "/org/freedesktop/FileManager1", "org.freedesktop.FileManager1",
                                          "ShowItems", g_variant_new("(^ass)", addresses, permission.c_str()),
                                          nullptr, G_DBUS_CALL_FLAGS_NONE, 5000, nullptr, nullptr)
            : nullptr;
    g_free(address);
    g_clear_object(&bus);
    if (reply) return g_variant_unref(reply), Result<void, std::string>();
    return open_external(file.parent_path());
}

// ---- Pictures of windows

namespace {

// Returns nothing until the window was painted.
std::optional<std::string> draw_png(const PageWindow& window) {
    // Sizes are in logical units, so a window of 800 x 600 at a scale of 2 gives a picture of 1600
    // x 1200 pixels.
    const int scale = gtk_widget_get_scale_factor(window.overlay);
    const int width = gtk_widget_get_width(window.overlay), height = gtk_widget_get_height(window.overlay);
    GtkSnapshot* snapshot = gtk_snapshot_new();
    // Records the drawing instructions instead of reading the screen, so other windows in front
    // don't appear in the picture.
    gdk_paintable_snapshot(window.contents, snapshot, width, height);
    GskRenderNode* node = gtk_snapshot_free_to_node(snapshot);
    if (!node) return {};
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width * scale, height * scale);
    // Lets the node draw in logical units while the surface keeps its full resolution.
    cairo_surface_set_device_scale(surface, scale, scale);
    cairo_t* context = cairo_create(surface);
    gsk_render_node_draw(node, context);
    cairo_destroy(context);
    gsk_render_node_unref(node);
    std::string png;
    cairo_surface_write_to_png_stream(
        surface,
        [](void* png, const unsigned char* bytes, unsigned size) {
            // Cairo delivers the file in pieces, which are joined here.
            static_cast<std::string*>(png)->append(reinterpret_cast<const char*>(bytes), size);
            return CAIRO_STATUS_SUCCESS;
        },
        &png);
    cairo_surface_destroy(surface);
    return png;
}

}  // namespace

Result<std::string, std::string> GtkPlatform::capture_window(const std::string& label) {
    using Png = Result<std::string, std::string>;
    // The window is looked up on the main thread, where it can't disappear while it is drawn.
    const auto draw = [this, label](std::function<void(Png)> give) {
        const PageWindow* window = find(label);
        if (!window) return give(fail(fill("window {} not found", label)));
        const auto png = draw_png(*window);
        // A window that exists but hasn't painted yet gives an error of its own, so the caller can
        // tell it from a wrong label.
        give(png ? Png(*png) : Png(fail(std::string("window isn't shown"))));
    };
    return ask_main<Png>(draw, 10s, fail(std::string("window didn't answer")));
}

}  // namespace app
