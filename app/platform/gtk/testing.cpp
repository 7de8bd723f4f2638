/*
 * Lets tests use the program's windows: run scripts in a page, press keys, move the pointer, copy
 * files and learn when pictures were shown. Requests that need an answer from GTK are passed to
 * the main thread with `ask_main`, along with a time limit and the error to return when it is
 * over. Keys and pointer steps are real input from xdotool. It needs an X display, and `find_page`
 * first tells it the window and where the page begins.
 */
#include "platform/testing.h"

#include <gdk/x11/gdkx.h>
#include <jsc/jsc.h>

#include "base/message.h"
#include "base/process/process.h"
#include "platform/gtk/platform.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

using Text = Result<std::string, std::string>;
using GiveText = std::function<void(Text)>;

// Shared by two callbacks. `on_left` may answer early but leaves it alone; `on_script_end` deletes
// it, so it must run for every script that was started.
struct RunningScript {
    GiveText give;  // only takes the first answer
    gulong leaving = 0;
};

// When a page is left, its script may never answer.
void on_left(WebKitWebView*, WebKitLoadEvent event, gpointer script) {
    if (event == WEBKIT_LOAD_COMMITTED)
        static_cast<RunningScript*>(script)->give(fail(std::string("the page was left")));
}

void on_script_end(GObject* view, GAsyncResult* result, gpointer data) {
    const std::unique_ptr<RunningScript> script(static_cast<RunningScript*>(data));
    // The handler's data is deleted at the end of this function, so it must not be called any
    // more.
    g_signal_handler_disconnect(view, script->leaving);
    GError* error = nullptr;
    JSCValue* value =
        webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, &error);
    if (!value) {
        script->give(fail(std::string(error->message)));
        return g_error_free(error);
    }
    // The script has already turned its result into JSON, so this is that text unchanged.
    char* text = jsc_value_to_string(value);
    script->give(std::string(text));
    g_free(text);
    g_object_unref(value);
}

// Gives null if there is no platform or one of another kind, such as in a test without windows.
GtkPlatform* windows_of(App& app) {
    return dynamic_cast<GtkPlatform*>(app.state.find<Platform>().get());
}

// Where a window's page begins in the picture of that window.
struct PageOrigin {
    std::string window_id;
    double x = 0, y = 0, scale = 1;
};

Result<PageOrigin, std::string> find_page(App& app, const std::string& label) {
    GtkPlatform* platform = windows_of(app);
    if (!platform) return fail(std::string("there are no windows"));
    using Found = Result<PageOrigin, std::string>;
    // Captures copies, as it may still run after the time limit, when the caller's variables are
    // gone.
    const auto look = [platform, label](std::function<void(Found)> give) {
        const PageWindow* window = platform->find(label);
        GtkNative* native = window ? gtk_widget_get_native(GTK_WIDGET(window->view)) : nullptr;
        GdkSurface* surface = native ? gtk_native_get_surface(native) : nullptr;
        // xdotool finds windows by their X number, which a Wayland surface doesn't have.
        if (!surface || !GDK_IS_X11_SURFACE(surface))
            return give(fail(fill("window {} isn't on an X display", label)));
        PageOrigin origin = {.window_id = std::to_string(gdk_x11_surface_get_xid(surface)),
                             .scale = double(gdk_surface_get_scale_factor(surface))};
        double x = 0, y = 0;
        // The surface also contains the window's shadow, which GTK's widget coordinates leave out.
        // If the shadow takes 20 on each side and the page lies 40 below the window's top, the
        // page begins at 20, 60.
        gtk_native_get_surface_transform(native, &x, &y);
        gtk_widget_translate_coordinates(GTK_WIDGET(window->view), GTK_WIDGET(native), x, y, &origin.x,
                                         &origin.y);
        give(origin);
    };
    return platform->ask_main<Found>(look, 10s, fail(std::string("the program doesn't answer")));
}

// Fails both when xdotool can't be run and when it reports a failure itself.
Result<void, std::string> run_xdotool(std::vector<std::string> arguments) {
    const auto run = run_child({.program = "xdotool", .arguments = std::move(arguments), .time_limit = 10s});
    if (!run) return fail("xdotool: " + run.error().message());
    if (!run->exit.succeeded()) return fail("xdotool: " + run->exit.error_text);
    return {};
}

}  // namespace

Text run_script(App& app, const std::string& label, const std::string& text) {
    GtkPlatform* platform = windows_of(app);
    if (!platform) return fail(std::string("there are no windows"));
    const auto run = [platform, label, text](GiveText give) {
        const PageWindow* window = platform->find(label);
        if (!window) return give(fail(fill("window {} not found", label)));
        auto* script = new RunningScript{std::move(give)};
        script->leaving = g_signal_connect(window->view, "load-changed", G_CALLBACK(on_left), script);
        GVariantDict arguments;
        g_variant_dict_init(&arguments, nullptr);
        g_variant_dict_insert(&arguments, "text", "s", text.c_str());
        // The text is passed as an argument, so its quotes need no escaping. The indirect `eval`
        // runs it in the global scope, and a promise is awaited. So `1 + 1` gives 2, and
        // `undefined`, for which JSON has no text, gives null.
        webkit_web_view_call_async_javascript_function(
            window->view, "return JSON.stringify(await (0, eval)(text)) ?? 'null'", -1,
            g_variant_dict_end(&arguments), nullptr, nullptr, nullptr, on_script_end, script);
    };
    return platform->ask_main<Text>(run, 60s, fail(std::string("the script didn't end")));
}

