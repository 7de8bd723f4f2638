// Loads pages, answers their requests and sends them messages.
#include <libsoup/soup.h>
#include <sys/random.h>

#include "base/json/write.h"
#include "platform/asset_store.h"
#include "platform/gtk/platform.h"
#include "platform/render_windows.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

// ---- Requests

// A secret that only our own pages know.
std::string make_page_key() {
    uint8_t bytes[16];
    // With flag 0 the call waits until the system has gathered enough randomness. A failure
    // returns -1, which as an unsigned number differs from 16 too, so no key is ever made from
    // unfilled bytes.
    if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes) std::abort();
    std::string key;
    // The high half comes first: the byte 0x3f adds "3f", so the 16 bytes give 32 characters.
    for (uint8_t byte : bytes) key += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return key;
}
// The key is made at the first call and stays the same until the program ends, so the one that
// `put_host` gives to a page still matches when `on_request` compares it.
const std::string& page_key() {
    static const std::string key = make_page_key();
    return key;
}

// The text moves to the heap before its address is taken, because a short string keeps its
// characters within the object itself. The bytes point into that object, which is deleted with
// their last reference.
GBytes* bytes_of(std::string text) {
    auto* kept = new std::string(std::move(text));
    return g_bytes_new_with_free_func(
        kept->data(), kept->size(), [](gpointer text) { delete static_cast<std::string*>(text); }, kept);
}

void respond(WebKitURISchemeRequest* request, WebReply reply) {
    GBytes* bytes = bytes_of(reply.body.joined());
    // Taken from the joined bytes, so that WebKit knows the length in advance. An empty body gives
    // 0, whereas -1 would mean an unknown length.
    const gssize size = gssize(g_bytes_get_size(bytes));
    GInputStream* stream = g_memory_input_stream_new_from_bytes(bytes);
    WebKitURISchemeResponse* response = webkit_uri_scheme_response_new(stream, size);
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    soup_message_headers_append(headers, "Content-Type", reply.body.type.c_str());
    for (const auto& [name, value] : reply.headers)
        soup_message_headers_append(headers, name.c_str(), value.c_str());
    webkit_uri_scheme_response_set_content_type(response, reply.body.type.c_str());
    webkit_uri_scheme_response_set_status(response, guint(reply.status), nullptr);
    webkit_uri_scheme_response_set_http_headers(response, headers);  // takes ownership
    webkit_uri_scheme_request_finish_with_response(request, response);
    // These calls only give up our own references. The response holds the stream and the stream
    // holds the bytes for as long as WebKit still reads them.
    g_object_unref(response);
    g_object_unref(stream);
    g_bytes_unref(bytes);
}

// The body stays empty, so a page learns the reason from the status alone: 403 if the sender may
// not ask, 404 if there is nothing at the path.
WebReply refuse(int status) {
    return {.status = status, .body = {.type = "text/plain"}};
}

// A missing header gives no value, while an empty one gives an empty string. So a request without
// `x-key` can't equal the page key, whatever that is. The value is copied, since the pointer
// belongs to the request's headers.
std::optional<std::string> header_of(WebKitURISchemeRequest* request, const char* name) {
    const char* value =
        soup_message_headers_get_one(webkit_uri_scheme_request_get_http_headers(request), name);
    return value ? std::optional<std::string>(value) : std::nullopt;
}

// If the body exceeds the limit, nothing of it is kept.
void read_body(WebKitURISchemeRequest* request, uint64_t limit, Upload& upload) {
    GInputStream* stream = webkit_uri_scheme_request_get_http_body(request);
    // A request without a body has no stream, and the upload then stays as it was.
    if (!stream) return;
    constexpr size_t step = 1 << 20;
    // A read fills its whole step of 1 MiB unless the body ends, so a smaller size ends the loop.
    // A body of 2.5 MiB takes three reads; one of exactly 1 MiB takes two, the second of which
    // gets 0 bytes.
    for (gsize size = step; size == step;) {
        const size_t old = upload.bytes.size();
        // Makes room for a whole step first, as the stream writes straight into the buffer.
        // Afterwards the buffer is cut to what really came.
        upload.bytes.resize(old + step);
        if (!g_input_stream_read_all(stream, upload.bytes.data() + old, step, &size, nullptr, nullptr))
            size = 0;
        upload.bytes.resize(old + size);
        // A body of exactly the limit is accepted. As this is checked after each step, the
        // buffer's size exceeds the limit by at most one step, however much a page sends.
        if (upload.bytes.size() <= limit) continue;
        upload.too_large = true;
        upload.bytes = {};
        break;
    }
    g_object_unref(stream);
}

