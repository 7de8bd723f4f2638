/*
 * Evaluates the layers of a frame and turns them into a scene of the requested size. The scene's
 * and the overlay's contexts are evaluated one after the other between the beginning and the end
 * of a media moment, and their layers are put into one list. A preview then moves all these layers
 * from project pixels to its own pixels. A whole frame is simply a preview whose region is the
 * full project.
 */
#include "stage-engine/scene/build.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-engine/document/media_frames.h"
#include "stage-engine/scene/evaluate.h"

namespace stage {

namespace {

// For a moment after the end of the scene, uses the beginning of the frame instead.
Result<ArtboardContext, EngineError> move_to_sample(ArtboardContext context, double time) {
    const FpsParts fps = context.timeline->project().fps;
    // A frame includes its beginning but not its end, which belongs to the next frame.
    const bool in_frame =
        time_of_frame(fps, context.frame) <= time && time < time_of_frame(fps, context.frame + 1);
    if (context.scene->artboard != context.artboard->id || !in_frame)
        return invalid(fill("최상위 그림판의 {}번 프레임에 속하는 표본 시각이 필요하다. 입력은 {}초다",
                            context.frame, time));
    const TimeRange& range = context.scene->range;
    // At 24 frames per second, frame 24 lasts from 1 s to about 1.042 s. If the scene ends at 1.02
    // s, a sample at 1.03 s is evaluated at 1 s, while one at 1.01 s stays as it is.
    context.time = range.start <= time && time < range.end ? time : time_of_frame(fps, context.frame);
    return context;
}

bool is_inside(const PreviewRegion& region, const Project& project) {
    // NaN fails every comparison here. An infinite x0 or y0 fails as well, since the finite x1 or
    // y1 would have to be larger.
    return std::isfinite(region.x1) && std::isfinite(region.y1) && region.x0 >= 0 && region.y0 >= 0 &&
           region.x1 > region.x0 && region.y1 > region.y0 && region.x1 <= project.width &&
           region.y1 <= project.height;
}

uint32_t scaled_side(double side, double scale) {
    // Keeps at least one pixel: a side of 3 at a scale of 0.1 would otherwise round to 0.
    return uint32_t(std::max(std::round(scale * side), 1.0));
}

}  // namespace

std::unexpected<EngineError> frame_memory_error() {
    return invalid("프레임을 그릴 메모리가 부족하다");
}

FrameSpec project_frame_spec(const Project& project, int64_t frame) {
    return {.background = project.background,
            .width = project.width,
            .height = project.height,
            .fps = project.fps,
            .frame = frame,
            .optics = project.optics,
            .gamma = project.working_space == WorkingSpace::Gamma};
}

Result<std::optional<ArtboardContext>, EngineError> find_overlay_at_frame(const CheckedDocument& document,
                                                                          int64_t frame) {
    // No overlay is a normal result, but an overlay whose artboard can't be found is an error.
    if (!document.overlay_scene) return std::nullopt;
    const DocScene& scene = *document.overlay_scene;
    return ArtboardContext{.timeline = &document,
                           .scene = &scene,
                           .artboard = TRY(find_artboard(document, scene.artboard)),
                           .frame = frame,
                           .time = time_of_frame(document.project().fps, frame)};
}

Result<std::vector<SceneLayer>, EngineError> evaluate_frame_samples(PreparedDocument& document,
                                                                    const ArtboardContext* scene,
                                                                    const ArtboardContext* overlay,
                                                                    std::optional<double> time) try {
    std::vector<SceneLayer> layers;
    document.shown_artboards.clear();
    // The scene's time takes precedence, and the overlay's is used only when there is no scene.
    if (const ArtboardContext* shown = scene ? scene : overlay)
        begin_media_moment(document, time.value_or(shown->time));
    for (const ArtboardContext* context : {scene, overlay}) {
        if (!context) continue;
        // With an explicit time, both contexts must pass the check, so one sample outside the
        // frame fails the whole evaluation.
        const ArtboardContext moment = time ? TRY(move_to_sample(*context, *time)) : *context;
        std::vector<SceneLayer> built = TRY(build_artboard_layers(document, moment, 0));
        std::ranges::move(built, std::back_inserter(layers));
    }
    end_media_moment(document);
    return layers;
} catch (const std::bad_alloc&) {  // most likely caused by a large picture
    return frame_memory_error();
}

Result<Scene, EngineError> build_preview_scene(PreparedDocument& document, int64_t frame,
                                               const PreviewRegion& region, double scale) {
    const Project& project = document.project();
    // The negated form also refuses a scale of NaN.
    if (!(scale > 0 && scale <= 1) || !is_inside(region, project))
        return invalid("미리보기 배율은 0 초과 1 이하이고 관심 영역은 그림판 안이어야 한다");
    const double across = region.x1 - region.x0, down = region.y1 - region.y0;
    FrameSpec spec = project_frame_spec(project, frame);
    spec.width = scaled_side(across, scale);
    spec.height = scaled_side(down, scale);
    spec.optics.shutter_samples = 1;
    spec.scale = scale;

    const auto shown = TRY(find_scene_at_frame(*document.checked, frame));
    const auto overlay = TRY(find_overlay_at_frame(*document.checked, frame));
    std::vector<SceneLayer> layers =
        TRY(evaluate_frame_samples(document, shown ? &*shown : nullptr, overlay ? &*overlay : nullptr));
    // Divides the rounded sizes by the region instead of using the scale, so that the region fills
    // the picture exactly. A width of 101 at 0.5 gives 51 pixels and a factor of 51/101. The
    // translation applies first and brings the region's corner to zero.
    const Affine to_preview =
        Affine::scale(spec.width / across, spec.height / down) * Affine::translate({-region.x0, -region.y0});
    MovedContents moved;
    for (SceneLayer& layer : layers) TRY(transform_layer_tree(layer, to_preview, moved));
    return make_scene(std::move(spec), std::move(layers));
}

Result<Scene, EngineError> build_frame_scene(PreparedDocument& document, int64_t frame, double scale) {
    const Project& project = document.project();
    return build_preview_scene(document, frame, {0, 0, double(project.width), double(project.height)}, scale);
}

}  // namespace stage
