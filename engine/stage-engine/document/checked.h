// A document that this engine can draw, with what the scene build asks of it again and again.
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

// All that follows from a layer alone. Versions of a document share those of the layers that they share.
struct CheckedLayer {
    LayerPtr layer;
    std::vector<PropChannel> channels;  // by name
    std::vector<CharPropChannel> char_channels;
    CheckedPartLists parts;
    std::optional<LayerTimeMapping> time;
    bool needs_surface = false;  // see group_needs_surface
    bool has_channels() const { return !channels.empty() || !char_channels.empty(); }
};
using CheckedLayerPtr = std::shared_ptr<const CheckedLayer>;

struct CheckedDocument {
    VersionPtr version;
    std::filesystem::path folder;  // of the project's files
    const PartKindRegistry* registry = nullptr;
    SharedMap<CheckedLayerPtr> layers;      // by ID
    std::vector<const DocScene*> scenes;    // by time, without those that hold no frame
    std::optional<DocScene> overlay_scene;  // the artboard over every scene, as a scene of the whole time
    double duration = 0;                    // seconds
    // The files of the document's media and fonts, in its order; none where a file can't be used.
    std::vector<std::optional<FileIdentity>> media, fonts;

    const Project& project() const { return version->project; }
    // nullptr when there is none.
    const CheckedLayer* find_layer(std::string_view id) const {
        const CheckedLayerPtr* layer = layers.get(id);
        return layer ? layer->get() : nullptr;
    }
};
using CheckedDocumentPtr = std::shared_ptr<const CheckedDocument>;

// The gate of the engine: both checks must find no error. With the `previous` version of the document only
// what differs is looked at.
Result<CheckedDocumentPtr, EngineError> check_engine_document(VersionPtr version,
                                                              const std::filesystem::path& folder,
                                                              const CheckedDocument* previous = nullptr);
// For a document that no session has checked.
Result<CheckedDocumentPtr, EngineError> check_engine_document(const Project& project,
                                                              const std::filesystem::path& folder);

// Whether the group is drawn as one picture. The layers of other groups stand on their own, and those groups
// have no picture that a mask could use.
bool group_needs_surface(const DocLayer& layer);

// ---- What is shown when

struct ArtboardContext {
    const CheckedDocument* timeline = nullptr;
    const DocScene* scene = nullptr;
    const DocArtboard* artboard = nullptr;
    int64_t frame = 0;
    double offset = 0;  // the project's time minus the artboard's
    double time = 0;    // of the project, or of the artboard that shows this one
};

// None between two scenes.
Result<std::optional<ArtboardContext>, EngineError> find_scene_at_frame(const CheckedDocument& document,
                                                                        int64_t frame);
Result<const DocArtboard*, EngineError> find_artboard(const CheckedDocument& document, std::string_view id);
// nullptr when there is none.
const DocArtboard* find_artboard(const DocVersion& document, std::string_view id);
const DocMedia* find_media(const DocVersion& document, std::string_view id);

// When the layer and all groups around it are there; empty when one of them is hidden.
TimeRange find_visible_range(const CheckedDocument& document, const DocLayer& layer);

}  // namespace stage