// The label is attached in `new_view` and belongs to the view, so the pointer is valid only as
// long as the view is. Requests are assigned to a window by the view they come from, not by
// anything they say themselves.
const std::string* label_of(WebKitWebView* view) {
    return view ? static_cast<const std::string*>(g_object_get_data(G_OBJECT(view), "label")) : nullptr;
}

// Returns the part after the prefix.
std::optional<std::string> after(const std::string& path, std::string_view prefix) {
    // No value means another prefix, which differs from an empty rest: for "/ipc/", the path
    // "/ipc/save" gives "save" and "/ipc/" gives an empty string, which still counts as a match.
    if (!path.starts_with(prefix)) return {};
    return path.substr(prefix.size());
}

// Keeps what is needed to answer a request later, perhaps from another thread. It is copied into
// callbacks, and it names the window by its label because the window may be closed before the
// answer comes. `finish` gives up the reference that `run_call` took, so it must run exactly once
// for each request.
struct SchemeCall {
    GtkPlatform& platform;
    WebKitURISchemeRequest* request;
    std::string window;
    // The number of the picture from the `x-picture` header. Without one, bytes go to the page as
    // they are.
    std::optional<uint64_t> picture = {};

    // Must run on the main thread. Pixels for a picture beneath the page go there, and the page gets only
    // their head.
    void finish(Answer<PagePayload> answer) {
        WebReply reply;
        // Errors are JSON like ordinary results, so the status 400 is what tells a page the
        // difference.
        if (!answer) {
            reply = {.status = 400,
                     .body = {.type = "application/json", .head = std::move(answer.error().json)}};
        } else if (auto* json = std::get_if<std::string>(&*answer)) {
            reply.body = {.type = "application/json", .head = std::move(*json)};
        } else {
            reply.body = std::get<PageBytes>(std::move(*answer));
            // Looked up only now, since the window may have been closed in the meantime. Then
            // there is no picture to fill, and the reply is sent unchanged.
            const PageWindow* owner = picture ? platform.find(window) : nullptr;
            if (owner) show_pixels(owner->pictures, *picture, reply.body);
        }
        respond(request, std::move(reply));
        // Gives up the reference from `run_call`. The request must not be used after this.
        g_object_unref(request);
    }
};

// Reads all that is needed from the request first, and then hands it to the host with a callback
// for the answer. The host may call that at once or later, on any thread.
void run_call(GtkPlatform& platform, WebKitURISchemeRequest* request, const std::string& window,
              const std::string& name, void (*hand_over)(const PageHost&, PageRequest)) {
    // A missing type becomes an empty string and therefore counts as JSON. Only a type that begins
    // with "application/octet-stream" marks the body as plain bytes, and the arguments then have a
    // header of their own.
    const std::string type = header_of(request, "content-type").value_or("");
    PageRequest page_request = {
        .name = name,
        .window = window,
        .origin = header_of(request, "origin"),
        .upload = {.bytes = {}, .args = header_of(request, "x-design-args").value_or("")},
        .is_json = !type.starts_with("application/octet-stream"),
        .answer = {}};
    // The limit depends on the name of the call. A body beyond it isn't refused here: the upload
    // is handed over empty with `too_large` set, and the answer is left to the host.
    read_body(request, platform.host.max_body(name), page_request.upload);
    SchemeCall call = {platform, request, window};
    if (const auto picture = header_of(request, "x-picture"))
        call.picture = std::strtoull(picture->c_str(), nullptr, 10);
    // WebKit may drop its own reference once the handler has returned, but the answer can come
    // later. If the callback were never called, the request would stay in memory and the page
    // would wait.
    g_object_ref(request);
    page_request.answer = [call](Answer<PagePayload> answer) mutable {
        // WebKit may be used only from the main thread. An answer from another thread is moved
        // into a task for the main one, along with a copy of the call.
        if (call.platform.is_main()) return call.finish(std::move(answer));
        call.platform.on_main(
            [call, answer = std::move(answer)]() mutable { call.finish(std::move(answer)); });
    };
    hand_over(platform.host, std::move(page_request));
}

