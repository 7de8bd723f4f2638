// Makes documents from choices. Most of them are valid, with values from all over their ranges.
#pragma once

#include <filesystem>

#include "stage-doc/records/records.h"
#include "stage-engine/fuzz/choices.h"

namespace stage {

// Layers and parts may use the fonts and media of `files`.
Project any_document(Choices& choices, const Project& files);
void mend_document(Project& project, const std::filesystem::path& folder);

PropValue any_value(Choices& choices, const PropDef& def);
std::vector<Key> any_keys(Choices& choices, const PropDef& def);

// The layers and pictures that a layer's parts can refer to.
struct PartNames {
    std::span<const std::string> layers, pictures;
};
PartLists any_parts(Choices& choices, LayerType type, const PartNames& names);

}  // namespace stage
