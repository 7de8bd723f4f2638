// Documentation of commands and properties for agents and pages.
#pragma once

#include <span>
#include <string>

#include "base/json/value.h"
#include "stage-core/part/node.h"

namespace stage {

// Describes a batch, every operation, the types of fields, and the given kinds of parts.
JsonValue build_command_help(std::span<const PartKindDef> parts);

// Lists the properties of all types of layers, of characters, and of the given kinds of parts.
std::string write_layer_prop_tables_json(std::span<const PartKindDef> parts);

}  // namespace stage
