// The scene: everything that a document shows at one moment, as a tree of layers. It is built from the
// document and drawn by the compositor.
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <variant>
#include <vector>

#include "curve/affine.h"
#include "stage-core/camera.h"
#include "stage-core/names.h"
#include "stage-core/part/node.h"
#include "stage-engine/scene/path_mask.h"
#include "stage-gpu/canvas/fill.h"
#include "stage-gpu/passes/matte.h"
#include "stage-gpu/passes/plane.h"
#include "stage-gpu/picture.h"
#include "stage-paint/draw_list.h"

namespace stage {

struct DocLayer;
struct EngineError;
struct LayerContent;
struct EffectNode;   // scene/effect_nodes.h
struct CloudScene;   // stage-3d/cloud_scene.h
struct Composition;  // composition.h: shape parts with pictures that must be rendered first

// Contents never change once they belong to a layer, since caches identify a content by its object.
using ContentPtr = std::shared_ptr<const LayerContent>;

// A group that only moves and fades its layers, and the groups around it. All layers in it share one object,
// which is kept for as long as the groups stay the same.
struct GroupChain {
    std::shared_ptr<const DocLayer> group;
    std::shared_ptr<const GroupChain> outer;
    bool locked = false;  // whether any of them is locked

    GroupChain(std::shared_ptr<const DocLayer> group, std::shared_ptr<const GroupChain> outer);
    ~GroupChain();
};
using GroupChainPtr = std::shared_ptr<const GroupChain>;

// Identifies a layer for picking, and for placing it in space.
struct LayerPickInfo {
    std::string layer;
    GroupChainPtr groups;
    Point anchor;       // in content pixels
    Affine to_content;  // from the layer's own space, which its paths use
    bool locked = false;

    std::vector<std::string> ancestors() const;  // IDs of the groups, outermost first
};

struct SceneLayer {
    Affine transform{};                           // from content pixels to pixels of the layer's canvas
    std::shared_ptr<const LayerPickInfo> pick{};  // null for layers that were added while building the scene
    ContentPtr content{};
    float opacity = 1;
    BlendMode blend = BlendMode::Normal;
    uint32_t blend_seed = 0;
    float additive = 0;           // strength, only for Normal
    bool preserve_alpha = false;  // of what is below
};

// ---- What a layer does to its own picture after drawing it

struct MaskSet {
    Affine to_content;                 // from the layer's own space
    std::vector<PartNode> masks;       // evaluated
    std::vector<PathMask> paths = {};  // for scenes built without a document; applied first
};

struct LayerMatte {
    SceneLayer layer;
    MatteMode mode = MatteMode::Alpha;
};

// How a plane is seen.
struct PlaneView {
    std::optional<CameraSpec> camera;  // unset for one that shows the plane of the canvas unchanged
    Transform3DValues placement;       // for the content's pixels
    FrameSize canvas;
    bool operator==(const PlaneView&) const = default;
};

// A layer that is placed in space. `project_picture` (plane.h) tells how to draw it.
struct LayerPlane {
    PlaneProjection projection;  // from the content to the canvas, before the layer's transform
    // The view behind the projection, from which another one is made if effects have changed the picture's
    // size. If missing, the projection was given from outside: then it only applies to the content's size,
    // and is drawn at the canvas's resolution.
    std::optional<PlaneView> view;
    double depth = 0;      // for sorting planes
    bool pickable = true;  // false: ignored when looking for the layer at a point
};

struct Stages {
    std::optional<double> effect_time;  // unset for that of the frame
    std::shared_ptr<const MaskSet> masks;
    std::vector<std::shared_ptr<const EffectNode>> effects;
    std::shared_ptr<const LayerPlane> plane;
    std::vector<LayerMatte> mattes;
    bool continuous = false;  // drawn at the canvas's resolution
    bool adjustment = false;  // the effects apply to what is below
};

// ---- What a layer shows. Every kind has a size in pixels.

struct VectorContent {
    uint32_t width = 0, height = 0;
    DrawList items;
};
struct PaintContent {
    uint32_t width = 0, height = 0;
    FillDescription fill;
};
struct GroupContent {
    uint32_t width = 0, height = 0;
    std::vector<SceneLayer> layers;  // from bottom to top
};
struct CompositionContent {
    uint32_t width = 0, height = 0;
    std::shared_ptr<const Composition> composition;
};
struct CloudContent {
    uint32_t width = 0, height = 0;
    std::shared_ptr<const CloudScene> scene;
};
struct StagedContent {
    ContentPtr inner;
    Stages stages;
};
struct PictureContent {  // stills, video frames and other textures
    Picture picture;
    bool opaque = false;
};

struct LayerContent {
    std::variant<VectorContent, PaintContent, GroupContent, CompositionContent, CloudContent, StagedContent,
                 PictureContent>
        kind;
};

// Makes a layer without a transform, effects or a name.
SceneLayer wrap_layer_content(LayerContent content);
// The size of the innermost content.
FrameSize measure_layer_node(const LayerContent& content);
inline FrameSize measure_layer_node(const SceneLayer& layer) {
    return measure_layer_node(*layer.content);
}

// Moves a layer, along with mattes on the same canvas. These may refer to further ones, up to 64 levels deep.
// `moved` remembers what has been moved for all layers of a canvas, since a matte can be reached in very many
// ways.
using MovedContents = std::unordered_map<ContentPtr, ContentPtr>;
Result<void, EngineError> transform_layer_tree(SceneLayer& layer, const Affine& by, MovedContents& moved,
                                               uint32_t depth = 0);

}  // namespace stage
