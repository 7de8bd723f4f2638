// Builds the scene for a frame number.
#include "stage-engine/prepared.h"
#include "stage-engine/render/renderer.h"
#include "stage-engine/scene/build.h"

namespace stage {

// Evaluates the scene once for each moment at which the shutter samples the frame. The first
// result becomes `layers` and the others go to `samples`, which therefore has one entry fewer than
// there are times.
Result<Scene, EngineError> plan_frame_scene(PreparedDocument& document, int64_t frame, bool final_quality) {
    const Project& project = document.project();
    Scene scene{.frame = project_frame_spec(project, frame), .layers = {}};
    scene.frame.final_quality = final_quality;
    const auto shown = TRY(find_scene_at_frame(*document.checked, frame));
    const auto overlay = TRY(find_overlay_at_frame(*document.checked, frame));
    if (!shown && !overlay) {  // between two scenes
        // No samples are added for an empty frame, so the count is set to match.
        scene.frame.optics.shutter_samples = 1;
        return make_scene(std::move(scene.frame), {});
    }
    TRY(check_frame_spec(scene.frame));

    const ArtboardContext* contexts[] = {shown ? &*shown : nullptr, overlay ? &*overlay : nullptr};
    // The scene's range decides if there is a scene. The overlay's range counts only when it is
    // alone.
    const TimeRange& range = (shown ? shown : overlay)->scene->range;
    const OpticsSettings& optics = project.optics;
    bool first = true;
    for (double time :
         shutter_sample_times(optics.shutter_samples, project.fps, frame, optics.shutter_angle)) {
        // The first time is evaluated without looking at the range. With a range of 0 to 5 and
        // times 4.98, 4.99 and 5, the first fills `layers`, the second becomes a sample and the
        // third is left empty, as the end is exclusive.
        if (std::exchange(first, false)) {
            scene.layers = TRY(evaluate_frame_samples(document, contexts[0], contexts[1], time));
        } else if (time >= range.start && time < range.end) {
            scene.samples.push_back(TRY(evaluate_frame_samples(document, contexts[0], contexts[1], time)));
        } else {
            // The shutter never sees the next scene.
            scene.samples.push_back(std::nullopt);
        }
    }
    return scene;
}

Result<RenderedFrame, EngineError> render_frame_pixels(FrameRenderer& renderer, PreparedDocument& document,
                                                       int64_t frame, bool final_quality) {
    return render_and_read_frame(renderer, TRY(plan_frame_scene(document, frame, final_quality)));
}

}  // namespace stage
