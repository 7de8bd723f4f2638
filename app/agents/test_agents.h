// For tests: a home folder in which agents follow a script (app/driver/agent_stand_in.mjs), with its own
// application data.
#pragma once

#include <gmock/gmock.h>
#include <stdlib.h>

#include "base/files.h"
#include "base/json/value.h"
#include "system/tools.h"

namespace app {

class AgentHome {
  public:
    // Takes a JSON array of plays.
    explicit AgentHome(std::string_view plays) {
        char name[] = "/tmp/stage-agents-XXXXXX";
        folder = ::mkdtemp(name);
        std::filesystem::create_directories(folder / ".local/bin");
        for (const char* agent : {"claude", "codex", "agy", "xdg-terminal-exec"}) install(agent);
        play(plays);
        ::setenv("HOME", folder.c_str(), 1);
        ::setenv("AGENT_SCRIPT", (folder / "agents.json").c_str(), 1);
        set_app_data_dir(folder / "data");
    }
    ~AgentHome() {
        std::error_code ignored;
        std::filesystem::remove_all(folder, ignored);
    }

    void install(std::string_view agent) {
        std::filesystem::create_symlink(STAGE_SOURCE_DIR "/app/driver/agent_stand_in.mjs",
                                        folder / ".local/bin" / agent);
    }
    void play(std::string_view plays) {
        const std::string script =
            R"({"notes": ")" + notes().native() + R"(", "plays": )" + std::string(plays) + "}";
        ASSERT_TRUE(stage::write_file(folder / "agents.json", script));
    }
    // Returns the programs that were started since the last call, with arguments, environment and input.
    std::vector<stage::JsonValue> runs() {
        std::vector<stage::JsonValue> runs;
        const std::string text = stage::read_file(notes()).value_or("");
        for (size_t at = 0, end; (end = text.find('\n', at)) != text.npos; at = end + 1) {
            runs.push_back(stage::parse_json(std::string_view(text).substr(at, end - at)).value());
        }
        std::filesystem::remove(notes());
        return runs;
    }

    std::filesystem::path folder;

  private:
    std::filesystem::path notes() const { return folder / "runs.jsonl"; }
};

}  // namespace app
