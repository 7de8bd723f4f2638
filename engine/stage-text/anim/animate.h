// Characters moved, turned, coloured and replaced by the animators of a text.
#pragma once

#include "stage-text/anim/selector.h"
#include "stage-text/frame/frame.h"

namespace stage {

struct TextPaint {
    std::vector<Rgba> fills;
    std::vector<TextStroke> strokes;
};

struct CharAnimState {
    Affine transform;  // text in space is seen from the front
    double opacity = 1;
    Point blur;
    uint32_t paint = 0;  // of the text's paints
};

struct AnimatedText {
    ComposedFrame frame;
    std::vector<CharAnimState> states;  // one for each character
    std::vector<TextPaint> paints;      // those of the spans, then what animators made of them
};

Result<AnimatedText, TextError> apply_text_animators(const FontRegistry& fonts, const TextSource& source,
                                                     const TextComposeContext& context, ComposedFrame frame);

// --- Its steps

// An animator with the characters that it changes at all.
struct WeightedAnimator {
    const TextAnimator* animator;
    std::vector<uint32_t> characters;
    std::vector<Weight> weights;
};
std::vector<WeightedAnimator> weigh_animators(const TextSource& source, const TextComposeContext& context,
                                              const TextBlockLayout& block);

// Replaces characters by others or by other forms of theirs, and moves what follows them.
Result<void, TextError> reshape_characters(const FontRegistry& fonts, const TextSource& source,
                                           const TextComposeContext& context,
                                           const std::vector<WeightedAnimator>& animators,
                                           TextBlockLayout& block);

// What each character turns and grows around.
std::vector<Point> find_pivots(const TextSource& source, const TextComposeContext& context,
                               const TextBlockLayout& block);

void adjust_colour(Rgba& color, const ColorAdjust& adjust, double weight);

}  // namespace stage