// Handles requests to our own scheme.
void on_request(WebKitURISchemeRequest* request, gpointer data) {
    auto& platform = *static_cast<GtkPlatform*>(data);
    // Refused requests count too. `load_popovers` waits until none has come for 500 ms before it
    // loads the popovers.
    platform.last_request = std::chrono::steady_clock::now();
    const std::string* window = label_of(webkit_uri_scheme_request_get_web_view(request));
    const std::string path = webkit_uri_scheme_request_get_path(request);
    const std::string_view method = webkit_uri_scheme_request_get_http_method(request);
    if (!window) return respond(request, refuse(403));
    // Needs no key, because a page's own tags for scripts, styles and images can't add a header to
    // their requests.
    if (method == "GET") return respond(request, platform.host.load(path));
    // The body is read last, because foreign pages can send some that would crash the program.
    if (method != "POST" || header_of(request, "x-key") != page_key()) return respond(request, refuse(403));
    if (const auto name = after(path, "/ipc/")) {
        // A lambda without captures fits the plain function pointer that `run_call` expects. The
        // two kinds of calls thus differ only in the host's function that receives them.
        return run_call(
            platform, request, *window, *name,
            [](const PageHost& host, PageRequest page_request) { host.command(std::move(page_request)); });
    }
    if (const auto name = after(path, "/shell/")) {
        return run_call(
            platform, request, *window, *name,
            [](const PageHost& host, PageRequest page_request) { host.operation(std::move(page_request)); });
    }
    if (const auto id = after(path, "/bytes/")) {
        // The window's label is part of the lookup, and the number comes from the path:
        // "/bytes/17" asks for 17.
        auto bytes = platform.feed.fetch(*window, std::strtoull(id->c_str(), nullptr, 10));
        return respond(request, bytes ? WebReply{.body = std::move(*bytes)} : refuse(404));
    }
    respond(request, refuse(404));
}

// Serves frames of the film and local files to our pages only, which these schemes can't ensure by
// themselves.
template <auto part>
void on_file_request(WebKitURISchemeRequest* request, gpointer data) {
    // `part` is a pointer to a member of the host, such as `&PageHost::stage`. As a template
    // argument it gives each scheme a plain function of its own, which WebKit's callback requires,
    // and leaves `data` free for the platform.
    const PageHost& host = static_cast<GtkPlatform*>(data)->host;
    const bool is_ours = label_of(webkit_uri_scheme_request_get_web_view(request));
    respond(request, is_ours ? (host.*part)(webkit_uri_scheme_request_get_path(request)) : refuse(403));
}

// ---- What a page may do

bool is_own_page(std::string_view address) {
    return address.starts_with(page_origin) && address.substr(page_origin.size()).starts_with("/");
}

// Our windows show only our own pages. Everything else that a person clicks opens in their browser.
gboolean on_decision(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                     gpointer data) {
    // False leaves the decision to WebKit's default. Responses must leave here, as the cast below
    // is valid only for the two kinds of navigation.
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return false;
    auto* action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const std::string address = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
    const bool is_new_window = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
    // Inline frames have a special address. They are loaded once, and foreign scripts in them can't go
    // elsewhere.
    const bool is_frame = address == "about:srcdoc" && webkit_navigation_action_get_navigation_type(action) ==
                                                           WEBKIT_NAVIGATION_TYPE_OTHER;
    // Even our own pages can't open a new window this way. Such a request goes on to the checks
    // below and is dropped there.
    if (!is_new_window && (is_own_page(address) || is_frame)) return false;
    const bool is_web = address.starts_with("https://") || address.starts_with("http://");
    // Without a click or key press, a script could open the browser by itself. Addresses of other
    // kinds, such as "file:", are dropped even after a click.
    if (is_web && webkit_navigation_action_is_user_gesture(action)) {
        std::ignore = static_cast<GtkPlatform*>(data)->open_external(address);
    }
    // Also done for addresses that the browser has just opened, so that the view stays on its
    // page. True tells WebKit that the decision has been made.
    webkit_policy_decision_ignore(decision);
    return true;
}

gboolean on_permission(WebKitWebView*, WebKitPermissionRequest* request, gpointer) {
    if (!WEBKIT_IS_CLIPBOARD_PERMISSION_REQUEST(request)) return false;  // refused
    webkit_permission_request_allow(request);
    return true;
}

