// The table of operations: their names, their fields, and how they are explained to people and agents. It is
// used to read commands, to name things in their messages and to publish the help.
#pragma once

#include <span>

#include "base/json/record.h"
#include "stage-doc/command/command.h"

namespace stage {

// Appended to the name of a type that may also be null.
inline constexpr std::string_view or_null_type = " 또는 null";

struct FieldHelp {
    JsonMember member;
    std::string_view type;         // the name of a type in type_helps, possibly with or_null_type
    std::string_view absent = {};  // what happens without this field; empty if it is required
};

struct OpHelp {
    std::string_view op;
    std::string_view title;  // of an undo step; {}: the name of the property that it changes
    std::string_view about;
    std::string_view example;
    std::span<const FieldHelp> fields;
    JsonRecord record;
    void* (*emplace)(Command&);  // turns the command into one of this operation, and returns its record
    size_t place;                // its record's position among the alternatives of Command
};

struct TypeHelp {
    std::string_view word;
    std::string_view about;
    std::string_view example;  // as JSON
};

// In the order of the help.
std::span<const OpHelp> command_help_catalogue();
std::span<const std::string_view> op_names();
std::string_view op_name(const Command& command);
// Sorted by the type's name.
std::span<const TypeHelp> type_helps();

}  // namespace stage
