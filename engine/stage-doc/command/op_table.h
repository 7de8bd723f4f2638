// The table of operations: what each is called, its fields, and what people and agents are told about them.
// It drives the reader of commands, the names in its messages and the published help.
#pragma once

#include <span>

#include "base/json/record.h"
#include "stage-doc/command/command.h"

namespace stage {

// Follows the word of a type that may also be null.
inline constexpr std::string_view or_null_type = " 또는 null";

struct FieldHelp {
    JsonMember member;
    std::string_view type;         // a word of type_helps, maybe with or_null_type
    std::string_view absent = {};  // what the operation does without the field; required ones have none
};

struct OpHelp {
    std::string_view op;
    std::string_view about;
    std::string_view example;
    std::span<const FieldHelp> fields;
    JsonRecord record;
    void* (*emplace)(Command&);  // makes it the command of this operation, and gives its record
    size_t place;                // of its record among those of a Command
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
// By word.
std::span<const TypeHelp> type_helps();

}  // namespace stage
