// What the program asks of the desktop. gtk/ answers it with windows, none/ without any.
#pragma once

#include <array>
#include <chrono>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "command/command.h"
#include "platform/preview_area.h"

namespace app {

struct FileFilter {
    std::string name;
    std::vector<std::string> extensions;  // without a dot; none: any file
    bool operator==(const FileFilter&) const = default;
};
struct FileQuestion {
    std::string title;
    std::vector<FileFilter> filters = {};
    std::string name = {};              // proposed, for saving
    std::filesystem::path folder = {};  // where it begins
    enum Kind : uint8_t { Open, OpenMany, Save, Folder } kind = Open;
    std::string window = "main";
};

struct WindowSettings {
    std::string label, title, page;  // page: a route like /editor
    int width = 1440, height = 900, min_width = 0, min_height = 0;
    bool visible = true;
    bool maximized = false;
    bool menu_bar = false;      // with the item that quits
    bool popover = false;       // no window of its own: it hangs on the one that shows it
    bool runs_hidden = false;   // its page keeps its pace while nobody sees it
    bool unseen = false;        // on a display of its own, in a process that keeps nothing
    bool flat = false;          // painted without layers: render_windows.h tells what that means
    uint32_t color = 0x131313;  // beneath the page, until that names its own
};

// A window with an outside site, apart from all others: it can't reach the program, our pages or local files,
// hears no events, and forgets all when it closes.
struct SiteSettings {
    std::string label, title, address;
    int width = 1080, height = 820;
    std::string script = {};  // runs first in the top frame of every page
    // Whether a page may open that address, and which page is shown meanwhile: asked for each step, also
    // those of frames, with the address cut to max_site_address. Other addresses than those of the web are
    // never opened.
    std::function<bool(const std::string& address, const std::string& page)> may_open;
    std::function<void()> closed = {};  // by whomever
};
inline constexpr size_t max_site_address = 1 << 20;  // a page can make one of any length

struct WindowState {
    std::string title, page = {};
    int width = 0, height = 0;              // of the page
    int outer_width = 0, outer_height = 0;  // of the window, while it isn't maximized
    uint32_t color = 0;
    double scale = 1;
    bool dark = false, visible = false, focused = false, maximized = false, fullscreen = false;
};

// What is asked of one window, by name.
enum class WindowAction : uint8_t { Show, Hide, Focus, ToggleMaximized, LeaveFullscreen };

// One answer to a page that loads something.
struct WebReply {
    int status = 200;
    std::vector<std::pair<std::string, std::string>> headers = {};
    PageBytes body = {};
};

// What the windows ask of the program. All is called on the main thread.
struct PageHost {
    std::function<void()> start;                             // once, before any page asks for something
    std::function<WebReply(const std::string& path)> load;   // a file of the pages
    std::function<WebReply(const std::string& path)> stage;  // of the scheme "stage": frames
    std::function<WebReply(const std::string& path)> asset;  // of the scheme "asset": local files
    // How many bytes the body of a command may have.
    std::function<uint64_t(const std::string& command)> max_body;
    std::function<void(PageRequest)> command;
    std::function<void(PageRequest)> operation;              // of the shell itself
    std::function<bool(const std::string& window)> closing;  // false: the window stays
    std::function<void(const std::string& window)> closed;
    std::function<void()> quit;                                      // the menu's item
    std::function<void(const std::string& window)> page_ended = {};  // its process; it is loaded again
};

class Platform {
  public:
    virtual ~Platform() = default;

    // The main loop. Windows may be opened before and during it; gives the process's exit code.
    virtual int run(App& app, PageHost host) = 0;
    virtual void exit(int code) = 0;  // from any thread

    // Soon, in order, on the main thread. From any thread.
    virtual void on_main(std::function<void()> work) = 0;
    virtual bool is_main() const = 0;

    // Waits for the person, so never on the main thread. Empty when cancelled.
    std::vector<std::filesystem::path> ask_for_files(const FileQuestion& question);
    // Files that were dropped on a window answer the next question for files to open, if it comes soon: the
    // page that was told of them asks at once.
    void keep_dropped(std::vector<std::filesystem::path> files);
    // One of the files kept last answers the next question, as often as it takes: false when there is none.
    bool offer_kept(size_t index);
    // For tests: the next question of any kind is answered so, without a dialog.
    void answer_next_question(std::vector<std::filesystem::path> files);

    // Shows a file in the file manager; opens an address or file with its program. From any thread.
    virtual stage::Result<void, std::string> reveal(const std::filesystem::path& file) = 0;
    virtual stage::Result<void, std::string> open_external(const std::string& address) = 0;

    // The address of a window's page, from /. From any thread: frames ask for it, and the main one draws.
    std::string shown_page(const std::string& window) const;
    void note_page(const std::string& window, std::string page);

    // ---- Windows, on the main thread. A label that isn't there is passed over.

    virtual void open_window(const WindowSettings& settings) = 0;
    virtual void close_window(const std::string& label) = 0;
    virtual std::vector<std::string> window_labels() const = 0;
    virtual std::optional<WindowState> window_state(const std::string& label) const = 0;
    virtual void act_on_window(const std::string& label, WindowAction action) = 0;
    virtual void resize_window(const std::string& label, int width, int height) = 0;
    // Only popovers have a place: a point of their owner's page. An empty owner: the one it had.
    virtual void place_popover(const std::string& label, const std::string& owner, int x, int y) = 0;
    virtual void set_dark(std::optional<bool> dark) = 0;  // none: as the desktop has it
    virtual void set_background(const std::string& label, uint32_t rgb) = 0;

    // In place of one with the same label. Its functions are called on the main thread.
    virtual stage::Result<void, std::string> open_site(SiteSettings) {
        return stage::fail(std::string("표시할 창 없음"));
    }
    virtual void close_site(const std::string& /*label*/) {}

    // Makes a page's channel a picture beneath that page, and moves it with the page's next repaint. Both are
    // left, top, width and height in the page: of the whole picture, and of what may be seen of it.
    using Place = std::array<float, 4>;
    virtual void place_picture(const Channel& channel, const Place& frame, const Place& clip) = 0;
    virtual void remove_picture(const Channel& channel) = 0;

    // The picture of a design's canvas beneath its page. There is one, and it belongs to the session that
    // attached it last. What gives a number gives the window's, which it keeps while it is open.
    virtual stage::Result<int64_t, std::string> attach_preview_view(const std::string&, const PreviewArea&,
                                                                    const std::string& /*window*/) {
        return stage::fail(std::string("표시할 창 없음"));
    }
    virtual stage::Result<int64_t, std::string> place_preview_view(const std::string&, const PreviewArea&) {
        return stage::fail(std::string("표시 세션 종료"));
    }
    virtual void show_preview_view(const std::string&, PageBytes) {}
    virtual void detach_preview_view(const std::string&) {}

    // The window as its user sees it, picture beneath the page included: a PNG. From any thread.
    virtual stage::Result<std::string, std::string> capture_window(const std::string& label) = 0;

  protected:
    virtual std::vector<std::filesystem::path> show_file_dialog(const FileQuestion& question) = 0;

  private:
    mutable std::mutex pages_lock_;
    std::map<std::string, std::string> pages_;
    std::mutex answers_lock_;
    std::deque<std::vector<std::filesystem::path>> answers_;
    std::vector<std::filesystem::path> dropped_, kept_;
    std::chrono::steady_clock::time_point dropped_at_;
};

}  // namespace app
