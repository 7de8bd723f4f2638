/*
 * Answers two separate questions from fixed lists: whether a window is known by name, and whether
 * an operation is allowed. Neither answer includes the other, so a caller that needs both has to
 * ask both. Whatever isn't listed is refused, and names must match exactly, including their case.
 * The lists are constants, so the checks share no changing state and can run on any thread.
 */
#include "shell/access.h"

#include <algorithm>
#include <array>

namespace app {

namespace {

// Searched from the front, so the order of these names doesn't matter.
constexpr std::string_view windows[] = {"agent-chat", "context-menu", "main"};

// Built while compiling. The names can stay grouped by subject here, since the lambda sorts its
// own copy, and the array takes its length from the list.
constexpr auto granted = [] {
    auto names = std::to_array<std::string_view>({
        // application
        "app_name",
        "app_version",
        "app_identifier",
        "shell_version",
        "bundle_type",
        "supports_several_windows",
        "listen_app_events",
        "unlisten_app_events",
        // dialogs
        "open_files",
        "save_file",
        // events
        "emit",
        "emit_to",
        "listen",
        "unlisten",
        // images
        "image_from_rgba",
        "image_from_bytes",
        "image_from_path",
        "image_rgba",
        "image_size",
        // menus
        "menu_new",
        "menu_new_default",
        "menu_append",
        "menu_prepend",
        "menu_insert",
        "menu_remove",
        "menu_remove_at",
        "menu_get",
        "menu_items",
        "menu_popup",
        "menu_set_as_app_menu",
        "menu_set_as_window_menu",
        "menu_set_as_help_menu",
        "menu_set_as_windows_menu",
        "menu_text",
        "menu_set_text",
        "menu_is_enabled",
        "menu_set_enabled",
        "menu_is_checked",
        "menu_set_checked",
        "menu_set_accelerator",
        "menu_set_icon",
        // paths
        "path_base_folder",
        "path_resolve",
        "path_normalize",
        "path_join",
        "path_folder",
        "path_extension",
        "path_name",
        "path_is_absolute",
        // resources
        "close_resource",
        // tray icons
        "tray_new",
        "tray_get",
        "tray_remove",
        "tray_set_icon",
        "tray_set_icon_as_template",
        "tray_set_icon_with_template",
        "tray_set_menu",
        "tray_set_menu_on_left_click",
        "tray_set_temp_folder",
        "tray_set_title",
        "tray_set_tooltip",
        "tray_set_visible",
        // web views
        "list_webviews",
        "webview_position",
        "webview_size",
        "toggle_devtools",
        // windows, reading
        "list_windows",
        "window_inner_position",
        "window_outer_position",
        "window_inner_size",
        "window_outer_size",
        "window_scale_factor",
        "window_title",
        "window_theme",
        "current_monitor",
        "primary_monitor",
        "list_monitors",
        "monitor_at_point",
        "cursor_position",
        "window_activity_name",
        "window_scene_identifier",
        "window_is_always_on_top",
        "window_is_closable",
        "window_is_decorated",
        "window_is_enabled",
        "window_is_focused",
        "window_is_fullscreen",
        "window_is_maximizable",
        "window_is_maximized",
        "window_is_minimizable",
        "window_is_minimized",
        "window_is_resizable",
        "window_is_visible",
        // windows, acting
        "show_window",
        "hide_window",
        "focus_window",
        "set_window_position",
        "set_window_size",
        "set_window_theme",
        "start_dragging",
        "toggle_maximized",
    });
    // is_granted() searches by halves, which only works on sorted names.
    std::ranges::sort(names);
    return names;
}();
// Adding or removing a name needs a new count here, so the list can't change by accident. Equal
// names are neighbours after sorting, which is why comparing adjacent ones finds every duplicate.
static_assert(granted.size() == 101 && std::ranges::adjacent_find(granted) == granted.end());

}  // namespace

bool has_shell_access(std::string_view window) {
    return std::ranges::find(windows, window) != std::end(windows);
}

// Looks at about 7 of the 101 names. An unknown or empty name gives false.
bool is_granted(std::string_view operation) {
    return std::ranges::binary_search(granted, operation);
}

}  // namespace app
