// Everything that the program asks of the desktop. gtk/ implements it with windows, none/ without any.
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
    std::vector<std::string> extensions;  // without a dot; empty: any file
    bool operator==(const FileFilter&) const = default;
};
struct FileQuestion {
    std::string title;
    std::vector<FileFilter> filters = {};
    std::string name = {};              // the suggested name, for saving
    std::filesystem::path folder = {};  // where the dialog starts, if it exists
    enum Kind : uint8_t { Open, OpenMany, Save, Folder } kind = Open;
    std::string window = "main";
};

struct WindowSettings {
    std::string label, title, page;  // page: a route like /editor
    int width = 1440, height = 900, min_width = 0, min_height = 0;
    bool visible = true;
    bool maximized = false;
    bool menu_bar = false;      // with the item for quitting
    bool popover = false;       // no window of its own: it is attached to the one that shows it
    bool runs_hidden = false;   // its page keeps running at full speed while hidden
    bool unseen = false;        // on its own display, in a process that stores nothing
    bool flat = false;          // painted without layers; see render_windows.h
    uint32_t color = 0x131313;  // behind the page, until the page sets another
};

// A window with an outside site, isolated from all others. It can't reach the program, our pages or local
// files, gets no events, and forgets everything when it is closed.
struct SiteSettings {
    std::string label, title, address;
    int width = 1080, height = 820;
    std::string script = {};  // runs first in the top frame of every page
    // Tells whether a page may open the address while `page` is shown. Called for each step, also in frames,
    // with the address cut to max_site_address. Only addresses of the web can be opened at all.
    std::function<bool(const std::string& address, const std::string& page)> may_open;
    std::function<void()> closed = {};  // whoever closed it
};
inline constexpr size_t max_site_address = 1 << 20;  // pages can create addresses of any length

struct WindowState {
    std::string title, page = {};
    int width = 0, height = 0;              // of the page
    int outer_width = 0, outer_height = 0;  // of the window while it isn't maximised
    uint32_t color = 0;
    double scale = 1;
    bool dark = false, visible = false, focused = false, maximized = false, fullscreen = false;
};

// Requests to a single window.
enum class WindowAction : uint8_t { Show, Hide, Focus, ToggleMaximized, LeaveFullscreen };

// The answer to a page's request for a file.
struct WebReply {
    int status = 200;
    std::vector<std::pair<std::string, std::string>> headers = {};
    PageBytes body = {};
};

// What the windows need from the program. Everything is called on the main thread.
struct PageHost {
    std::function<void()> start;                             // once, before any page makes a request
    std::function<WebReply(const std::string& path)> load;   // loads a file of the pages
    std::function<WebReply(const std::string& path)> stage;  // serves frames, by the scheme "stage"
    std::function<WebReply(const std::string& path)> asset;  // serves local files, by the scheme "asset"
    // Returns how many bytes a command's body may have.
    std::function<uint64_t(const std::string& command)> max_body;
    std::function<void(PageRequest)> command;
    std::function<void(PageRequest)> operation;              // runs an operation of the shell itself
    std::function<bool(const std::string& window)> closing;  // returns false if the window stays open
    std::function<void(const std::string& window)> closed;
    std::function<void()> quit;  // called by the menu's item
    // its process ended, and it is loaded again
    std::function<void(const std::string& window)> page_ended = {};
};

class Platform {
  public:
    virtual ~Platform() = default;

    // Runs the main loop and returns the process's exit code. Windows may be opened before and during it.
    virtual int run(App& app, PageHost host) = 0;
    virtual void exit(int code) = 0;  // from any thread

    // Queues work for the main thread, in order. Any thread may call it.
    virtual void on_main(std::function<void()> work) = 0;
    virtual bool is_main() const = 0;

