// What the program asks of the desktop. gtk/ answers it with windows, none/ without any.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "command/events.h"

namespace app {

struct FileFilter {
    std::string name;
    std::vector<std::string> extensions;  // without a dot; none: any file
};
struct FileQuestion {
    std::string title;
    std::vector<FileFilter> filters = {};
    std::string name = {};               // proposed, for saving
    std::filesystem::path folder = {};   // where it begins
    enum Kind : uint8_t { Open, OpenMany, Save, Folder } kind = Open;
    std::string window = "main";
};

struct WindowSettings {
    std::string label, title, page;  // page: a route like /editor
    int width = 1440, height = 900, min_width = 0, min_height = 0;
    bool visible = true;
};

class Platform {
  public:
    virtual ~Platform() = default;

    // Soon, in order, on the main thread.
    virtual void on_main(std::function<void()> work) = 0;
    virtual bool is_main() const = 0;

    // Waits for the person, so never on the main thread. Empty when cancelled. Files that were dropped on the
    // window answer the next question instead.
    virtual std::vector<std::filesystem::path> ask_for_files(const FileQuestion& question) = 0;

    // Shows a file in the file manager; opens an address or file with its program.
    virtual stage::Result<void, std::string> reveal(const std::filesystem::path& file) = 0;
    virtual stage::Result<void, std::string> open_external(const std::string& address) = 0;

    virtual void open_window(const WindowSettings& settings) = 0;
    virtual void close_window(const std::string& label) = 0;
    virtual std::vector<std::string> window_labels() const = 0;
    // The window as its user sees it, picture beneath the page included: a PNG.
    virtual stage::Result<std::string, std::string> capture_window(const std::string& label) = 0;

    // Ends the main loop; the process ends with this code.
    virtual void exit(int code) = 0;
};

}  // namespace app
