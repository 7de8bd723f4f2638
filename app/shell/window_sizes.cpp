#include "shell/window_sizes.h"

#include "base/files.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

struct SavedSize {
    uint32_t width = 0, height = 0;
    bool maximized = false;
};
constexpr JsonMember saved_size_members[] = {json_member<&SavedSize::width>("width", Required),
                                             json_member<&SavedSize::height>("height", Required),
                                             json_member<&SavedSize::maximized>("maximized", Always)};
constexpr JsonRecord saved_size_record = {"SavedSize", saved_size_members};

// Only the main window's: the others are as large as what they show.
std::string sizes_file() { return (app_data_dir().value_or(".") / "window.json").string(); }

}  // namespace

void restore_size(WindowSettings& settings) {
    const auto text = read_file(sizes_file());
    const auto tree = scan_json(text.value_or("{}"));
    if (!tree) return;
    const auto saved = read_json(*tree, 0, JsonDialect::Command, record_form<SavedSize>(saved_size_record));
    if (!saved) return;
    settings.width = std::clamp(int(saved->width), settings.min_width, 8192);
    settings.height = std::clamp(int(saved->height), settings.min_height, 8192);
    settings.maximized = saved->maximized;
}

void save_sizes(const Platform& platform) {
    const auto state = platform.window_state("main");
    if (!state || state->width <= 0) return;
    SavedSize size = {uint32_t(state->width), uint32_t(state->height), state->maximized};
    JsonWriter out;
    write_json(out, size, record_form<SavedSize>(saved_size_record));
    std::ignore = write_file(sizes_file(), out.take());
}

}  // namespace app
