/*
 * Turns a version of a document into a CheckedDocument, or returns the first error found. It
 * indexes the scenes, looks up the files, and then checks the layers in one of two ways: all of
 * them, or just the changed ones if a previous document is given and the differences are private
 * to their layers. Both ways fill the same map of layers by ID. A plain project first goes through
 * the document check and is wrapped in a version of its own.
 */
#include "stage-engine/document/checked.h"

#include "stage-doc/check/check.h"
#include "stage-engine/support/private_changes.h"
#include "stage-engine/support/rules.h"
#include "stage-kinds/registry.h"

namespace stage {
namespace {

Result<const PartKindRegistry*, EngineError> registry_or_error() {
    auto registry = part_kind_registry();
    if (!registry) return invalid(registry.error());
    return *registry;
}

Result<void, EngineError> refuse_first_error(std::span<const Issue> issues) {
    // Issues below the severity of an error let the document through. With several errors the
    // first in the list is reported, so the order in which callers collect them matters.
    auto at = std::ranges::find(issues, Severity::Error, &Issue::severity);
    if (at != issues.end()) return invalid(fmt_issue(*at));
    return {};
}

void index_scenes(CheckedDocument& document) {
    const Project& project = document.project();
    for (const DocScene& scene : project.scenes) {
        // Scenes too short for a frame still count towards the duration; they are just left out of
        // the list below.
        if (scene.range.end > document.duration) document.duration = scene.range.end;
        if (frame_of_bound(project.fps, scene.range.start) < frame_of_bound(project.fps, scene.range.end)) {
            // Points into the project held by document.version, so the version must be set before
            // this runs and be kept as long as the list.
            document.scenes.push_back(&scene);
        }
    }
    if (!project.overlay) return;
    // Needs the final duration, so it has to follow the loop. With scenes ending at 4 and 10
    // seconds the overlay runs from 0 to 10.
    document.overlay_scene = DocScene{
        .id = *project.overlay, .name = "", .range = {0, document.duration}, .artboard = *project.overlay};
}

Result<void, EngineError> add_all_layers(CheckedDocument& document, const DocumentFiles& files,
                                         const CheckedDocument* previous) {
    std::vector<LayerDraft> drafts = check_single_layers(document.project(), *document.registry, previous);
    // Comes before the channel faults are looked at, so an error found here is reported in
    // preference to them.
    TRY(refuse_first_error(list_support_issues(*document.version, drafts, files, false)));
    std::vector<SharedMap<CheckedLayerPtr>::Entry> entries;
    entries.reserve(drafts.size());
    for (LayerDraft& draft : drafts) {
        if (draft.channel_fault) return fail(std::move(*draft.channel_fault));
        // Braced values are evaluated from left to right, so the ID is read before the pointer is
        // moved away.
        entries.push_back({draft.checked->layer->id, std::move(draft.checked)});
    }
    document.layers = SharedMap<CheckedLayerPtr>(std::move(entries));
    return {};
}

// Checks only the layers that changed, for edits that can't affect anything else.
Result<void, EngineError> add_changed_layers(CheckedDocument& document, const DocumentFiles& files,
                                             const CheckedDocument& previous, const LayerChanges& changes) {
    Issues issues;
    check_project_support(issues, document.project());
    std::vector<LayerDraft> drafts;
    for (const PlacedLayer& placed : changes.after) {
        drafts.push_back(check_single_layer(*placed.layer, *document.registry));
        check_layer_support(issues, *document.version, *placed.artboard, drafts.back());
    }
    // Appended last, so an error in the project or a layer is reported before one about a file.
    issues.insert(issues.end(), files.issues.begin(), files.issues.end());
    TRY(refuse_first_error(issues));
    // Starts with the previous layers and overwrites the changed ones. Nothing is taken out, so
    // this way is unfit for edits that remove a layer.
    document.layers = previous.layers;
    for (LayerDraft& draft : drafts) {
        if (draft.channel_fault) return fail(std::move(*draft.channel_fault));
        document.layers.set(draft.checked->layer->id, draft.checked);
    }
    return {};
}

}  // namespace

Result<CheckedDocumentPtr, EngineError> check_engine_document(VersionPtr version,
                                                              const std::filesystem::path& folder,
                                                              const CheckedDocument* previous) {
    auto document = std::make_shared<CheckedDocument>();
    document->registry = TRY(registry_or_error());
    document->version = std::move(version);
    document->folder = folder;
    index_scenes(*document);
    DocumentFiles files = find_document_files(document->project(), folder);
    // Without a previous document, or when the edit may affect more than its own layers, this is
    // empty and everything is checked.
    const std::optional<LayerChanges> changes =
        previous ? find_private_changes(previous->project(), document->project()) : std::nullopt;
    if (changes) {
        TRY(add_changed_layers(*document, files, *previous, *changes));
    } else {
        TRY(add_all_layers(*document, files, previous));
    }
    // Moved last, because both ways of checking still read `files`.
    document->media = std::move(files.media);
    document->fonts = std::move(files.fonts);
    return document;
}

Result<CheckedDocumentPtr, EngineError> check_engine_document(const Project& project,
                                                              const std::filesystem::path& folder) {
    const PartKindRegistry* registry = TRY(registry_or_error());
    TRY(refuse_first_error(check_document(project, *registry)));
    // Copies the project, so the result doesn't depend on the caller's object. The index is built
    // after the check has passed.
    auto version = std::make_shared<const DocVersion>(project, build_doc_index(project, *registry));
    // No previous document is passed, so all layers are checked.
    return check_engine_document(std::move(version), folder);
}

}  // namespace stage
