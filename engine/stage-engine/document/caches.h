// What the engine keeps of a document while it changes: whatever an edit doesn't touch stays.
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
    uint64_t used = 0;  // the moment that showed it last
};

struct EngineCaches {
    CheckedDocumentPtr document;  // to which all this belongs
    DocumentFontsPtr fonts;
    std::optional<Ffmpeg> ffmpeg;                          // once it was needed
    std::unordered_map<std::string, StillPicture> stills;  // by media
    std::unordered_map<std::string, ComingStill> coming_stills;
    std::unordered_map<std::string, OpenVideo> videos;
    std::unordered_map<std::string, LayerMemory> layers;
    uint64_t moment = 0;  // how many were evaluated
    // When the last two of them are shown, in seconds of the project.
    double time = -INFINITY, last_time = -INFINITY;
};

}  // namespace stage
