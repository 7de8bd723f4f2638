// The document check for a document that was good before an edit: only the rules that read what the edit
// changed.
#pragma once

#include "stage-doc/edit/index.h"

namespace stage {

struct EditToCheck {
    const Project &before, &after;
    const LayerChanges& layers;
    const DocIndex &old_index, &new_index;
    const PartKindRegistry& registry;
};

// False when there may be an error: only the whole check can tell then, and list what it finds. True when
// that would find none.
bool stays_without_errors(const EditToCheck& edit);

}  // namespace stage
