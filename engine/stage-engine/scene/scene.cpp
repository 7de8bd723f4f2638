/*
 * Checks the settings of a frame, and joins them with one list of layers to a scene for a single
 * moment.
 */
#include "stage-engine/scene/scene.h"

#include "stage-engine/error.h"

namespace stage {

namespace {

bool in_unit(float component) {
    // NaN fails both comparisons, so it is refused too.
    return component >= 0 && component <= 1;
}

}  // namespace

Result<void, EngineError> check_frame_spec(const FrameSpec& frame) {
    const Rgba& back = frame.background;
    if (frame.width == 0 || frame.height == 0) return invalid("프레임 크기는 양수여야 한다");
    if (!in_unit(back.r) || !in_unit(back.g) || !in_unit(back.b) || !in_unit(back.a) ||
        (back.a != 1 && !frame.transparent))
        return invalid("배경색 성분은 0~1이고 불투명 출력의 배경 알파는 1이어야 한다");
    // Settings are valid if clamping leaves them as they are.
    if (clamp_optics_settings(frame.optics) != frame.optics)
        return invalid("광학 설정에 범위를 벗어난 값이 있다");
    return {};
}

Result<Scene, EngineError> make_scene(FrameSpec frame, std::vector<SceneLayer> layers) {
    TRY(check_frame_spec(frame));
    // One list of layers can't show several moments. Several samples are still accepted if the
    // shutter angle is 0.
    if (frame.optics.shutter_samples > 1 && frame.optics.shutter_angle > 0)
        return invalid("셔터 표본이 여러 개면 Scene::sampled로 시각별 레이어를 지정해야 한다");
    return Scene{.frame = std::move(frame), .layers = std::move(layers)};
}

}  // namespace stage