// Web views have no Korean names for these.
constexpr std::pair<WebKitContextMenuAction, const char*> text_actions[] = {
    {WEBKIT_CONTEXT_MENU_ACTION_CUT, "잘라내기"},
    {WEBKIT_CONTEXT_MENU_ACTION_COPY, "복사"},
    {WEBKIT_CONTEXT_MENU_ACTION_PASTE, "붙이기"},
    {WEBKIT_CONTEXT_MENU_ACTION_PASTE_AS_PLAIN_TEXT, "글만 붙이기"},
    {WEBKIT_CONTEXT_MENU_ACTION_DELETE, "지우기"},
    {WEBKIT_CONTEXT_MENU_ACTION_SELECT_ALL, "모두 선택"},
    {WEBKIT_CONTEXT_MENU_ACTION_INSERT_EMOJI, "이모지 넣기"},
};

// Pages have their own context menus, but text fields keep the usual one.
gboolean on_context_menu(WebKitWebView*, WebKitContextMenu* menu, WebKitHitTestResult* hit, gpointer) {
    // True keeps WebKit's menu from opening.
    if (!webkit_hit_test_result_context_is_editable(hit)) return true;
    for (guint i = 0; i < webkit_context_menu_get_n_items(menu); ++i) {
        WebKitContextMenuItem* item = webkit_context_menu_get_item_at_position(menu, int(i));
        // Separators and items with other actions aren't in the table and stay as they are.
        const auto* named = std::ranges::find(text_actions, webkit_context_menu_item_get_stock_action(item),
                                              &std::pair<WebKitContextMenuAction, const char*>::first);
        if (named == std::end(text_actions)) continue;
        GAction* action = webkit_context_menu_item_get_gaction(item);
        // A new item of a known action could always be chosen.
        WebKitContextMenuItem* ours =
            g_action_get_enabled(action)
                ? webkit_context_menu_item_new_from_stock_action_with_label(named->first, named->second)
                : webkit_context_menu_item_new_from_gaction(action, named->second, nullptr);
        // Only now, because `action` belongs to the old item and was needed for the new one. The
        // new item takes the same position, so the number of items and the positions still to come
        // don't change.
        webkit_context_menu_remove(menu, item);
        webkit_context_menu_insert(menu, ours, int(i));
    }
    return false;
}

// The view asks a hidden text field what keys mean. F7 would hide that field's cursor, and GTK 4.8 ends the
// program when such a cursor blinks. The key for menus would open that field's own menu instead of the
// page's.
void tame_hidden_field(WebKitWebView* view) {
    const auto stop =
        +[](GtkTextView* field) { g_signal_stop_emission_by_name(field, "toggle-cursor-visible"); };
    // Searches only the view's direct children, and only once, so the field must already exist
    // when this is called.
    for (GtkWidget* at = gtk_widget_get_first_child(GTK_WIDGET(view)); at;
         at = gtk_widget_get_next_sibling(at)) {
        if (!GTK_IS_TEXT_VIEW(at)) continue;
        // GTK's own handler for this signal runs after connected ones, so stopping the signal here
        // keeps it from running at all.
        g_signal_connect(at, "toggle-cursor-visible", G_CALLBACK(stop), nullptr);
        gtk_widget_action_set_enabled(at, "menu.popup", false);
    }
}

// Names that the installed WebKit doesn't have match nothing and are passed over without an error.
// The features belong to the list, which is therefore released last.
void set_features(WebKitSettings* settings, std::initializer_list<std::string_view> names, bool enabled) {
    WebKitFeatureList* features = webkit_settings_get_all_features();
    for (gsize i = 0; i < webkit_feature_list_get_length(features); ++i) {
        WebKitFeature* feature = webkit_feature_list_get(features, i);
        const std::string_view name = webkit_feature_get_identifier(feature);
        if (std::ranges::find(names, name) != names.end()) {
            webkit_settings_set_feature_enabled(settings, feature, enabled);
        }
    }
    webkit_feature_list_unref(features);
}

