// Runs the program without windows, for tests that call commands directly or serve the pages to a browser.
#pragma once

#include <condition_variable>
#include <map>
#include <thread>

#include "platform/platform.h"

namespace app {

class PlainPlatform : public Platform {
  public:
    int run(App& app, PageHost host) override;
    void exit(int code) override;
    void on_main(std::function<void()> work) override;
    bool is_main() const override { return std::this_thread::get_id() == main_thread_; }

    // What the program asked to show in place of a window.
    std::vector<std::string> opened() const;

    stage::Result<void, std::string> reveal(const std::filesystem::path& file) override;
    stage::Result<void, std::string> open_external(const std::string& address) override;

    void open_window(const WindowSettings& settings) override;
    void close_window(const std::string& label) override;
    std::vector<std::string> window_labels() const override;
    std::optional<WindowState> window_state(const std::string& label) const override;
    void act_on_window(const std::string& label, WindowAction action) override;
    void resize_window(const std::string& label, int width, int height) override;
    void place_popover(const std::string&, const std::string&, int, int) override {}
    void set_dark(std::optional<bool> dark) override;
    void set_background(const std::string& label, uint32_t rgb) override { windows_[label].color = rgb; }
    // Without pictures beneath pages, all bytes go to the page.
    void place_picture(const Channel&, const Place&, const Place&) override {}
    void remove_picture(const Channel&) override {}
    stage::Result<std::string, std::string> capture_window(const std::string& label) override;

  protected:
    std::vector<std::filesystem::path> show_file_dialog(const FileQuestion&) override { return {}; }

  private:
    PageHost host_;
    std::thread::id main_thread_ = std::this_thread::get_id();
    std::map<std::string, WindowState> windows_;
    mutable std::mutex lock_;  // protects the members below
    std::condition_variable wake_;
    std::deque<std::function<void()>> work_;
    std::optional<int> exit_code_;
    std::vector<std::string> opened_;
};

std::shared_ptr<Platform> create_plain_platform();

}  // namespace app
