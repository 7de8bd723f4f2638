// The stills of a document: which are open, and how much of them stays in memory.
#pragma once

#include <span>

#include "stage-engine/document/shown_media.h"
#include "stage-engine/prepared.h"

namespace stage {

// A large still is made ready to be shown so many times smaller than it is.
Result<ContentPtr, EngineError> load_still(PreparedDocument& document, const DocMedia& media,
                                           double times_smaller);

// Those among these that are to be seen at once are opened side by side. A failure shows when a still is
// asked for.
void open_stills_at_once(PreparedDocument& document, std::span<const ShownMedia> shown);
// Opens one beside other work. False until it is there.
bool read_still_ahead(PreparedDocument& document, const ShownMedia& shown);
// Those that were opened so are there now, whether they are shown or not.
void collect_coming_stills(EngineCaches& caches);

// Those that were shown last keep their pixels. True when others lost theirs, which are read again when they
// are needed.
bool let_go_of_stills(EngineCaches& caches);

}  // namespace stage
