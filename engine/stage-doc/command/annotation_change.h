// Reads and writes changes of the editor's marks. In JSON, a change is an object whose only member names it.
#pragma once

#include "stage-doc/command/command.h"
#include "stage-doc/records/schema.h"

namespace stage {

bool read_annotation_change(JsonReader& in, uint32_t node, AnnotationChange& change);
void write_annotation_change(JsonWriter& out, const AnnotationChange& change);
template <>
inline constexpr JsonForm<AnnotationChange> json_form<AnnotationChange> =
    custom_form<AnnotationChange, read_annotation_change, write_annotation_change>;

}  // namespace stage
