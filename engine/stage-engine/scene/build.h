// From a document at a time to the layers that are drawn.
#pragma once

#include "stage-engine/scene/scene.h"

namespace stage {

struct ArtboardContext;  // checked.h
struct CheckedDocument;
struct PreparedDocument;  // prepared.h
struct Project;

// When memory runs out, only the frame fails that needed it.
std::unexpected<EngineError> frame_memory_error();

// The whole frame as the project sets it.
FrameSpec project_frame_spec(const Project& project, int64_t frame);

// Of the artboard that lies over all scenes; none when the project has none.
Result<std::optional<ArtboardContext>, EngineError> find_overlay_at_frame(const CheckedDocument& document,
                                                                          int64_t frame);

// The layers at one moment, those of the overlay last. With `time`, a moment within the contexts' frame;
// without, the beginning of the frame. A context that isn't there is null.
Result<std::vector<SceneLayer>, EngineError> evaluate_frame_samples(PreparedDocument& document,
                                                                    const ArtboardContext* scene,
                                                                    const ArtboardContext* overlay,
                                                                    std::optional<double> time = {});

// A part of the frame, in pixels of the project.
struct PreviewRegion {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};
// Without motion blur. The scale is above 0 and at most 1.
Result<Scene, EngineError> build_preview_scene(PreparedDocument& document, int64_t frame,
                                               const PreviewRegion& region, double scale);
Result<Scene, EngineError> build_frame_scene(PreparedDocument& document, int64_t frame, double scale);

}  // namespace stage
