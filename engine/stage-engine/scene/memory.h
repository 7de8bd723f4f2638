// What is remembered about a layer between evaluations, and between versions of the document. Everything
// except `content` is compared with the document before it is reused.
#pragma once

#include <map>

#include "stage-doc/records/records.h"
#include "stage-engine/document/part_tree.h"
#include "stage-engine/scene/node.h"
#include "stage-shape/resources.h"
#include "stage-sim/system.h"

namespace stage {

struct DocumentFonts;  // fonts.h

// The result of drawing a layer, and the sampled values that it was made from. Must be dropped when an edit
// changes what the layer draws.
struct KeptLayerContent {
    std::vector<PropValue> key;
    SceneLayer drawn;
};

// Settings of the project and the artboard that affect how layers are drawn.
struct BuildSettings {
    FrameSize artboard;
    FpsParts fps;
    WorkingSpace space = WorkingSpace::Linear;
    std::shared_ptr<const DocumentFonts> fonts;
    bool operator==(const BuildSettings&) const = default;
};

// A picture shown by shape parts: its source, and the pixels converted for them.
struct KeptPicture {
    ContentPtr source;
    ShapePicture pixels;
};
using PartPictures = std::map<std::string, ContentPtr, std::less<>>;  // by ID of a medium or an artboard

// The positions for the parts of a shape layer: for clouds in space, and for the drawings next to them.
struct PartsPlace {
    Transform3DValues clouds;
    Affine drawings = {};
    bool operator==(const PartsPlace&) const = default;
};

// The result of drawing the parts of a shape layer, and everything that it was made from.
struct KeptPartsContent {
    PartNodes parts;
    BuildSettings settings;
    PartsPlace place;
    PartPictures pictures;
    std::optional<double> time;  // for paths computed from formulas
    ContentPtr content;
    Affine placement;
};

// A layer that doesn't change over time, with everything that is done to its picture.
struct StillLayer {
    LayerPtr layer;
    GroupChainPtr groups;
    BuildSettings settings;
    ContentPtr picture;              // if the layer shows a still
    std::optional<SceneLayer> node;  // nothing if the layer doesn't show
};

// A simulation's steps don't depend on which frames were shown, so it can continue for as long as the part
// stays the same.
struct KeptSimulation {
    Part part;
    FrameSize size;    // of the layer
    uint64_t key = 0;  // changes with the part and the size
    ParticleSystemState state;
    std::optional<uint32_t> step;  // the step that the node shows
    std::shared_ptr<const EffectNode> node;
};

struct LayerMemory {
    uint64_t used = 0;  // the last moment that evaluated the layer
    std::optional<KeptLayerContent> content;
    std::optional<KeptPartsContent> parts;
    std::map<std::string, KeptPicture, std::less<>> pictures;  // by ID of a medium or an artboard
    std::optional<StillLayer> still;
    GroupChainPtr chain;  // for a group: itself and those around it
    // The latest results, which are reused if the new ones are equal. There are two of each, since blending
    // two frames needs both.
    std::array<ContentPtr, 2> group, staged;
    std::shared_ptr<const MaskSet> masks;
    std::map<std::string, std::shared_ptr<const EffectNode>, std::less<>> effects;  // by part
    std::map<std::string, KeptSimulation, std::less<>> simulations;
};

}  // namespace stage
