// Checks the numbers in a text source before anything is laid out. Reports the first error in the order of
// the record.
#pragma once

#include "stage-text/source.h"

namespace stage {

Result<void, TextError> check_text_source(const TextSource& source);

// `owner` is how messages name the animator.
Result<void, TextError> check_text_animator(const std::string& owner, const TextAnimator& animator,
                                            size_t span_count);

}  // namespace stage
