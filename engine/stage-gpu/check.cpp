/*
 * Formats numbers for error messages and refuses colours and picture sizes that don't fit, handing
 * the reason back as an Invalid error.
 */
#include "stage-gpu/check.h"

#include "base/message.h"
#include "base/text/debug_text.h"
#include "base/text/number_text.h"

namespace stage {
namespace {

// Shared by both overloads of number_list. T is kept, so a float isn't widened to double before it
// is formatted.
template <class T>
std::string list_of(std::span<const T> numbers) {
    std::vector<std::string> forms;
    for (T number : numbers) forms.push_back(debug_number(number));
    return debug_list(forms, false);
}

}  // namespace

std::string number_list(std::span<const double> numbers) {
    return list_of(numbers);
}
std::string number_list(std::span<const float> numbers) {
    return list_of(numbers);
}

Result<void, GpuResourceError> check_color(const Rgba& color) {
    // The negated test also refuses NaN. The message lists all four components, not just the wrong
    // one.
    for (float c : {color.r, color.g, color.b, color.a})
        if (!(c >= 0 && c <= 1))
            return fail(GpuResourceError::Invalid{fill("sRGB 색의 각 성분은 0~1이어야 한다. 입력값은 {}",
                                                       number_list({color.r, color.g, color.b, color.a}))});
    return {};
}

Result<void, GpuResourceError> check_same_size(uint32_t width, uint32_t height, uint32_t wanted_width,
                                               uint32_t wanted_height) {
    // Both sides must match exactly; nothing is scaled to fit.
    if (width == wanted_width && height == wanted_height) return {};
    return fail(GpuResourceError::Invalid{
        fill("합성 입력 크기 {}×{}가 기준 크기 {}×{}와 다르다", width, height, wanted_width, wanted_height)});
}

}  // namespace stage
