#include "platform/gtk/clipboard.h"

#include <gtk/gtk.h>

#include <future>

namespace app {

namespace {

using Reply = std::promise<std::string>;

void on_texture(GObject* clipboard, GAsyncResult* result, gpointer data) {
    const std::unique_ptr<Reply> reply(static_cast<Reply*>(data));
    GdkTexture* texture = gdk_clipboard_read_texture_finish(GDK_CLIPBOARD(clipboard), result, nullptr);
    if (!texture) return reply->set_value({});
    GBytes* png = gdk_texture_save_to_png_bytes(texture);
    gsize size = 0;
    const auto* bytes = static_cast<const char*>(g_bytes_get_data(png, &size));
    reply->set_value(std::string(bytes, size));
    g_bytes_unref(png);
    g_object_unref(texture);
}

class GtkClipboard final : public Clipboard {
  public:
    explicit GtkClipboard(std::function<void(std::function<void()>)> on_main)
        : on_main_(std::move(on_main)) {}

    std::string picture() override {
        auto reply = std::make_unique<Reply>();
        std::future<std::string> answer = reply->get_future();
        on_main_([reply = reply.release()] {
            GdkClipboard* clipboard = gdk_display_get_clipboard(gdk_display_get_default());
            gdk_clipboard_read_texture_async(clipboard, nullptr, on_texture, reply);
        });
        // The program that owns the copied picture may hang.
        const bool came = answer.wait_for(std::chrono::seconds(5)) == std::future_status::ready;
        return came ? answer.get() : std::string();
    }

  private:
    std::function<void(std::function<void()>)> on_main_;
};

}  // namespace

std::shared_ptr<Clipboard> create_gtk_clipboard(std::function<void(std::function<void()>)> on_main) {
    return std::make_shared<GtkClipboard>(std::move(on_main));
}

}  // namespace app
