// Composed and animated text as draw items.
#pragma once

#include "stage-text/anim/animate.h"

namespace stage {

ComposedText paint_text_glyphs(const TextSource& source, const TextComposeContext& context,
                               const AnimatedText& text);

// --- Its parts

// The lines under and through the text.
void paint_decorations(const TextSource& source, const TextComposeContext& context, const AnimatedText& text,
                       ComposedText& out);

}  // namespace stage
