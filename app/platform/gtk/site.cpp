// Windows that show outside sites. They have a context and a network session of their own, so that our
// schemes, our pages' data and the bridge to the program don't exist for them.
#include "platform/gtk/platform.h"

namespace app {

using namespace stage;

namespace {

// Belongs to the window: `open_site` creates it, and `on_destroy` deletes it. It also holds a
// reference to the view.
struct Site {
    GtkPlatform& platform;
    SiteSettings settings;
    WebKitWebView* view = nullptr;
};

// Decides where the site may go. Returning false leaves the decision to WebKit, which then carries
// on; true means that it was made here.
gboolean on_decision(WebKitWebView* view, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                     gpointer data) {
    // Only the other two types, a navigation and a new window, are decisions with an action that
    // can be read below.
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return false;
    auto* action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    WebKitURIRequest* request = webkit_navigation_action_get_request(action);
    const std::string_view address = webkit_uri_request_get_uri(request);
    const char* page = webkit_web_view_get_uri(view);
    const bool is_web = address.starts_with("https://") || address.starts_with("http://");
    const bool is_inline = address.starts_with("about:");  // frames without an address of their own
    // The settings are asked only about web addresses, cut to the permitted length. Others, such
    // as file:, are refused without asking. The page is empty if none has been loaded yet.
    const bool may =
        is_inline || (is_web && static_cast<Site*>(data)->settings.may_open(
                                    std::string(address.substr(0, max_site_address)), page ? page : ""));
    // There is only one window: links that ask for another open in this one.
    const bool is_new = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
    if (may && !is_new) return false;
    // An allowed link for a new window is loaded here, and the request for the window is then
    // ignored. For about: there is nothing to load, so nothing happens.
    if (may && is_web) webkit_web_view_load_request(view, request);
    return webkit_policy_decision_ignore(decision), true;
}

// The script runs in the main frame only, before the page's own scripts, and on every address,
// since no lists restrict it. The session is ephemeral, so the site leaves no data on the disk.
WebKitWebView* new_site_view(const SiteSettings& settings) {
    WebKitWebContext* context = webkit_web_context_new();
    WebKitNetworkSession* session = webkit_network_session_new_ephemeral();
    WebKitUserContentManager* content = webkit_user_content_manager_new();
    WebKitUserScript* script =
        webkit_user_script_new(settings.script.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
    webkit_user_content_manager_add_script(content, script);
    webkit_user_script_unref(script);
    // These properties can only be set while the view is created. It takes references of its own,
    // so ours are dropped below.
    auto* view = g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "network-session", session,
                              "user-content-manager", content, nullptr);
    g_object_unref(content);
    g_object_unref(session);
    g_object_unref(context);
    return WEBKIT_WEB_VIEW(view);
}

void on_destroy(GtkWidget*, gpointer data) {
    const std::unique_ptr<Site> site(static_cast<Site*>(data));
    // Comes first, as the view may live on for a while and its handler would use the deleted site.
    g_signal_handlers_disconnect_by_data(site->view, data);
    g_object_unref(site->view);
    site->platform.sites.erase(site->settings.label);
    // Comes last, when the label is free again, so that the function may open a site with the same
    // one.
    if (site->settings.closed) site->settings.closed();
}

}  // namespace

Result<void, std::string> GtkPlatform::open_site(SiteSettings settings) {
    // An older window with this label has to go first. Its `on_destroy` would otherwise erase the
    // entry of the new one.
    close_site(settings.label);
    auto* site = new Site{*this, std::move(settings)};
    site->view = new_site_view(site->settings);
    g_object_ref_sink(site->view);  // the view outlives its window
    GtkWidget* window = gtk_window_new();
    outlive_monitors(window);
    gtk_window_set_title(GTK_WINDOW(window), site->settings.title.c_str());
    gtk_window_set_default_size(GTK_WINDOW(window), site->settings.width, site->settings.height);
    gtk_window_set_child(GTK_WINDOW(window), GTK_WIDGET(site->view));
    g_signal_connect(site->view, "decide-policy", G_CALLBACK(on_decision), site);
    g_signal_connect(window, "destroy", G_CALLBACK(on_destroy), site);
    sites[site->settings.label] = GTK_WINDOW(window);
    // Starts only when the handlers are connected, so that they miss nothing.
    webkit_web_view_load_uri(site->view, site->settings.address.c_str());
    gtk_window_present(GTK_WINDOW(window));
    return {};
}

// The entry is erased by `on_destroy`, just as when the user closes the window. An unknown label
// is ignored.
void GtkPlatform::close_site(const std::string& label) {
    const auto at = sites.find(label);
    if (at != sites.end()) gtk_window_destroy(at->second);
}

}  // namespace app
