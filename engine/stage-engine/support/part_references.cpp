/*
 * Gathers the ids that a layer's parts name in a text property, by going through one part list
 * depth first, with each parent before its children. Pictures come from "image" in the shapes, and
 * used layers from "layer" in the effects. A separate search finds particle looks that name no
 * layer. The results point into the parts of the given layer, so it has to outlive them.
 */
#include "stage-engine/support/part_references.h"

namespace stage {
namespace {

void add_references(const std::vector<Part>& parts, std::string_view prop,
                    std::vector<PartReference>& found) {
    for (const Part& part : parts) {
        // Skips the children too, so a disabled group hides all references below it.
        if (!part.enabled) continue;
        const PropValue* value = part.props.get(prop);
        const std::string* id = value ? std::get_if<std::string>(value) : nullptr;
        if (id && !id->empty()) found.push_back({&part, *id});
        add_references(part.children, prop, found);
    }
}

std::vector<PartReference> find_references(const DocLayer& layer, PartList list, std::string_view prop) {
    std::vector<PartReference> found;
    const auto parts = layer.parts.find(list);
    if (parts != layer.parts.end()) add_references(parts->second, prop, found);
    return found;
}

bool lacks_layer(const Part& part) {
    if (part.kind != "sim_layer" && part.kind != "sim_fragment") return false;
    const PropValue* value = part.props.get("layer");
    const std::string* id = value ? std::get_if<std::string>(value) : nullptr;
    return !id || id->empty();
}

}  // namespace

std::vector<PartReference> find_shown_pictures(const DocLayer& layer) {
    return find_references(layer, PartList::Shapes, "image");
}
std::vector<PartReference> find_texture_layers(const DocLayer& layer) {
    return find_references(layer, PartList::Effects, "layer");
}

std::vector<const Part*> find_missing_textures(const DocLayer& layer) {
    std::vector<const Part*> found;
    const auto parts = layer.parts.find(PartList::Effects);
    if (parts == layer.parts.end()) return found;
    // Looks only at direct children of an effect, and both have to be enabled.
    for (const Part& simulation : parts->second)
        for (const Part& part : simulation.children)
            if (simulation.enabled && part.enabled && lacks_layer(part)) found.push_back(&part);
    return found;
}

}  // namespace stage
