// One function for each request, grouped by the file that contains it.
#pragma once

#include "driver/driver.h"

namespace stage::driver {

// documents.cpp
Answer new_document(Driver& driver, const Request& request);
// A file that can't be read gives an error with the code `io`.
Answer open_document(Driver& driver, const Request& request);
// A text without a version fails with the code `missing_version`.
Answer load_text(Driver& driver, const Request& request);
Answer document_text(Driver& driver, const Request& request);
Answer save_document_to(Driver& driver, const Request& request);
Answer document_digest(Driver& driver, const Request& request);
Answer check_issues(Driver& driver, const Request& request);

// edits.cpp
Answer apply_batch(Driver& driver, const Request& request);
Answer undo(Driver& driver, const Request& request);
Answer redo(Driver& driver, const Request& request);
// `to` is a position in the history, where 0 is the state before the first edit.
Answer jump(Driver& driver, const Request& request);
Answer reload(Driver& driver, const Request& request);

// drawing.cpp
Answer unsupported_features(Driver& driver, const Request& request);
Answer frame_picture(Driver& driver, const Request& request);
Answer export_film(Driver& driver, const Request& request);

// questions.cpp
Answer command_help(Driver& driver, const Request& request);
Answer property_tables(Driver& driver, const Request& request);
// Reads `owner`, `path` and `time`, where the owner is the id of a layer or of a part.
Answer sample_value(Driver& driver, const Request& request);
// Reads `text`, `time` and, if present, the number `x`.
Answer expression_value(Driver& driver, const Request& request);

}  // namespace stage::driver
