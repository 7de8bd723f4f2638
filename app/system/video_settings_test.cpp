/*
 * Takes one settings file through simultaneous changes, damage to a member, texts without any
 * readable member, and a path that can't be written. The steps build on each other, as each starts
 * from the file that the last one left.
 */
#include "system/video_settings.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/files.h"
#include "base/json/member.h"
#include "system/tools.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using stage::JsonValue;

TEST(VideoSettings, AChangeKeepsAllOtherMembers) {
    std::string name = fs::temp_directory_path() / "settings-test-XXXXXX";
    // mkdtemp fills in the name in place. "data" doesn't exist yet, so the first change has to
    // create it.
    const fs::path folder = mkdtemp(name.data()), file = folder / "data/video_settings.json";
    set_app_data_dir(file.parent_path());
    EXPECT_EQ(read_video_settings(), JsonValue(JsonValue::Object()));
    {
        // The threads are joined at the end of this block. If two changes overwrote each other, a
        // key would be missing below.
        std::vector<std::jthread> writers;
        for (char key = 'a'; key <= 'h'; ++key) {
            writers.emplace_back([key] { EXPECT_TRUE(put_video_setting(std::string(1, key), key - 'a')); });
        }
    }
    EXPECT_TRUE(put_video_setting("a", "x"));
    EXPECT_EQ(read_video_settings(),
              *stage::parse_json(R"({"a":"x","b":1,"c":2,"d":3,"e":4,"f":5,"g":6,"h":7})"));

    // One wrong byte costs one member, and the damaged file is kept.
    std::string damaged = stage::read_file(file).value();
    // Offset 5 is the digit in `"c": 2`. The byte 0xff never occurs in valid UTF-8.
    damaged[damaged.find("\"c\": 2") + 5] = '\xff';
    stage::write_file(file, damaged).value();
    const auto readable = *stage::parse_json(R"({"a":"x","b":1,"d":3,"e":4,"f":5,"g":6,"h":7})");
    EXPECT_EQ(read_video_settings(), readable);
    EXPECT_TRUE(put_video_setting("h", 7));
    EXPECT_EQ(read_video_settings(), readable);
    EXPECT_EQ(stage::read_file(file.native() + ".bak"), damaged);
    for (const std::string_view text : {"[1]", "", "{", "{\n", "{\n  \"a\"\n}"}) {
        stage::write_file(file, text).value();
        EXPECT_EQ(read_video_settings(), JsonValue(JsonValue::Object())) << text;
    }

    fs::remove(file);
    // A folder in the file's place makes the change fail.
    fs::create_directory(file);
    EXPECT_TRUE(put_video_setting("a", "x").error().starts_with(file.native() + ": "));
    set_app_data_dir({});
    fs::remove_all(folder);
}

}  // namespace
}  // namespace app
