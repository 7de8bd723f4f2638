// Small documents for tests.
#pragma once

#include "stage-doc/records/records.h"
#include "stage-kinds/registry.h"

namespace stage {

inline const PartKindRegistry& test_registry() {
    return **part_kind_registry();
}

// The id doubles as the name, and the range of 0 to 10 seconds matches the scene in test_project.
inline DocLayer test_layer(std::string id, LayerKind kind = layer_kind::Shape{}) {
    DocLayer layer;
    layer.id = layer.name = std::move(id);
    layer.kind = std::move(kind);
    layer.range = {0, 10};
    return layer;
}
inline Part test_part(std::string id, std::string kind, PropMap props = {}, std::vector<Part> children = {}) {
    Part part;
    part.id = std::move(id);
    part.kind = std::move(kind);
    part.props = std::move(props);
    part.children = std::move(children);
    return part;
}
// Each layer is copied into its own shared constant object, so later changes to the caller's
// `layers` do not reach the artboard.
inline DocArtboard test_artboard(std::string id, const std::vector<DocLayer>& layers) {
    DocArtboard artboard = {.id = id, .name = id, .width = 100, .height = 100, .layers = {}};
    for (const DocLayer& layer : layers) artboard.layers.push_back(std::make_shared<const DocLayer>(layer));
    return artboard;
}

// One scene with a rectangle, a group, a text and a video. The check finds no issues.
inline Project test_project() {
    DocLayer text = test_layer("text", layer_kind::Text{});
    // Five characters, so a character range in a test can end at 5 without a length message, while
    // end 6 is out of range.
    text.props["text"] = "가나다라마";
    Project project;
    project.width = project.height = 100;
    project.next_id = 100;
    project.fonts = {{"Sans", "fonts/sans.ttf"}};
    project.media = {{"video", MediaKind::Video, "media/video.mp4"}};
    project.scenes = {{.id = "scene", .name = "", .range = {0, 10}, .artboard = "board"}};
    project.artboards = {test_artboard("board", {test_layer("rect"), test_layer("group", layer_kind::Group{}),
                                                 text, test_layer("clip", layer_kind::Media{"video"})})};
    return project;
}

// Replaces a layer with a changed copy.
template <class Change>
void edit_layer(Project& project, std::string_view id, Change&& change) {
    // Layers are held as shared constants, so the change goes to a copy that then takes the old
    // one's index. Only the first layer with the id is changed, and an unknown id changes nothing
    // and gives no failure.
    for (DocArtboard& artboard : project.artboards) {
        for (size_t i = 0; i < artboard.layers.size(); ++i) {
            if (artboard.layers[i]->id != id) continue;
            auto layer = std::make_shared<DocLayer>(*artboard.layers[i]);
            change(*layer);
            artboard.layers.set(i, std::move(layer));
            return;
        }
    }
}
// `artboard` is an index and must exist. The layer goes to the end, and its id is not compared
// with the others.
inline void add_layer(Project& project, DocLayer layer, size_t artboard = 0) {
    project.artboards[artboard].layers.push_back(std::make_shared<const DocLayer>(std::move(layer)));
}

}  // namespace stage
