// Converts composed and animated text to draw items.
#pragma once

#include "stage-text/anim/animate.h"

namespace stage {

ComposedText paint_text_glyphs(const TextSource& source, const TextComposeContext& context,
                               const AnimatedText& text);

// --- Steps of painting

// Draws the lines under and through the text.
void paint_decorations(const TextSource& source, const TextComposeContext& context, const AnimatedText& text,
                       ComposedText& out);

}  // namespace stage
