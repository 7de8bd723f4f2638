// The scene: what a document shows at one time, as a tree of layers. The scene build makes it, the compositor
// draws it.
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

// Contents never change once a layer holds them: caches know a content by its object.
using ContentPtr = std::shared_ptr<const LayerContent>;

// A group that only places and fades its layers, and those around it. All layers in it share one object,
// which stays as long as the groups do.
struct GroupChain {
    std::shared_ptr<const DocLayer> group;
    std::shared_ptr<const GroupChain> outer;
    bool locked = false;  // one of them

    GroupChain(std::shared_ptr<const DocLayer> group, std::shared_ptr<const GroupChain> outer);
    ~GroupChain();
};
using GroupChainPtr = std::shared_ptr<const GroupChain>;

// Who a layer is, for picking and for its place in space.
struct LayerPickInfo {
    std::string layer;
    GroupChainPtr groups;
    Point anchor;       // in content pixels
    Affine to_content;  // from the layer's own space, in which its paths are given
    bool locked = false;

    std::vector<std::string> ancestors() const;  // the groups' names, outermost first
};

struct SceneLayer {
    Affine transform{};                           // content pixels to pixels of the canvas that it lies on
    std::shared_ptr<const LayerPickInfo> pick{};  // none on layers that the build adds
    ContentPtr content{};
    float opacity = 1;
    BlendMode blend = BlendMode::Normal;
    uint32_t blend_seed = 0;
    float additive = 0;           // strength, with Normal only
    bool preserve_alpha = false;  // of what lies below
};

// ---- What a layer does to its own picture after it is drawn

struct MaskSet {
    Affine to_content;                 // from layer space
    std::vector<PartNode> masks;       // evaluated
    std::vector<PathMask> paths = {};  // of scenes that are built by hand; they come first
};

struct LayerMatte {
    SceneLayer layer;
    MatteMode mode = MatteMode::Alpha;
};

// How a plane is seen.
struct PlaneView {
    std::optional<CameraSpec> camera;  // none: one that shows the plane of the canvas as it is
    Transform3DValues placement;       // of the content's pixels
    FrameSize canvas;
    bool operator==(const PlaneView&) const = default;
};

// A layer that stands in space. `project_picture` (plane.h) says how to draw it.
struct LayerPlane {
    PlaneProjection projection;  // of the content, onto what the layer's transform carries to the canvas
    // It gave the projection, and gives another one where effects have changed the picture's size. None: the
    // projection came from outside, holds for the content's size only, and is drawn at the canvas's
    // resolution.
    std::optional<PlaneView> view;
    double depth = 0;      // by which planes are ordered
    bool pickable = true;  // false: whoever looks for the layer under a point passes over it
};

struct Stages {
    std::optional<double> effect_time;  // none: the frame's
    std::shared_ptr<const MaskSet> masks;
    std::vector<std::shared_ptr<const EffectNode>> effects;
    std::shared_ptr<const LayerPlane> plane;
    std::vector<LayerMatte> mattes;
    bool continuous = false;  // drawn at the canvas's resolution
    bool adjustment = false;  // the effects apply to what lies below
};

// ---- What a layer shows. Each kind has a size in pixels.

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
    std::vector<SceneLayer> layers;  // bottom first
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
struct PictureContent {  // stills, video frames, textures of others
    Picture picture;
    bool opaque = false;
};

struct LayerContent {
    std::variant<VectorContent, PaintContent, GroupContent, CompositionContent, CloudContent, StagedContent,
                 PictureContent>
        kind;
};

// Without transform, effects or a name.
SceneLayer wrap_layer_content(LayerContent content);
// Of the innermost content.
FrameSize measure_layer_node(const LayerContent& content);
inline FrameSize measure_layer_node(const SceneLayer& layer) {
    return measure_layer_node(*layer.content);
}

// Moves a layer, and the mattes that lie on the same canvas. They may refer to each other 64 deep. `moved`:
// what was moved already, for all layers of one canvas: each has a great many ways to the same matte.
using MovedContents = std::unordered_map<ContentPtr, ContentPtr>;
Result<void, EngineError> transform_layer_tree(SceneLayer& layer, const Affine& by, MovedContents& moved,
                                               uint32_t depth = 0);

}  // namespace stage
