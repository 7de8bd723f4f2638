/*
 * Checks the input of an adjustment layer and leaves the blending to the compositor's executor.
 * All three pictures must pass check_working, and the other two must have the size of `original`.
 */
#include "stage-gpu/passes/adjust.h"

#include "base/message.h"
#include "stage-gpu/canvas/executor.h"
#include "stage-gpu/check.h"

namespace stage {

Result<Picture, GpuResourceError> run_adjustment_pass(const Compositor& compositor, const Picture& original,
                                                      const Picture& processed, const Picture& layer,
                                                      float opacity) {
    for (const Picture* picture : {&original, &processed, &layer}) TRY(check_working(*picture));
    for (const Picture* picture : {&processed, &layer})
        TRY(check_same_size(picture->width(), picture->height(), original.width(), original.height()));
    // Written as a negation so that NaN, for which both comparisons are false, is refused too.
    if (!(opacity >= 0 && opacity <= 1))
        return fail(
            GpuResourceError::Invalid{fill("조정 레이어 불투명도는 0~1이어야 한다. 입력값은 {}", opacity)});
    return compositor.executor->adjust(compositor, original, processed, layer, opacity);
}

}  // namespace stage
