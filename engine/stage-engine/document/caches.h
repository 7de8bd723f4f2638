// What the engine keeps of a document while it changes: whatever an edit doesn't touch stays.
#pragma once

#include <unordered_map>

#include "stage-engine/document/checked.h"
#include "stage-engine/fonts.h"
#include "stage-engine/scene/memory.h"
#include "stage-media/video/entry.h"

namespace stage {

struct StillPicture {
    FileIdentity source;
    ContentPtr content;
    uint64_t used = 0;  // the moment that showed it last
};

struct VideoPicture {
    uint64_t number = 0;
    TimeRange shown;  // in seconds of the video
    ContentPtr content;
};
struct OpenVideo {
    MediaEntry entry;
    std::deque<VideoPicture> recent;  // those handed out last, the newest first
    uint64_t used = 0;                // the moment that showed it last
};

struct EngineCaches {
    CheckedDocumentPtr document;  // to which all this belongs
    DocumentFontsPtr fonts;
    std::optional<Ffmpeg> ffmpeg;                          // once it was needed
    std::unordered_map<std::string, StillPicture> stills;  // by media
    std::unordered_map<std::string, OpenVideo> videos;
    std::unordered_map<std::string, LayerMemory> layers;
    uint64_t moment = 0;  // how many were evaluated
};

}  // namespace stage
