#include "driver/page_types.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "shell/app.h"

namespace app {
namespace {

// The pages' types are committed, so that pages build without a compiler. To write them anew:
// app-driver --page-types > ui/src/native/commands.ts
TEST(PageTypes, AreThoseOfTheCommands) {
    EXPECT_EQ(stage::read_file(STAGE_SOURCE_DIR "/ui/src/native/commands.ts"),
              page_types(app_commands().rows()));
}

}  // namespace
}  // namespace app
