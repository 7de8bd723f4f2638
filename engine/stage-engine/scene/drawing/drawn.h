// Draws shape, solid and text layers that have no parts.
#pragma once

#include "stage-engine/document/props.h"
#include "stage-engine/prepared.h"
#include "stage-engine/scene/drawing/drawing.h"

namespace stage {

// Only draws again if a relevant property has changed: moving, turning and fading a layer costs nothing.
Result<PlacedContent, EngineError> build_drawn_content(PreparedDocument& document,
                                                       const EvaluatedLayerProps& props);

// Draws it anew. Only texts need fonts.
Result<PlacedContent, EngineError> draw_plain_layer(const DocumentFonts* fonts,
                                                    const EvaluatedLayerProps& props);

// text_drawing.cpp
Result<PlacedContent, EngineError> draw_text(const DocumentFonts& fonts, const EvaluatedLayerProps& props);

}  // namespace stage
