// What agents and pages are told about commands and properties.
#pragma once

#include <span>
#include <string>

#include "base/json/value.h"
#include "stage-core/part/node.h"

namespace stage {

// The form of a batch, every operation, the types of their fields, and the given kinds of parts.
JsonValue build_command_help(std::span<const PartKindDef> parts);

// The properties of all kinds of layers, of characters and of the given kinds of parts.
std::string write_layer_prop_tables_json(std::span<const PartKindDef> parts);

}  // namespace stage
