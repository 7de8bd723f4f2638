// Everything that the engine remembers about a document while it changes. Whatever an edit doesn't affect is
// kept.
#pragma once

#include <cmath>
#include <unordered_map>

#include "stage-engine/document/checked.h"
#include "stage-engine/document/open_still.h"
#include "stage-engine/document/open_video.h"
#include "stage-engine/fonts.h"
#include "stage-engine/scene/memory.h"

namespace stage {

struct StillPicture {
    FileIdentity source;
    ContentPtr content;
    uint64_t used = 0;  // the last moment that showed it
};

struct EngineCaches {
    CheckedDocumentPtr document;  // the document that all this belongs to
    DocumentFontsPtr fonts;
    std::optional<Ffmpeg> ffmpeg;                          // set when first needed
    std::unordered_map<std::string, StillPicture> stills;  // by media ID
    std::unordered_map<std::string, ComingStill> coming_stills;
    std::unordered_map<std::string, OpenVideo> videos;
    std::unordered_map<std::string, LayerMemory> layers;
    uint64_t moment = 0;  // the number of moments evaluated so far
    // When the last two moments are shown, in seconds of the project.
    double time = -INFINITY, last_time = -INFINITY;
};

}  // namespace stage
