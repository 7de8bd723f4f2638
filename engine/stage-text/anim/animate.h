// Applies the animators of a text, which move, turn, colour and replace characters.
#pragma once

#include "stage-text/anim/selector.h"
#include "stage-text/frame/frame.h"

namespace stage {

struct TextPaint {
    std::vector<Rgba> fills;
    std::vector<TextStroke> strokes;
};

struct CharAnimState {
    Affine transform;  // for text in space: as seen from the front
    double opacity = 1;
    Point blur;
    uint32_t paint = 0;  // index in the text's paints
};

struct AnimatedText {
    ComposedFrame frame;
    std::vector<CharAnimState> states;  // one for each character
    std::vector<TextPaint> paints;      // those of the spans, then those changed by animators
};

Result<AnimatedText, TextError> apply_text_animators(const FontRegistry& fonts, const TextSource& source,
                                                     const TextComposeContext& context, ComposedFrame frame);

// --- Its steps

// An animator, and the characters that it changes.
struct WeightedAnimator {
    const TextAnimator* animator;
    std::vector<uint32_t> characters;
    std::vector<Weight> weights;
};
std::vector<WeightedAnimator> weigh_animators(const TextSource& source, const TextComposeContext& context,
                                              const TextBlockLayout& block);

// Replaces characters with others or with other forms of themselves, and moves what follows them.
Result<void, TextError> reshape_characters(const FontRegistry& fonts, const TextSource& source,
                                           const TextComposeContext& context,
                                           const std::vector<WeightedAnimator>& animators,
                                           TextBlockLayout& block);

// The point around which each character turns and grows.
std::vector<Point> find_pivots(const TextSource& source, const TextComposeContext& context,
                               const TextBlockLayout& block);

void adjust_colour(Rgba& color, const ColorAdjust& adjust, double weight);

}  // namespace stage
