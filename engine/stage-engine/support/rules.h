// The rules of the support check, one subject each.
#pragma once

#include "stage-engine/document/checked_layer.h"

namespace stage {

std::string unsupported(std::string_view feature);  // "아직 지원하지 않음. {feature}"

// nullptr when there is none.
const DocLayer* find_layer(const DocVersion& document, std::string_view id);

void check_project_support(Issues& issues, const Project& project);

// Everything about one layer, with what it says of others.
void check_layer_support(Issues& issues, const DocVersion& document, const DocArtboard& artboard,
                         const LayerDraft& draft);

// Its parts; the first thing that is wrong with them.
Result<void, EngineError> check_parts_support(const DocVersion& document, const DocArtboard& artboard,
                                              const LayerDraft& draft);
// Ways to draw a layer that exclude each other, in all that the scenes lead to. They stop only the frames
// that show them.
void check_combinations(Issues& issues, const DocVersion& document);

// All that the scenes lead to: how deep artboards lie in each other, how many layers that makes, and whether
// the pictures of shapes are there.
void check_nesting_support(Issues& issues, const DocVersion& document);

// The files of a document; the findings stand in the order soundtrack, media, fonts.
struct DocumentFiles {
    std::vector<std::optional<FileIdentity>> media, fonts;
    Issues issues;
};
DocumentFiles find_document_files(const Project& project, const std::filesystem::path& folder);

// Every layer in the document's order, and the findings from that. Without the combinations they are those
// that stop all frames.
std::vector<LayerDraft> check_single_layers(const Project& project, const PartKindRegistry& registry,
                                            const CheckedDocument* previous = nullptr);
Issues list_support_issues(const DocVersion& document, std::span<const LayerDraft> layers,
                           const DocumentFiles& files, bool combinations);

}  // namespace stage
