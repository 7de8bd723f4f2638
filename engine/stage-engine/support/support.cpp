/*
 * Builds the list of everything that keeps a document from being drawn. Layers are first checked
 * one by one, the files are looked up, and then both results are merged with the checks that need
 * the whole document. Work on layers runs in parallel, but its results are kept by index, so the
 * order of the list doesn't depend on timing. Drafts and layers are matched by position alone, so
 * both must come from the same project.
 */
#include "stage-engine/support/support.h"

#include <algorithm>

#include "base/message.h"
#include "base/parallel.h"
#include "stage-doc/check/files.h"
#include "stage-engine/support/rules.h"
#include "stage-kinds/registry.h"

namespace stage {

// The pointer leads into the document's project and is valid only as long as that is.
const DocLayer* find_layer(const DocVersion& document, std::string_view id) {
    auto place = find_layer_place(document.project, document.index, id);
    return place ? document.project.artboards[place->artboard].layers[place->layer].get() : nullptr;
}

void check_project_support(Issues& issues, const Project& project) {
    auto refuse = [&](std::string_view feature) {
        issues.push_back({Severity::Error, {}, {}, unsupported(feature)});
    };
    if (project.background.a != 1) refuse("영상 배경색의 알파는 1이어야 한다");
    if (project.camera) refuse("프로젝트 카메라");
}

// ---- Files

namespace {

// If the path breaks the rules, the document check has reported it already.
std::optional<FileIdentity> find_file(Issues& issues, const std::filesystem::path& folder,
                                      const std::string& path, Issue issue) {
    // `issue` comes with the place and possibly the start of the message, and is used only on
    // failure. For a font, "Family: " becomes "Family: 파일이 없다: path", since its issue has no ID to
    // tell which font it is.
    auto file = resolve_project_file(folder, path);
    if (file) return std::move(*file);
    if (!check_relative_file_path(path)) return std::nullopt;
    const bool is_missing = file.error() == FileRefusal::Missing || file.error() == FileRefusal::NotAFile;
    issue.message += fill("{}: {}", is_missing ? "파일이 없다" : file_refusal_text(file.error()), path);
    issues.push_back(std::move(issue));
    return std::nullopt;
}

// Compares whole path components: "a/../b" has dots, "a..b" doesn't.
bool has_dots(const std::filesystem::path& path) {
    return std::ranges::any_of(path, [](const auto& name) { return name == "." || name == ".."; });
}

}  // namespace

DocumentFiles find_document_files(const Project& project, const std::filesystem::path& folder) {
    DocumentFiles files;
    // The document check already refuses dots in the path of a soundtrack, but not in those of other files.
    if (project.soundtrack && !has_dots(*project.soundtrack)) {
        // The identity is dropped, as DocumentFiles has no member for it. Only a possible issue is
        // kept.
        find_file(files.issues, folder, *project.soundtrack, {Severity::Error, {}, "soundtrack", ""});
    }
    // Adds an entry even if the file wasn't found, so that files.media[i] belongs to
    // project.media[i]. The same goes for fonts.
    for (const DocMedia& media : project.media) {
        files.media.push_back(
            find_file(files.issues, folder, media.path, {Severity::Error, media.id, "path", ""}));
    }
    for (const DocFont& font : project.fonts) {
        files.fonts.push_back(find_file(files.issues, folder, font.path,
                                        {Severity::Error, {}, "fonts", fill("{}: ", font.family)}));
    }
    return files;
}

// ---- The complete list

Issues list_support_issues(const DocVersion& document, std::span<const LayerDraft> layers,
                           const DocumentFiles& files, bool combinations) {
    Issues issues;
    check_project_support(issues, document.project);
    // Holds the artboard of each layer, by the layer's position in the document. Artboards with
    // two layers and one give {first, first, second}.
    std::vector<const DocArtboard*> artboards;
    for (const DocArtboard& artboard : document.project.artboards) {
        artboards.insert(artboards.end(), artboard.layers.size(), &artboard);
    }
    // Each call fills a list of its own, so nothing shared is written in parallel.
    auto found = parallel_map<Issues>(layers.size(), [&](size_t i) {
        Issues of_layer;
        check_layer_support(of_layer, document, *artboards[i], layers[i]);
        return of_layer;
    });
    for (Issues& of_layer : found) std::ranges::move(of_layer, std::back_inserter(issues));
    check_nesting_support(issues, document);
    if (combinations) check_combinations(issues, document);
    issues.insert(issues.end(), files.issues.begin(), files.issues.end());
    return issues;
}

std::vector<LayerDraft> check_single_layers(const Project& project, const PartKindRegistry& registry,
                                            const CheckedDocument* previous) {
    std::vector<const LayerPtr*> layers;
    for (const DocArtboard& artboard : project.artboards) {
        for (const LayerPtr& layer : artboard.layers) layers.push_back(&layer);
    }
    return parallel_map<LayerDraft>(layers.size(), [&](size_t i) {
        const LayerPtr& layer = *layers[i];
        const CheckedLayerPtr* known = previous ? previous->layers.get(layer->id) : nullptr;
        // An ID alone isn't enough to reuse an earlier result, because an edited layer keeps its
        // ID. The layer itself must be equal too.
        if (known && (*known)->layer == layer) return LayerDraft{.checked = *known, .is_known = true};
        return check_single_layer(layer, registry);
    });
}

Issues list_unsupported_features(const DocVersion& document, const std::filesystem::path& folder) {
    auto registry = part_kind_registry();
    // No layer can be checked without the registry, so its error is then the only issue.
    if (!registry) return {{Severity::Error, {}, {}, registry.error()}};
    return list_support_issues(document, check_single_layers(document.project, **registry),
                               find_document_files(document.project, folder), true);
}

}  // namespace stage
