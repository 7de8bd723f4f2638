// Converts the text of a layer to what the text library needs.
#pragma once

#include "stage-engine/document/props.h"
#include "stage-engine/fonts.h"
#include "stage-text/layout/layout.h"

namespace stage {

// The registered family for a name in the document.
Result<std::string, EngineError> find_document_font(const DocumentFonts& fonts, std::string_view family);

// Text in a box has styles, paragraphs and lists; text without a box has a single style.
Result<bool, EngineError> is_text_boxed(const EvaluatedLayerProps& props);
Result<TextSource, EngineError> build_text_source(const DocumentFonts& fonts,
                                                  const EvaluatedLayerProps& props, std::string_view text);
Result<TextLayoutRequest, EngineError> read_plain_text(const DocumentFonts& fonts,
                                                       const EvaluatedLayerProps& props);

// Returns "아직 지원하지 않음. {layer}의 글. …" if the text library can't do something, otherwise its own
// error.
EngineError text_layer_error(const DocLayer& layer, TextError error);
// Fails if characters are missing from all fonts, unless the layer wants boxes instead.
Result<void, EngineError> check_missing_characters(const EvaluatedLayerProps& props,
                                                   std::string_view missing);

}  // namespace stage
