// What of a design goes into the open film: files with the edits that use them, in one step that can be
// undone.
#pragma once

#include "design/fonts/font_bytes.h"
#include "stage_session/session.h"

namespace app {

// send.cpp. The body is the length of a manifest, the manifest, and the files that come with it.
DesignError send_too_large_error();
DesignResult<stage::JsonValue> send_to_stage(App& app, StageSession& session, std::string_view body);

// font_plan.cpp. Says under which family and path the film would have each font; writes nothing.
struct FontSourceArg {
    std::string key;                              // the page's own name for it
    std::optional<std::string> font_id, bundled;  // as FontSource has them
    std::optional<std::string> style;
    bool operator==(const FontSourceArg&) const = default;
};
DesignResult<stage::JsonValue> plan_stage_fonts(const StageSession& session, uint64_t base_revision,
                                                const std::vector<FontSourceArg>& fonts);

// put_asset.cpp. One picture, as a new one of the film or in the place of an earlier one.
struct PutStageAsset {
    uint64_t base_revision = 0;
    std::string name;
    std::optional<std::string> node_id;
    bool replace = false;  // what came from the same node before
    std::optional<std::string> media_id;
};
DesignResult<stage::JsonValue> put_stage_asset(App& app, StageSession& session, const PutStageAsset& args,
                                               std::string_view png);

// put_font.cpp
DesignResult<stage::JsonValue> put_stage_font(App& app, StageSession& session, uint64_t base_revision,
                                              const FontSource& source);

// cut_picture.cpp. Where the picture lies.
DesignResult<std::string> keep_cut_picture(const std::string& name, std::string_view png);

}  // namespace app
