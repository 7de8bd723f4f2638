// The rules of the support check, with one function for each subject.
#pragma once

#include "stage-engine/document/checked_layer.h"

namespace stage {

std::string unsupported(std::string_view feature);  // returns "아직 지원하지 않음. {feature}"

// Returns nullptr if there is none.
const DocLayer* find_layer(const DocVersion& document, std::string_view id);

void check_project_support(Issues& issues, const Project& project);

// Checks everything about one layer, including its references to others.
void check_layer_support(Issues& issues, const DocVersion& document, const DocArtboard& artboard,
                         const LayerDraft& draft);

// Checks its parts, and returns the first error.
Result<void, EngineError> check_parts_support(const DocVersion& document, const DocArtboard& artboard,
                                              const LayerDraft& draft);
// Draws the layer's shapes once. Some of their problems only turn out then.
Result<void, EngineError> check_drawn_parts(const LayerDraft& draft);

// Checks everything that the scenes show for combinations that can't be drawn. These errors only affect the
// frames that show them.
void check_combinations(Issues& issues, const DocVersion& document);

// Checks everything that the scenes show: how deeply artboards are nested, how many layers that makes, and
// whether the pictures used by shapes exist.
void check_nesting_support(Issues& issues, const DocVersion& document);

// The files of a document. Issues are in the order soundtrack, media, fonts.
struct DocumentFiles {
    std::vector<std::optional<FileIdentity>> media, fonts;
    Issues issues;
};
DocumentFiles find_document_files(const Project& project, const std::filesystem::path& folder);

// Checks every layer in the order of the document, and then lists the issues. Without `combinations`, only
// those that affect all frames are listed.
std::vector<LayerDraft> check_single_layers(const Project& project, const PartKindRegistry& registry,
                                            const CheckedDocument* previous = nullptr);
Issues list_support_issues(const DocVersion& document, std::span<const LayerDraft> layers,
                           const DocumentFiles& files, bool combinations);

}  // namespace stage
