// Builds the layers to be drawn from a document at a given time.
#pragma once

#include "stage-engine/scene/scene.h"

namespace stage {

struct ArtboardContext;  // checked.h
struct CheckedDocument;
struct PreparedDocument;  // prepared.h
struct Project;

// If memory runs out, only the frame that needed it fails.
std::unexpected<EngineError> frame_memory_error();

// The settings for a whole frame of the project.
FrameSpec project_frame_spec(const Project& project, int64_t frame);

// For the artboard that is shown over all scenes. Returns nothing if the project has none.
Result<std::optional<ArtboardContext>, EngineError> find_overlay_at_frame(const CheckedDocument& document,
                                                                          int64_t frame);

// The layers at one moment, with those of the overlay last. `time` is a moment within the frame; without it,
// the frame's beginning is used. Contexts may be null.
Result<std::vector<SceneLayer>, EngineError> evaluate_frame_samples(PreparedDocument& document,
                                                                    const ArtboardContext* scene,
                                                                    const ArtboardContext* overlay,
                                                                    std::optional<double> time = {});

// A part of the frame, in pixels of the project.
struct PreviewRegion {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};
// Without motion blur. The scale must be above 0 and at most 1.
Result<Scene, EngineError> build_preview_scene(PreparedDocument& document, int64_t frame,
                                               const PreviewRegion& region, double scale);
Result<Scene, EngineError> build_frame_scene(PreparedDocument& document, int64_t frame, double scale);

}  // namespace stage
