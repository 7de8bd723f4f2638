// What the scene build remembers of a layer from one evaluation to the next, and from one version of the
// document to the next. Everything but `content` is compared with the document before it is used.
#pragma once

#include <map>

#include "stage-doc/records/records.h"
#include "stage-engine/document/part_tree.h"
#include "stage-engine/scene/node.h"
#include "stage-shape/resources.h"
#include "stage-sim/system.h"

namespace stage {

struct DocumentFonts;  // fonts.h

// What a layer's drawing gave, and the sampled values that it was made from. An edit that changes what the
// layer draws must drop it.
struct KeptLayerContent {
    std::vector<PropValue> key;
    SceneLayer drawn;
};

// Settings of the project and the artboard that reach into the drawing of layers.
struct BuildSettings {
    FrameSize artboard;
    FpsParts fps;
    WorkingSpace space = WorkingSpace::Linear;
    std::shared_ptr<const DocumentFonts> fonts;
    bool operator==(const BuildSettings&) const = default;
};

// A picture that shape parts show: where it came from, and its pixels as they want them.
struct KeptPicture {
    ContentPtr source;
    ShapePicture pixels;
};
using PartPictures = std::map<std::string, ContentPtr, std::less<>>;  // by medium or artboard

// Where the parts of a shape layer stand: clouds in space, and the drawings beside them.
struct PartsPlace {
    Transform3DValues clouds;
    Affine drawings = {};
    bool operator==(const PartsPlace&) const = default;
};

// What the parts of a shape layer gave, and all that it was made from.
struct KeptPartsContent {
    PartNodes parts;
    BuildSettings settings;
    PartsPlace place;
    PartPictures pictures;
    std::optional<double> time;  // of paths that follow a formula
    ContentPtr content;
    Affine placement;
};

// A layer that no time changes, with all that is done to its picture.
struct StillLayer {
    LayerPtr layer;
    GroupChainPtr groups;
    BuildSettings settings;
    ContentPtr picture;              // of a still that the layer shows
    std::optional<SceneLayer> node;  // none: nothing shows
};

// Its steps don't depend on the frames that were seen, so it can go on as long as the part is the same.
struct KeptSimulation {
    Part part;
    FrameSize canvas;
    uint64_t key = 0;  // another one for another part or canvas
    ParticleSystemState state;
    std::optional<uint32_t> step;  // of the node
    std::shared_ptr<const EffectNode> node;
};

struct LayerMemory {
    uint64_t used = 0;  // the last moment that evaluated the layer
    std::optional<KeptLayerContent> content;
    std::optional<KeptPartsContent> parts;
    std::map<std::string, KeptPicture, std::less<>> pictures;  // by medium or artboard
    std::optional<StillLayer> still;
    GroupChainPtr chain;  // of a group: itself and those around it
    // What was made last, given out again when the new one is equal. Two of each, since a blend of two frames
    // needs both.
    std::array<ContentPtr, 2> group, staged;
    std::shared_ptr<const MaskSet> masks;
    std::map<std::string, std::shared_ptr<const EffectNode>, std::less<>> effects;  // by part
    std::map<std::string, KeptSimulation, std::less<>> simulations;
};

}  // namespace stage