// Tells a page about the program before any of its scripts runs.
void put_host(const PageWindow& window, bool comes_back) {
    JsonWriter host;
    host.begin_object();
    host.key("key"), host.text(page_key());
    host.key("window"), host.text(window.settings.label);
    host.key("picture"), host.boolean(true);
    host.key("back"), host.boolean(comes_back);
    host.key("abandoned"), host.boolean(window.abandoned);
    host.end_object();
    // JSON is also a valid expression in JavaScript, so the object can be assigned as it is. The
    // page sends its `key` back as `x-key` with each call.
    const std::string script = "window.pageHost = " + host.take();
    // The pattern and the restriction to the top frame keep the key from other addresses and from
    // frames within our pages.
    const char* ours[] = {"app://localhost/*", nullptr};
    WebKitUserScript* made =
        webkit_user_script_new(script.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, ours, nullptr);
    WebKitUserContentManager* content = webkit_web_view_get_user_content_manager(window.view);
    // A script stays with the view and runs at every later load, plain reloads included. Without
    // this, each call would add another one beside the old.
    webkit_user_content_manager_remove_all_scripts(content);
    webkit_user_content_manager_add_script(content, made);
    webkit_user_script_unref(made);
}

// Pages' data is stored with the rest of the application's data. Pages that are never shown store nothing.
WebKitNetworkSession* page_storage(bool unseen) {
    // Made once, so `unseen` counts only in the first call. Every later view gets the same
    // session.
    static WebKitNetworkSession* session = [unseen] {
        if (unseen) return webkit_network_session_new_ephemeral();
        const std::filesystem::path data = app_data_dir().value_or(std::filesystem::temp_directory_path());
        return webkit_network_session_new((data / "pages").c_str(), (data / "pages/cache").c_str());
    }();
    return session;
}

// A component can ask for memory without end. Its process is then stopped before the machine stands still.
WebKitWebContext* web_context() {
    static WebKitWebContext* context = [] {
        if (!is_render_process()) return webkit_web_context_get_default();
        WebKitMemoryPressureSettings* settings = webkit_memory_pressure_settings_new();
        webkit_memory_pressure_settings_set_memory_limit(settings, 3000);  // MB
        // The threshold is a share of the limit, so 1 means the full 3000 MB.
        webkit_memory_pressure_settings_set_kill_threshold(settings, 1);
        webkit_memory_pressure_settings_set_poll_interval(settings, 1);  // seconds
        auto* made = g_object_new(WEBKIT_TYPE_WEB_CONTEXT, "memory-pressure-settings", settings, nullptr);
        webkit_memory_pressure_settings_free(settings);
        return WEBKIT_WEB_CONTEXT(made);
    }();
    return context;
}

}  // namespace

void GtkPlatform::register_schemes() {
    // The same context that `new_view` uses, so one registration serves all views. The handlers
    // get `this` as data, so the platform must live as long as they can be called.
    WebKitWebContext* context = web_context();
    WebKitSecurityManager* security = webkit_web_context_get_security_manager(context);
    webkit_web_context_register_uri_scheme(context, "app", on_request, this, nullptr);
    // Keeps out sandboxed frames and outside pages, since their requests can look like ours.
    webkit_security_manager_register_uri_scheme_as_display_isolated(security, "app");
    webkit_web_context_register_uri_scheme(context, "stage", on_file_request<&PageHost::stage>, this,
                                           nullptr);
    webkit_web_context_register_uri_scheme(context, "asset", on_file_request<&PageHost::asset>, this,
                                           nullptr);
    for (const char* scheme : {"stage", "asset"}) {
        // Our pages have the origin of the "app" scheme, so these two are foreign to them. Without
        // this, `fetch` would fail before a request reached `on_file_request`.
        webkit_security_manager_register_uri_scheme_as_cors_enabled(security, scheme);
    }
}

