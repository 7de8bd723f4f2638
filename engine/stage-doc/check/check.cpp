/*
 * Runs the checks of a document one after another and gathers their issues in one list.
 * check_document builds tables of IDs, wraps them in lookup functions and hands these to the
 * checks that need them. Each check appends to the same list, so the order of the calls is the
 * order of the messages, and moving a call changes what callers and tests see.
 */
#include "stage-doc/check/check.h"

#include <mutex>

#include "stage-doc/check/annotations.h"
#include "stage-doc/check/camera.h"
#include "stage-doc/check/files.h"
#include "stage-doc/check/layers.h"
#include "stage-doc/check/name_table.h"
#include "stage-doc/check/project.h"
#include "stage-doc/check/references.h"

namespace stage {
namespace {

// All layers of the document. Collected only when needed, which is rare, but then several threads may ask at
// once.
class LayerIds {
  public:
    explicit LayerIds(const Project& project) : project_(project) {}
    bool contains(std::string_view id) const {
        // Threads that come while the table is being filled wait here, so none reads it half full.
        // Later calls go straight to the lookup.
        std::call_once(once_, [&] {
            for (const DocArtboard& artboard : project_.artboards) {
                for (const LayerPtr& layer : artboard.layers) ids_.put(layer->id);
            }
        });
        return ids_.contains(id);
    }

  private:
    // Held by reference, so the project must outlive this object and keep its layers unchanged.
    const Project& project_;
    mutable std::once_flag once_;
    mutable NameTable ids_;
};

}  // namespace

Issues check_document(const Project& project, const PartKindRegistry& registry) {
    const NameTable media = numbers_by_id(project.media), scenes = numbers_by_id(project.scenes),
                    artboards = numbers_by_id(project.artboards);
    const LayerIds layers(project);
    auto is_media = [&](std::string_view id) { return media.contains(id); };
    auto is_layer = [&](std::string_view id) { return layers.contains(id); };

    Issues issues;
    // Annotations equal to the default ones have nothing to check.
    if (project.annotations != Annotations()) {
        auto is_scene = [&](std::string_view id) { return scenes.contains(id); };
        check_annotations(issues, project.annotations, {is_layer, is_scene, is_media});
    }
    if (project.camera) check_camera(issues, project, *project.camera);
    check_project_settings(issues, project);
    check_ids(issues, project);
    check_file_references(issues, project);
    check_scenes(issues, project);

    // These functions refer to the local tables above, so they must not be kept after this
    // function returns.
    const LayerSurroundings around = {
        .registry = registry,
        .fonts = project.fonts,
        .is_media = is_media,
        .is_artboard = [&](std::string_view id) { return artboards.contains(id); },
        .is_layer = is_layer,
    };
    for (const DocArtboard& artboard : project.artboards) check_document_layers(issues, around, artboard);
    ArtboardNesting(project.artboards).check_cycles(issues);
    check_use(issues, project);
    return issues;
}

}  // namespace stage
