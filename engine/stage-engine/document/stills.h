// Decides which stills of a document are open, and how many of them stay in memory.
#pragma once

#include <span>

#include "stage-engine/document/shown_media.h"
#include "stage-engine/prepared.h"

namespace stage {

// A large still is prepared for being shown reduced by this factor.
Result<ContentPtr, EngineError> load_still(PreparedDocument& document, const DocMedia& media,
                                           double times_smaller);

// Opens those stills in parallel that are needed now. Errors are reported when a still is requested.
void open_stills_at_once(PreparedDocument& document, std::span<const ShownMedia> shown);
// Opens a still in the background. Returns false until it is ready.
bool read_still_ahead(PreparedDocument& document, const ShownMedia& shown);
// Takes over the stills that have been opened in the background, whether or not they are shown.
void collect_coming_stills(EngineCaches& caches);

// The stills shown last keep their pixels. Returns true if others were freed, which are read again when
// needed.
bool let_go_of_stills(EngineCaches& caches);

}  // namespace stage
