/*
 * Carries the main window's size, colours and state, and the folder of the file dialogs, from one
 * run to the next in a JSON file. Saving asks the platform for them; restoring must happen before
 * the window is opened with these settings.
 */
#include "shell/saved_window.h"

#include "base/text/unicode.h"
#include "system/settings_file.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

struct SavedWindow {
    uint32_t width = 1440, height = 900, color = WindowSettings().color;
    bool maximized = false, dark = true;
    std::string folder;  // where file dialogs start
};
constexpr auto json_record(SavedWindow*) {
    return json_members("SavedWindow", json_member<&SavedWindow::width>("width", Always),
                        json_member<&SavedWindow::height>("height", Always),
                        json_member<&SavedWindow::color>("color", Always),
                        json_member<&SavedWindow::maximized>("maximized", Always),
                        json_member<&SavedWindow::dark>("dark", Always),
                        json_member<&SavedWindow::folder>("folder", Sparse))
        .pass_over();
}

std::string window_file() {
    // Falls back to the working directory.
    return (app_data_dir().value_or(".") / "window.json").string();
}

}  // namespace

void restore_window(Platform& platform, WindowSettings& main) {
    SavedWindow saved;
    const std::string text = json_text(read_settings(window_file()));
    // Text that can't be read as this record leaves the defaults, 1440 by 900.
    if (const auto tree = scan_json(text)) {
        saved = read_json(*tree, 0, JsonDialect::Command, json_form<SavedWindow>).value_or(saved);
    }
    // The inner limit keeps huge numbers from turning negative as an int. A saved 1300 with a
    // minimum of 1400 gives 1400.
    main.width = std::clamp(int(std::min(saved.width, 8192u)), main.min_width, 8192);
    main.height = std::clamp(int(std::min(saved.height, 8192u)), main.min_height, 8192);
    main.color = saved.color;
    main.maximized = saved.maximized;
    platform.set_dark(saved.dark);
    platform.set_folder(saved.folder);
}

void save_window(const Platform& platform) {
    const auto state = platform.window_state("main");
    // Without a real size the earlier file stays.
    if (!state || state->outer_width <= 0 || state->outer_height <= 0) return;
    const std::string folder = platform.folder();
    JsonWriter out;
    // JSON has to be UTF-8, which folder names needn't be.
    write_json(out,
               SavedWindow{uint32_t(state->outer_width), uint32_t(state->outer_height), state->color,
                           state->maximized, state->dark, is_utf8(folder) ? folder : ""},
               json_form<SavedWindow>);
    // Goes through text to get the members that change_settings takes.
    auto members = *parse_json(out.take());
    std::ignore = change_settings(window_file(), std::move(*members.get<JsonValue::Object>()));
}

}  // namespace app
