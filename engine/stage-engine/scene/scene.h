// A frame to be drawn: its settings, and the layers at each moment that it shows.
#pragma once

#include "base/result.h"
#include "stage-core/frame_time.h"
#include "stage-core/optics.h"
#include "stage-engine/scene/node.h"

namespace stage {

struct EngineError;

struct FrameSpec {
    Rgba background = {0, 0, 0, 1};
    uint32_t width = 0, height = 0;
    FpsParts fps = {};
    int64_t frame = 0;
    OpticsSettings optics = {};
    bool transparent = false;    // the picture keeps its alpha
    bool final_quality = false;  // for exports
    bool gamma = false;          // the document's working space has sRGB-encoded values
    double scale = 1;            // its pixels per pixel of the document; drafts have fewer
};
Result<void, EngineError> check_frame_spec(const FrameSpec& frame);

struct Scene {
    FrameSpec frame;
    std::vector<SceneLayer> layers;  // from bottom to top
    // The layers at later moments of a frame with motion blur. Nothing means that they are the same as at the
    // first.
    std::vector<std::optional<std::vector<SceneLayer>>> samples = {};
};
// For a single moment.
Result<Scene, EngineError> make_scene(FrameSpec frame, std::vector<SceneLayer> layers);

}  // namespace stage
