// Lets the input method replace text that was already written, as when a word becomes Hanja.
//
// It has the old text deleted, and then writes the new one. WebKit can delete it, but doesn't hear GTK's
// request, so a page would have both.
#include "platform/gtk/replaced_text.h"

#include <webkit/webkit.h>

namespace app {

namespace {

WebKitWebView* find_view_in_use() {
    WebKitWebView* view = nullptr;
    GListModel* windows = gtk_window_get_toplevels();
    for (guint i = 0; i < g_list_model_get_n_items(windows); ++i) {
        auto* window = static_cast<GtkWindow*>(g_list_model_get_item(windows, i));
        GtkWidget* focus = gtk_window_get_focus(window);
        if (gtk_window_is_active(window) && WEBKIT_IS_WEB_VIEW(focus)) view = WEBKIT_WEB_VIEW(focus);
        g_object_unref(window);
    }
    return view;
}

// GTK's own text fields answer the request before it gets here.
gboolean delete_text(GtkIMContext* context, int offset, int count) {
    WebKitWebView* view = find_view_in_use();
    if (!view) return false;
    // GTK counts from where the unfinished syllable begins, and WebKit from its end. It is deleted too, since
    // the input method writes it again if it stays.
    char* unfinished;
    gtk_im_context_get_preedit_string(context, &unfinished, nullptr, nullptr);
    const int length = offset < 0 ? int(g_utf8_strlen(unfinished, -1)) : 0;
    g_free(unfinished);
    g_signal_emit_by_name(webkit_web_view_get_input_method_context(view), "delete-surrounding",
                          offset - length, guint(count + length));
    return true;
}

}  // namespace

void let_text_be_replaced() {
    GTK_IM_CONTEXT_CLASS(g_type_class_ref(GTK_TYPE_IM_MULTICONTEXT))->delete_surrounding = delete_text;
}

}  // namespace app
