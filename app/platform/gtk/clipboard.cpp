/*
 * Reads copied pictures and files for threads other than the main one. Each request posts its work
 * to the main thread, where GDK reads the clipboard asynchronously, and waits on a future for the
 * converted reply. Copied files are asked for as a file list first and then as text. A failed or
 * late reply looks the same as an empty clipboard.
 */
#include "platform/gtk/clipboard.h"

#include <gtk/gtk.h>

#include <future>
#include <sstream>

namespace app {

namespace {

std::string png_of(const GValue* value) {
    if (!value) return {};
    GBytes* png = gdk_texture_save_to_png_bytes(GDK_TEXTURE(g_value_get_object(value)));
    gsize size = 0;
    const auto* bytes = static_cast<const char*>(g_bytes_get_data(png, &size));
    std::string copy(bytes, size);
    g_bytes_unref(png);
    return copy;
}

// GNOME only keeps the text of copied files when their program ends: a path or an address in each line.
std::vector<std::filesystem::path> paths_in(const GValue* text) {
    // One line that isn't an existing file discards all of them, so that ordinary text isn't taken
    // for files.
    std::vector<std::filesystem::path> paths;
    std::istringstream lines(text ? g_value_get_string(text) : "");
    for (std::string line; std::getline(lines, line);) {
        if (char* path = g_filename_from_uri(line.c_str(), nullptr, nullptr)) line = path, g_free(path);
        if (!line.starts_with('/') || !g_file_test(line.c_str(), G_FILE_TEST_IS_REGULAR)) return {};
        paths.emplace_back(line);
    }
    return paths;
}

using OnMain = std::function<void(std::function<void()>)>;

// Converts what was copied, or a null pointer if it is of another type.
template <auto convert>
auto read(const OnMain& on_main, GType type) {
    using Value = decltype(convert(nullptr));
    using Reply = std::promise<Value>;
    // The callback owns the promise, so a reply that comes after the wait has ended can still be
    // stored and is then freed with it. It travels as a raw pointer because std::function needs
    // captures that can be copied.
    auto reply = std::make_unique<Reply>();
    std::future<Value> answer = reply->get_future();
    const auto on_value = [](GObject* clipboard, GAsyncResult* result, gpointer reply) {
        const std::unique_ptr<Reply> given(static_cast<Reply*>(reply));
        // Converts here on the main thread, since the value belongs to the clipboard and only a
        // copy may leave.
        given->set_value(convert(gdk_clipboard_read_value_finish(GDK_CLIPBOARD(clipboard), result, nullptr)));
    };
    on_main([type, on_value, reply = reply.release()] {
        GdkClipboard* clipboard = gdk_display_get_clipboard(gdk_display_get_default());
        gdk_clipboard_read_value_async(clipboard, type, G_PRIORITY_DEFAULT, nullptr, on_value, reply);
    });
    // The program that owns what was copied may hang.
    const bool came = answer.wait_for(std::chrono::seconds(5)) == std::future_status::ready;
    return came ? answer.get() : Value();
}

class GtkClipboard final : public Clipboard {
  public:
    explicit GtkClipboard(OnMain on_main) : on_main_(std::move(on_main)) {}

    std::string picture() override { return read<png_of>(on_main_, GDK_TYPE_TEXTURE); }
    std::vector<std::filesystem::path> files() override {
        // Each read can wait five seconds, so both together can take ten.
        auto files = read<paths_of>(on_main_, GDK_TYPE_FILE_LIST);
        return files.empty() ? read<paths_in>(on_main_, G_TYPE_STRING) : files;
    }

  private:
    OnMain on_main_;
};

}  // namespace

std::vector<std::filesystem::path> paths_of(const GValue* value) {
    std::vector<std::filesystem::path> paths;
    // The value is null if the clipboard couldn't be read as this type.
    if (!value || !G_VALUE_HOLDS(value, GDK_TYPE_FILE_LIST)) return paths;
    // The list still belongs to the value, so neither it nor its files are released here.
    for (GSList* at = static_cast<GSList*>(g_value_get_boxed(value)); at; at = at->next) {
        char* path = g_file_get_path(G_FILE(at->data));
        // A file without a local path, such as one on a server, is skipped.
        if (path) paths.emplace_back(path);
        g_free(path);
    }
    return paths;
}

std::shared_ptr<Clipboard> create_gtk_clipboard(std::function<void(std::function<void()>)> on_main) {
    return std::make_shared<GtkClipboard>(std::move(on_main));
}

}  // namespace app
