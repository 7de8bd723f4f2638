// What shape parts need from outside: paths computed from expressions, and pictures.
#pragma once

#include <map>

#include "stage-paint/draw_list.h"

namespace stage {

// A picture that hasn't been rendered yet can be replaced by blank pixels of the same size.
struct ShapePicture {
    SharedBytes pixels;  // premultiplied RGBA8 without padding
    uint32_t width = 0, height = 0;
};

struct PartResources {
    std::map<std::string, PathValue, std::less<>> expression_paths = {};  // by part ID
    std::map<std::string, ShapePicture, std::less<>> pictures = {};       // by ID of a medium or an artboard
    bool gamma = false;  // the project mixes colours as they are encoded, not in linear light
};

}  // namespace stage
