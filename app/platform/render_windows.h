// Pages that nobody sees, which draw pictures for films: several at once, each with a size of its own.
//
// Each lives in a child process of its own, this very program on a display of its own: whatever a page does,
// the windows that people see go on, and several draw side by side.
//
// At the bottom of its page, below `height`, a page shows the mark of what it has drawn: 16 cells of 16 x 8
// pixels, the lowest bit first, white for 1.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "platform/platform.h"

namespace app {

// Memory that both processes see. Blue, green, red and premultiplied alpha, rows from the top.
class CapturedPixels {
  public:
    static stage::Result<CapturedPixels, std::string> create(size_t size);
    CapturedPixels() = default;
    CapturedPixels(CapturedPixels&& other) noexcept { *this = std::move(other); }
    CapturedPixels& operator=(CapturedPixels&& other) noexcept;
    ~CapturedPixels();

    uint8_t* data() const { return data_; }
    size_t size() const { return size_; }
    int file() const { return file_; }

  private:
    uint8_t* data_ = nullptr;
    size_t size_ = 0;
    int file_ = -1;
};

inline constexpr uint32_t mark_height = 8, mark_cell = 16, mark_width = 16 * mark_cell;

// Flat: a page is painted as one picture, without layers of its own. That is the fastest way by far, but
// loses CSS 3D and backdrop-filter, and the page must lay an opaque ground: over a clear one earlier pictures
// stay.
enum class Painting : uint8_t { Layered, Flat };

class RenderWindows {
  public:
    // What the pages ask for is handed over on the main thread, as from windows.
    using OnCommand = std::function<void(PageRequest)>;
    explicit RenderWindows(OnCommand command);
    ~RenderWindows();

    // In place of a window with that label. `ended` is called when the page's process has ended, on a thread
    // of ours. The page is loaded again, unless the window is gone as well: then captures fail.
    stage::Result<void, std::string> build_render_window(const std::string& label, const std::string& page,
                                                         uint32_t width, uint32_t height,
                                                         std::function<void()> ended = {},
                                                         Painting painting = Painting::Layered);
    // Once a page has its new size, it waits for two refreshes before it draws: the first may still show old
    // parts.
    void size_render_window(const std::string& label, uint32_t width, uint32_t height);
    void close_render_window(const std::string& label);

    // The page's picture once it shows the mark; none when it doesn't within 5 s. `previous` is used again
    // when its size fits. Never on the main thread.
    stage::Result<std::optional<CapturedPixels>, std::string> webview_capture_pixels(
        const std::string& label, uint32_t width, uint32_t height, uint16_t mark,
        CapturedPixels previous = {});

  private:
    struct Window;
    std::shared_ptr<Window> find(const std::string& label) const;

    const OnCommand command_;
    mutable std::mutex lock_;
    std::map<std::string, std::shared_ptr<Window>> windows_;  // by label
};

// The child's side. Each program that holds this one asks at its start whether it is such a child.
bool is_render_process();
int run_render_pages(std::function<WebReply(const std::string& path)> load);

}  // namespace app
