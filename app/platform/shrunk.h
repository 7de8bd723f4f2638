// Makes pictures smaller that are much larger than their place in a window.
#pragma once

#include "command/events.h"

namespace app {

// Halves a picture as often as it still covers its place, in pixels of the screen. Windows look at no more
// than four pixels for each one they draw, which would break thin lines of larger pictures.
PageBytes shrunk(PageBytes picture, double width, double height);

}  // namespace app
