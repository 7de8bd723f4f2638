// Shared by the files of this folder.
#pragma once

#include <webkit/webkit.h>

#include <future>
#include <map>
#include <thread>

#include "platform/gtk/gtk.h"
#include "platform/gtk/pictures.h"
#include "platform/page_feed.h"

namespace app {

// A page and what lies beneath it, in a window or a popover.
struct PageWindow {
    static inline int64_t windows_made = 0;
    const int64_t number = ++windows_made;
    WindowSettings settings;
    GtkWidget* shell = nullptr;    // GtkWindow or GtkPopover
    GtkWidget* overlay = nullptr;  // the page, above its pictures
    Pictures* pictures = nullptr;
    WebKitWebView* view = nullptr;
    GdkPaintable* page_contents = nullptr;                    // tells when the page was painted, and draws it
    GdkPaintable* contents = nullptr;                         // page and pictures together
    std::vector<std::chrono::steady_clock::time_point> ends;  // when the page's process ended, each time
    bool abandoned = false;  // its page ended again and again, so the first page replaced it
    guint pulse = 0;         // timer that asks the page for a sign of life
    int unanswered = 0;      // questions since the last sign of life
    GtkWindow* window() const { return settings.popover ? nullptr : GTK_WINDOW(shell); }
};

class GtkPlatform final : public Platform {
  public:
    GtkPlatform();

    int run(App& app, PageHost host) override;
    void exit(int code) override;
    void on_main(std::function<void()> work) override;
    bool is_main() const override { return std::this_thread::get_id() == main_thread_; }

    stage::Result<void, std::string> reveal(const std::filesystem::path& file) override;
    stage::Result<void, std::string> open_external(const std::string& address) override;

    void open_window(const WindowSettings& settings) override;
    void close_window(const std::string& label) override;
    std::vector<std::string> window_labels() const override;
    std::optional<WindowState> window_state(const std::string& label) const override;
    void act_on_window(const std::string& label, WindowAction action) override;
    void permit_focus(std::string permission) override { permission_ = std::move(permission); }
    void resize_window(const std::string& label, int width, int height) override;
    void place_popover(const std::string& label, const std::string& owner, int x, int y) override;
    void set_dark(std::optional<bool> dark) override;
    void set_background(const std::string& label, uint32_t rgb) override;
    stage::Result<void, std::string> open_site(SiteSettings settings) override;
    void close_site(const std::string& label) override;
    void place_picture(const Channel& channel, const Place& frame, const Place& clip) override;
    void remove_picture(const Channel& channel) override;
    stage::Result<int64_t, std::string> attach_preview_view(const std::string& session,
                                                            const PreviewArea& area,
                                                            const std::string& window) override;
    stage::Result<int64_t, std::string> place_preview_view(const std::string& session,
                                                           const PreviewArea& area) override;
    void show_preview_view(const std::string& session, PageBytes picture) override;
    void detach_preview_view(const std::string& session) override;
    stage::Result<std::string, std::string> capture_window(const std::string& label) override;

    void follow_displays();
    PageWindow* find(const std::string& label) const;
    // Both places are in pixels of the window, as its widgets count them.
    void put_picture(const PageWindow& window, uint64_t channel, const Place& frame, const Place& clip);
    // Runs work on the main thread and waits for its result. After this time it returns `late` instead. On
    // the main thread itself the work must finish at once.
    template <class T>
    T ask_main(std::function<void(std::function<void(T)>)> work, std::chrono::seconds patience, T late);

    // ---- web.cpp

    void register_schemes();
    WebKitWebView* new_view(const WindowSettings& settings, WebKitWebView* related);
    // `comes_back` tells the page that its process had ended.
    void load_page(const PageWindow& window, bool comes_back = false);
    void deliver_messages();
    // Reloads pages when they are rebuilt while the program runs.
    void follow_pages();

    App* app = nullptr;
    PageHost host;
    PageFeed feed;
    std::chrono::steady_clock::time_point last_request = {};  // of any page
    std::map<std::string, std::unique_ptr<PageWindow>, std::less<>> windows;
    std::map<std::string, GtkWindow*> sites;  // windows with outside sites

  protected:
    std::vector<std::filesystem::path> show_file_dialog(const FileQuestion& question) override;

  private:
    struct {
        std::string session, window;  // there is no preview while `window` is empty
    } preview_;
    std::string permission_;  // for the next window that is to come to the front
    std::thread::id main_thread_ = std::this_thread::get_id();
    GMainLoop* loop_ = g_main_loop_new(nullptr, false);
    int exit_code_ = 0;
};

// Wayland's desktops let a window come to the front only if the program that is being used asks for it.
// Returns the permission for one window, also of another program. To be called on the main thread.
std::string ask_to_focus();

// Keeps a window's or popover's pages from hearing that their monitor was unplugged on Wayland, since the web
// view's library ends the program then. A later monitor is announced to them as usual.
void outlive_monitors(GtkWidget* shell);

// How many pixels of the window one pixel of a page takes. It is more than one if the desktop's text is
// enlarged.
double page_scale();

template <class T>
T GtkPlatform::ask_main(std::function<void(std::function<void(T)>)> work, std::chrono::seconds patience,
                        T late) {
    auto answer = std::make_shared<std::promise<T>>();
    auto waiting = answer->get_future();
    const auto run = [work = std::move(work), answer, done = std::make_shared<bool>()] {
        work([answer, done](T value) {
            if (!std::exchange(*done, true)) answer->set_value(std::move(value));
        });
    };
    is_main() ? run() : on_main(run);
    return waiting.wait_for(patience) == std::future_status::ready ? waiting.get() : std::move(late);
}

}  // namespace app
