// Puts a step's prompt and schema into the program: `embedded::recipe_prompt` and `embedded::recipe_schema`.
#pragma once

#include "system/embedded.h"

#define STEP_DATA(name)                                            \
    EMBEDDED_FILE(name##_prompt, "video_steps/data/" #name ".txt") \
    EMBEDDED_FILE(name##_schema, "video_steps/data/" #name ".json")