    // Waits for the user, so never call it on the main thread. Returns nothing if cancelled.
    std::vector<std::filesystem::path> ask_for_files(const FileQuestion& question);
    // Where dialogs start otherwise: where files were last chosen, dropped or copied.
    std::filesystem::path folder() const;
    void set_folder(std::filesystem::path folder);
    // Keeps files that were dropped on a page, pasted or chosen for it, until there are others.
    void keep_files(std::vector<std::filesystem::path> files);
    // Answers the next question for a file with one of those, if it comes soon. Files can be offered
    // repeatedly. Returns false if there is none.
    bool offer_kept(size_t index);
    // Answers the next question without a dialog, whatever its kind. For tests.
    void answer_next_question(std::vector<std::filesystem::path> files);

    // `reveal` shows a file in the file manager. `open_external` opens an address or file with its program.
    // Any thread may call them.
    virtual stage::Result<void, std::string> reveal(const std::filesystem::path& file) = 0;
    virtual stage::Result<void, std::string> open_external(const std::string& address) = 0;

    // The path in the address of a window's page. Any thread may ask, as frames need it while the main thread
    // draws.
    std::string shown_page(const std::string& window) const;
    void note_page(const std::string& window, std::string page);

    // ---- Windows. To be called on the main thread. Unknown labels are ignored.

    virtual void open_window(const WindowSettings& settings) = 0;
    virtual void close_window(const std::string& label) = 0;
    virtual std::vector<std::string> window_labels() const = 0;
    virtual std::optional<WindowState> window_state(const std::string& label) const = 0;
    virtual void act_on_window(const std::string& label, WindowAction action) = 0;
    // Desktops keep programs from coming to the front by themselves. The next WindowAction::Focus uses what
    // the desktop gave to whoever asks for it.
    virtual void permit_focus(std::string) {}
    virtual void resize_window(const std::string& label, int width, int height) = 0;
    // Only popovers can be placed, at a point of their owner's page. If the owner is empty, they keep the
    // last one.
    virtual void place_popover(const std::string& label, const std::string& owner, int x, int y) = 0;
    virtual void set_dark(std::optional<bool> dark) = 0;  // unset to follow the desktop's setting
    virtual void set_background(const std::string& label, uint32_t rgb) = 0;

    // Replaces a site with the same label. Its functions are called on the main thread.
    virtual stage::Result<void, std::string> open_site(SiteSettings) {
        return stage::fail(std::string("표시할 창 없음"));
    }
    virtual void close_site(const std::string& /*label*/) {}

    // Shows a page's channel as a picture beneath that page. It moves with the page's next repaint. Both
    // places are left, top, width and height in the page: first of the whole picture, then of the visible
    // part.
    using Place = std::array<float, 4>;
    virtual void place_picture(const Channel& channel, const Place& frame, const Place& clip) = 0;
    virtual void remove_picture(const Channel& channel) = 0;

    // The picture of a design's canvas beneath its page. There is only one, which belongs to the session that
    // attached it last. Functions that return a number return the window's, which stays the same while it is
    // open.
    virtual stage::Result<int64_t, std::string> attach_preview_view(const std::string&, const PreviewArea&,
                                                                    const std::string& /*window*/) {
        return stage::fail(std::string("표시할 창 없음"));
    }
    virtual stage::Result<int64_t, std::string> place_preview_view(const std::string&, const PreviewArea&) {
        return stage::fail(std::string("표시 세션 종료"));
    }
    virtual void show_preview_view(const std::string&, PageBytes) {}
    virtual void detach_preview_view(const std::string&) {}

    // Returns the window as its user sees it, including the picture beneath the page, as PNG. Any thread may
    // call it.
    virtual stage::Result<std::string, std::string> capture_window(const std::string& label) = 0;

  protected:
    virtual std::vector<std::filesystem::path> show_file_dialog(const FileQuestion& question) = 0;

  private:
    mutable std::mutex pages_lock_;
    std::map<std::string, std::string> pages_;
    mutable std::mutex answers_lock_;
    std::deque<std::vector<std::filesystem::path>> answers_;
    std::vector<std::filesystem::path> kept_, offered_;
    std::filesystem::path folder_;
    std::chrono::steady_clock::time_point offered_at_;
};

}  // namespace app
