// Adds parts of a design to the open film: files together with the edits that use them, as one step that can
// be undone.
#pragma once

#include "design/fonts/font_bytes.h"
#include "stage_session/session.h"

namespace app {

// send.cpp. The body consists of a manifest's length, the manifest, and the files sent along.
DesignError send_too_large_error();
DesignResult<stage::JsonValue> send_to_stage(App& app, StageSession& session, std::string_view body);

// font_plan.cpp. Tells which family name and path each font would get in the film. Writes nothing.
struct FontSourceArg {
    std::string key;                              // the page's own name for it
    std::optional<std::string> font_id, bundled;  // as FontSource has them
    std::optional<std::string> style;
    bool operator==(const FontSourceArg&) const = default;
};
DesignResult<stage::JsonValue> plan_stage_fonts(const StageSession& session, uint64_t base_revision,
                                                const std::vector<FontSourceArg>& fonts);

// put_asset.cpp. Adds a picture to the film, or replaces an earlier one.
struct PutStageAsset {
    uint64_t base_revision = 0;
    std::string name;
    std::optional<std::string> node_id;
    bool replace = false;  // replaces the picture that came from the same node
    std::optional<std::string> media_id;
};
DesignResult<stage::JsonValue> put_stage_asset(App& app, StageSession& session, const PutStageAsset& args,
                                               std::string_view png);

// put_font.cpp
DesignResult<stage::JsonValue> put_stage_font(App& app, StageSession& session, uint64_t base_revision,
                                              const FontSource& source);

// cut_picture.cpp. Returns the picture's path.
DesignResult<std::string> keep_cut_picture(const std::string& name, std::string_view png);

}  // namespace app