WebKitWebView* GtkPlatform::new_view(const WindowSettings& window, WebKitWebView* related) {
    WebKitUserContentManager* content = webkit_user_content_manager_new();
    WebKitWebsitePolicies* policies =
        webkit_website_policies_new_with_policies("autoplay", WEBKIT_AUTOPLAY_ALLOW, nullptr);
    // With a related view, the name after it is null, which ends the list of properties early.
    // Neither a session nor a context is then passed, as the new view takes both from the related
    // one, along with its process.
    auto* view = WEBKIT_WEB_VIEW(
        g_object_new(WEBKIT_TYPE_WEB_VIEW, "user-content-manager", content, "website-policies", policies,
                     "related-view", related, related ? nullptr : "network-session",
                     related ? nullptr : page_storage(window.unseen), "web-context", web_context(), nullptr));
    g_object_unref(content);
    g_object_unref(policies);
    // Must be set before anything is loaded, because `on_request` refuses views without a label.
    // The view owns the string and deletes it at its end.
    g_object_set_data_full(G_OBJECT(view), "label", new std::string(window.label),
                           [](gpointer label) { delete static_cast<std::string*>(label); });
    // `open_window` lays the view over the pictures, which are seen wherever the page itself
    // paints nothing.
    const GdkRGBA clear{0, 0, 0, 0};
    webkit_web_view_set_background_color(view, &clear);

    WebKitSettings* settings = webkit_settings_new();
    // Both open connections without asking the page's policy.
    set_features(settings, {"LinkPreconnect", "LinkDNSPrefetch"}, false);
    // WebKit otherwise slows down the timers of pages that aren't visible.
    if (window.runs_hidden) set_features(settings, {"HiddenPageDOMTimerThrottling"}, false);
    if (window.flat)
        webkit_settings_set_hardware_acceleration_policy(settings, WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    webkit_web_view_set_settings(view, settings);
    g_object_unref(settings);

    g_signal_connect(view, "decide-policy", G_CALLBACK(on_decision), this);
    g_signal_connect(view, "permission-request", G_CALLBACK(on_permission), nullptr);
    g_signal_connect(view, "context-menu", G_CALLBACK(on_context_menu), nullptr);
    tame_hidden_field(view);
    // The reference is still floating, so the container that the view is put into becomes its
    // owner.
    return view;
}

void GtkPlatform::load_page(const PageWindow& window, bool comes_back) {
    // Must come before loading, as the script runs at the very start of the document. The stored
    // page begins with a slash and is simply appended to the origin; `on_address` cuts it off
    // again the same way.
    put_host(window, comes_back);
    webkit_web_view_load_uri(window.view, (std::string(page_origin) + window.settings.page).c_str());
}

void GtkPlatform::follow_pages() {
    if (stored_asset_folder().empty()) return;
    // Only this file is watched, so a change to another one alone reloads nothing.
    GFile* page = g_file_new_for_path((stored_asset_folder() / "index.html").c_str());
    GFileMonitor* monitor = g_file_monitor_file(page, G_FILE_MONITOR_NONE, nullptr, nullptr);
    g_object_unref(page);
    if (!monitor) return;  // never freed, as it is needed until the program ends
    const auto on_change = +[](GFileMonitor*, GFile*, GFile*, GFileMonitorEvent event, gpointer self) {
        // Writing a file causes several events. This one comes after a group of changes, so pages
        // aren't reloaded in the middle of it.
        if (event != G_FILE_MONITOR_EVENT_CHANGES_DONE_HINT) return;
        for (const auto& [label, window] : static_cast<GtkPlatform*>(self)->windows) {
            if (!window->settings.unseen) webkit_web_view_reload(window->view);
        }
    };
    g_signal_connect(monitor, "changed", G_CALLBACK(on_change), this);
}

// Sends all messages since the last time, in one script for each window.
void GtkPlatform::deliver_messages() {
    std::map<std::string, std::string> lists;
    for (PageMessage& message : feed.take_all()) {
        // Copied, because the message is moved away below while the label is still needed. An
        // empty label means all windows.
        const std::string label = message.window;
        const PageWindow* window = label.empty() ? nullptr : find(label);
        // The window has been closed since, so its message is dropped.
        if (!label.empty() && !window) continue;
        auto* bytes = std::get_if<PageBytes>(&message.payload);
        // Must happen before `feed.item` takes the message, as `bytes` points into it. Only a
        // message to a single window can fill a picture.
        if (bytes && message.channel && window) show_pixels(window->pictures, *message.channel, *bytes);
        const std::string item = feed.item(std::move(message));
        for (const auto& [name, other] : windows) {
            // The first item opens the list and later ones follow a comma: items 1 and 2 give
            // "[1,2". The closing bracket is added when the list is sent.
            if (label.empty() || name == label) lists[name] += (lists[name].empty() ? "[" : ",") + item;
        }
    }
    for (const auto& [label, list] : lists) {
        // Passed as an argument, because "__proto__" has a special meaning within a script.
        GVariantDict arguments;
        g_variant_dict_init(&arguments, nullptr);
        g_variant_dict_insert(&arguments, "list", "s", (list + "]").c_str());
        // Each label here was taken from `windows` above, so its view is found. A page that hasn't
        // defined `hear` yet skips the call, and these messages aren't sent again.
        webkit_web_view_call_async_javascript_function(find(label)->view, "window.hear?.(JSON.parse(list))",
                                                       -1, g_variant_dict_end(&arguments), nullptr, nullptr,
                                                       nullptr, nullptr, nullptr);
    }
}

}  // namespace app