Result<void, std::string> press_keys(App& app, const std::string& label, const std::string& keys) {
    const PageOrigin origin = TRY(find_page(app, label));
    // Waits until the window has the focus, as the keys would otherwise go to another one.
    std::vector<std::string> arguments = {"windowfocus", "--sync", origin.window_id, "key"};
    for (size_t at = 0; at < keys.size();) {
        // Cuts at spaces: "ctrl+a  Return" gives "ctrl+a" and "Return", and the empty piece
        // between the two spaces is skipped. After the last key nothing is found, and the size of
        // the text serves as the end.
        const size_t end = std::min(keys.find(' ', at), keys.size());
        if (end > at) arguments.push_back(keys.substr(at, end - at));
        at = end + 1;
    }
    return run_xdotool(std::move(arguments));
}

// All steps go into a single run of xdotool, which may take 10 seconds. The pauses alone would use
// that up at 500 steps.
Result<void, std::string> move_pointer(App& app, const std::string& label,
                                       const std::vector<PointerStep>& steps) {
    const PageOrigin origin = TRY(find_page(app, label));
    // The page's zoom applies only to the place within it, the screen's scale to everything. With
    // a beginning of 20, a place of 100, a zoom of 1.5 and a scale of 2, this is (20 + 150) * 2 =
    // 340.
    const auto pixels = [&](double begin, double at) {
        return std::to_string(std::lround((begin + at * page_scale()) * origin.scale));
    };
    std::vector<std::string> arguments;
    for (const PointerStep& step : steps) {
        arguments.insert(arguments.end(), {"mousemove", "--window", origin.window_id,
                                           pixels(origin.x, step.x), pixels(origin.y, step.y)});
        // Any other action only moves the pointer.
        if (step.action == "down") arguments.insert(arguments.end(), {"mousedown", "1"});
        if (step.action == "up") arguments.insert(arguments.end(), {"mouseup", "1"});
        arguments.insert(arguments.end(), {"sleep", "0.02"});  // so that the page notices each of them
    }
    return run_xdotool(std::move(arguments));
}

Result<void, std::string> copy_files(App& app, const std::vector<std::filesystem::path>& files) {
    if (!windows_of(app)) return fail(std::string("there are no windows"));
    const auto copy = [files](std::function<void(Result<void, std::string>)> give) {
        GSList* list = nullptr;
        for (const auto& file : files) list = g_slist_append(list, g_file_new_for_path(file.c_str()));
        GdkFileList* copied = gdk_file_list_new_from_list(list);
        gdk_clipboard_set(gdk_display_get_clipboard(gdk_display_get_default()), GDK_TYPE_FILE_LIST, copied);
        // The clipboard has its own copy, and so the list and its files can be released too.
        g_boxed_free(GDK_TYPE_FILE_LIST, copied);
        g_slist_free_full(list, g_object_unref);
        give({});
    };
    return windows_of(app)->ask_main<Result<void, std::string>>(copy, 10s, fail(std::string("no answer")));
}

// Only sends the signal that GDK gives when a window leaves a monitor, with null as the monitor.
// The display itself doesn't change.
Result<void, std::string> lose_monitor(App& app, const std::string& label) {
    // Needed only for its error: the function below uses the window without checking that it
    // exists.
    std::ignore = TRY(find_page(app, label));
    windows_of(app)->on_main([&app, label] {
        GtkNative* native = GTK_NATIVE(windows_of(app)->find(label)->shell);
        g_signal_emit_by_name(gtk_native_get_surface(native), "leave-monitor", nullptr);
    });
    return {};
}

namespace {
// Guards the times, which are written while GTK paints and may be fetched from the test's thread.
// The count below is used only while painting and needs no lock.
std::mutex shown_lock;
std::vector<double> shown;
uint64_t noted = 0;
}  // namespace

// Call it before the window is realized. The frame clock doesn't exist earlier, so it is connected
// in the "realize" handler, which wouldn't run for a window that is already shown.
void watch_pictures(App& app, const std::string& label) {
    GtkPlatform* platform = windows_of(app);
    const PageWindow* window = platform ? platform->find(label) : nullptr;
    if (!window) return;
    const auto on_painted = +[](GdkFrameClock*, gpointer pictures) {
        const uint64_t drawn = drawn_pictures(static_cast<Pictures*>(pictures));
        // The clock also ticks when other parts of the window are painted. Counts of 1, 1 and 2
        // therefore give two times, not three.
        if (std::exchange(noted, drawn) == drawn) return;
        // Milliseconds since 1970, like `Date.now()` in a page, so that both can be compared.
        const std::chrono::duration<double, std::milli> now =
            std::chrono::system_clock::now().time_since_epoch();
        std::lock_guard guard(shown_lock);
        shown.push_back(now.count());
    };
    const auto watch = [](GtkWidget* pictures, gpointer on_painted) {
        // The connection ends with the widget, which the callback would otherwise use after its
        // end.
        g_signal_connect_object(gtk_widget_get_frame_clock(pictures), "after-paint", GCallback(on_painted),
                                pictures, G_CONNECT_DEFAULT);
    };
    g_signal_connect(widget_of(window->pictures), "realize", GCallback(+watch), gpointer(on_painted));
}

// Also empties the list, so each call returns only what was shown since the one before.
std::vector<double> shown_pictures() {
    std::lock_guard guard(shown_lock);
    return std::exchange(shown, {});
}

}  // namespace app
