// A document that this engine can draw, along with everything that is often needed to build scenes.
#pragma once

#include <filesystem>

#include "stage-doc/session/session.h"
#include "stage-engine/document/part_tree.h"
#include "stage-engine/document/time_map.h"
#include "stage-engine/project_files.h"

namespace stage {

struct CharPropChannel {
    const CharChannel* record;
    CheckedChannel channel;
};

// Everything that follows from a single layer. Versions of a document that share a layer also share this.
struct CheckedLayer {
    LayerPtr layer;
    std::vector<PropChannel> channels;  // sorted by name
    std::vector<CharPropChannel> char_channels;
    CheckedPartLists parts;
    std::optional<LayerTimeMapping> time;
    bool needs_surface = false;  // see group_needs_surface
    bool has_channels() const { return !channels.empty() || !char_channels.empty(); }
};
using CheckedLayerPtr = std::shared_ptr<const CheckedLayer>;

struct CheckedDocument {
    VersionPtr version;
    std::filesystem::path folder;  // the project's folder
    const PartKindRegistry* registry = nullptr;
    SharedMap<CheckedLayerPtr> layers;      // by ID
    std::vector<const DocScene*> scenes;    // by time, without scenes that are too short for a frame
    std::optional<DocScene> overlay_scene;  // shows the artboard over all scenes, for the whole time
    double duration = 0;                    // seconds
    // The files of the document's media and fonts, in the document's order. Files that can't be used are
    // missing.
    std::vector<std::optional<FileIdentity>> media, fonts;

    const Project& project() const { return version->project; }
    // Returns nullptr if there is none.
    const CheckedLayer* find_layer(std::string_view id) const {
        const CheckedLayerPtr* layer = layers.get(id);
        return layer ? layer->get() : nullptr;
    }
};
using CheckedDocumentPtr = std::shared_ptr<const CheckedDocument>;

// Runs both checks, which must not find any errors. If the `previous` version of the document is given, only
// the differences are checked.
Result<CheckedDocumentPtr, EngineError> check_engine_document(VersionPtr version,
                                                              const std::filesystem::path& folder,
                                                              const CheckedDocument* previous = nullptr);
// For a document that hasn't been checked by a session.
Result<CheckedDocumentPtr, EngineError> check_engine_document(const Project& project,
                                                              const std::filesystem::path& folder);

// Whether the group is drawn as a single picture. In other groups the layers are drawn separately, so there
// is no picture that could be masked.
bool group_needs_surface(const DocLayer& layer);

// ---- What is shown at which time

struct ArtboardContext {
    const CheckedDocument* timeline = nullptr;
    const DocScene* scene = nullptr;
    const DocArtboard* artboard = nullptr;
    int64_t frame = 0;
    double offset = 0;  // the project's time minus the artboard's
    double time = 0;    // in the project, or in the artboard that shows this one
};

// Returns nothing between two scenes.
Result<std::optional<ArtboardContext>, EngineError> find_scene_at_frame(const CheckedDocument& document,
                                                                        int64_t frame);
Result<const DocArtboard*, EngineError> find_artboard(const CheckedDocument& document, std::string_view id);
// Returns nullptr if there is none.
const DocArtboard* find_artboard(const DocVersion& document, std::string_view id);
const DocMedia* find_media(const DocVersion& document, std::string_view id);

// The time during which the layer and all groups around it exist. Empty if any of them is hidden.
TimeRange find_visible_range(const CheckedDocument& document, const DocLayer& layer);

}  // namespace stage
