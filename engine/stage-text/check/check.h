// The numbers of a text source, before anything is laid out. The first fault in the order of the record
// counts.
#pragma once

#include "stage-text/source.h"

namespace stage {

Result<void, TextError> check_text_source(const TextSource& source);

// `owner` is what messages call the animator.
Result<void, TextError> check_text_animator(const std::string& owner, const TextAnimator& animator,
                                            size_t span_count);

}  // namespace stage
