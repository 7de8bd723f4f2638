// Pages that are never shown draw pictures for films, several at once, each with its own size.
//
// Each has a child process, which is this same program on a display of its own. Whatever a page does, visible
// windows aren't affected, and several pages can draw at the same time.
//
// Below `height`, a page shows a mark that identifies its current picture: 16 cells with 16 x 8 pixels each,
// beginning with the lowest bit, white for 1.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "platform/platform.h"

namespace app {

// Memory shared by both processes. Pixels are blue, green, red and premultiplied alpha, with the top row
// first.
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

// Flat pages are painted as one picture, without layers of their own. That is by far the fastest, but CSS 3D
// and backdrop-filter don't work, and the page must paint an opaque background: otherwise earlier pictures
// remain visible.
enum class Painting : uint8_t { Layered, Flat };

class RenderWindows {
  public:
    // Passes on the pages' requests on the main thread, as windows do.
    using OnCommand = std::function<void(PageRequest)>;
    explicit RenderWindows(OnCommand command);
    ~RenderWindows();

    // Replaces a window with the same label. `ended` is called on one of our threads when the page's process
    // has ended. The page is loaded again unless the window is gone too, in which case captures fail.
    stage::Result<void, std::string> build_render_window(const std::string& label, const std::string& page,
                                                         uint32_t width, uint32_t height,
                                                         std::function<void()> ended = {},
                                                         Painting painting = Painting::Layered);
    // After a page gets a new size, it waits for two refreshes before it draws, since the first may still
    // show old parts.
    void size_render_window(const std::string& label, uint32_t width, uint32_t height);
    void close_render_window(const std::string& label);

    // Returns the page's picture once it shows the mark, or nothing if that takes more than 5 s. Reuses
    // `previous` if the size fits. Never call it on the main thread.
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

// For the child: every program that uses this class checks at its start whether it is such a child.
bool is_render_process();
int run_render_pages(std::function<WebReply(const std::string& path)> load);

}  // namespace app
