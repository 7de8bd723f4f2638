// Instructions that agents get first, depending on the tools that they can reach.
#pragma once

#include <string_view>

namespace app {

// Sent when the endpoint is in stage mode and its session has live_cursor set. call_any_tool
// refuses the stage's edit tools in that state, so this text must not send agents to stage_batch
// or its like.
inline constexpr std::string_view live_instructions =
    "Live mode. Use stage_guide for editing guidance only. Use stage_ui for editor button discovery and "
    "clicks "
    "including Add Scene. Use stage_cursor for drawing and animation. Use stage_summary only for missing "
    "context. "
    "Do not retry stopped or conflicting edits. If unsupported, explain the limitation.";

// Sent in stage mode without a live cursor. Tools named here have to begin with "stage_", since
// call_tool answers any other name in this mode with an error.
inline constexpr std::string_view stage_instructions =
    "Use stage tools for the current project. Consult stage_guide for workflows, especially shader (WGSL) "
    "and "
    "materials (node wiring). An empty scene list is valid. Use stage_cursor for collaborative drawing, "
    "paths, "
    "masks and animation in the open editor. Use stage_compose for other new motion scenes. Edits include "
    "check "
    "results. Use the current revision. Never open, replace, save or export a project unless requested.";

// Sent outside stage mode. instructions() appends the guide to module formats and the code_js
// contract straight after the last character, adding no separator of its own. As a raw string, the
// text reaches agents with its line breaks and backticks as written, and it would end early at a
// closing bracket followed directly by a double quote.
inline constexpr std::string_view editor_instructions =
    R"(This server controls the user's live desktop editor. Everything that the editor and its built-in AI can do is available as structured JSON and live JavaScript, and `look` shows you the rendered viewport.

The new GPU stage has tools of its own: start with `stage_summary`, `stage_guide`, `stage_help` and `stage_props`, edit with `stage_batch` and the latest revision as `base_revision`, then use `stage_check` and `stage_save`. For the timeline, work in this order:

1. Inspect: `get_editor_status`, then `get_scene_info`.
2. Look: `look` is your eyes. Take single frames with render, blueprint or wireframe shading, or a film strip of several frames.
3. Author wireframe-first: `manage_screens` and `create_wireframe_slot` place the structure in percentage bounds. Then turn slots into modules, by `save_custom_module` and `upsert_node` or by `ai_invoke_editor_agent`: with the slot's `track_id` and a `module_id`, the module is laid out in the slot's bounds. `gizmo_bounds` does the same for any clip. Sizes among `params` are per cent of the shorter side of the bounds, so flat ones need larger values.
4. Keep full control of JSON and code: `transform`, `keyframes` with cubic-bezier control points, `gizmo_bounds`, `params`, `motion_channels`. `x` and `y` are pixels from the centre, `rotation` is in degrees, and scales and `opacity` are factors: 1 is 100 %. Modules have a template format and a `code_js` format: read `get_module_contract` first, test with `check_module_code`, and show drafts through `edit_module_code`. Frame ranges are half-open: `end_frame` is excluded.
5. Use the whole editor: `edit_timeline`, `manage_media`, `manage_project`, `run_command`, `use_template`, `manage_brand`, `manage_captions`, `make_versions`; `manage_sound` once the visuals are placed.
6. Build on analysed videos with `get_video_blueprint`; finish with `render_video` or `export_project`.)";

}  // namespace app
