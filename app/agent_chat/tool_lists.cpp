#include "agent_chat/tool_lists.h"

#include <algorithm>

namespace app {

namespace {

constexpr std::string_view design_reading[] = {
    "design_summary", "design_read", "design_get_motion_context", "design_get", "design_find", "design_list",
    "design_help",
};
constexpr std::string_view editor_reading[] = {
    "get_editor_status", "get_scene_info", "get_node_info", "look", "list_modules", "get_video_blueprint",
    "get_module_contract", "stage_render_status", "stage_assets", "stage_list", "stage_annotations", "stage_summary",
    "stage_read", "stage_get", "stage_keys", "stage_props", "stage_help", "stage_guide", "stage_check", "stage_frame",
    "stage_screenshot", "stage_timeline",
};
constexpr std::string_view design_changing[] = {
    "design_batch", "design_undo", "design_redo", "design_cursor", "design_to_editor", "design_motion",
    "design_export_video",
};
constexpr std::string_view editor_changing[] = {
    "stage_render", "stage_render_cancel", "stage_import", "stage_new", "stage_open", "stage_save", "stage_apply",
    "stage_batch", "stage_compose", "stage_cursor", "stage_ui", "stage_undo", "stage_redo", "control_viewport",
    "manage_screens", "create_wireframe_slot", "upsert_node", "delete_node", "set_keyframes", "apply_scene_json",
    "save_custom_module", "list_projects_and_models", "ai_invoke_editor_agent", "export_project", "edit_history",
    "edit_timeline", "manage_media", "manage_project", "render_video", "manage_sound", "manage_captions",
    "manage_brand", "make_versions", "use_template", "run_command", "edit_module_code", "check_module_code",
};

}  // namespace

std::span<const std::string_view> reading_tools(ChatSurface surface) {
    return surface == ChatSurface::Design ? std::span<const std::string_view>(design_reading) : editor_reading;
}

std::span<const std::string_view> changing_tools(ChatSurface surface) {
    return surface == ChatSurface::Design ? std::span<const std::string_view>(design_changing) : editor_changing;
}

bool may_page_read(std::string_view tool) {
    return tool != "stage_render_status" && std::ranges::find(editor_reading, tool) != std::end(editor_reading);
}

}  // namespace app
