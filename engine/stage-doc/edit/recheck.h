// Checks a document that was valid before an edit, using only the rules that the edit could have broken.
#pragma once

#include "stage-doc/edit/index.h"

namespace stage {

struct EditToCheck {
    const Project &before, &after;
    const LayerChanges& layers;
    const DocIndex &old_index, &new_index;
    const PartKindRegistry& registry;
};

// Returns true if the full check would find no errors. Returns false if it might: then only the full check
// can tell, and list them.
bool stays_without_errors(const EditToCheck& edit);

}  // namespace stage
