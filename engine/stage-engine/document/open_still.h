// Opens a picture file as the content of a layer.
#pragma once

#include <future>

#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"
#include "stage-media/process.h"
#include "stage-media/source.h"

namespace stage {

// The size that will be needed first, and the working space.
struct StillUse {
    double times_smaller = 1;  // how much it will be reduced
    bool gamma = false;
};

Result<ContentPtr, EngineError> open_still(const Ffmpeg& ffmpeg, const FileIdentity& file,
                                           const StillUse& use);

// A still that will be shown soon.
struct ComingStill {
    FileIdentity source;
    std::future<Result<ContentPtr, EngineError>> content;

    bool done() const { return content.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
};
ComingStill open_still_ahead(const Ffmpeg& ffmpeg, FileIdentity file, const StillUse& use);

}  // namespace stage
