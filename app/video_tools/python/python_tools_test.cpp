// Runs the real scripts in a real environment, with stand-ins for downloads.
#include "video_tools/python/python_tools.h"
#include "base/files.h"
#include "base/json/member.h"
#include "files/test_folder.h"
#include "video_tools/python/image_vectors.h"
#include "video_tools/python/test_python_tools.h"
#include "video_tools/python/text_vectors.h"

#include <gmock/gmock.h>
#include <stdlib.h>

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
namespace fs = std::filesystem;

// Gives a test its own home and data folder, so that the real user's programs and environment stay
// untouched. `labels` collects the progress of the text tool; the image tool reports under another
// name.
struct PythonTools : InFolder {
    App app;
    std::vector<std::string> labels;

    PythonTools() {
        app.events.listen("video-textvec-progress", [this](const std::string& told) {
            labels.emplace_back(text_at(*parse_json(told), {"label"}));
        });
        ::setenv("HOME", folder.c_str(), 1);
        fs::create_directories(folder / ".local/bin");
        set_app_data_dir(folder / "data");
    }

    fs::path tools() const { return folder / "data/tools/embed"; }
    // Installs it in the first folder that is searched for programs.
    void put_program(const char* name, std::string_view script) {
        const fs::path file = folder / ".local/bin" / name;
        ASSERT_TRUE(write_file(file, script));
        fs::permissions(file, fs::perms::owner_all);
    }
};

// Goes through states in which an installation can stop: no environment, one without pip, and one
// without packages. Later attempts start from what the earlier ones left.
TEST_F(PythonTools, AreInstalledAgainAfterAnInstallThatBrokeOff) {
    // Builds packages that pip can install from a folder, since its index is turned off below.
    ChildCommand command{STAGE_SOURCE_DIR "/app/driver/stand_ins/python_packages.py"};
    command.add({"wheels", (folder / "wheels").native()});
    ASSERT_TRUE(run_tool_capture(std::move(command), "wheels"));
    ::setenv("PIP_NO_INDEX", "1", 1);
    ::setenv("PIP_FIND_LINKS", (folder / "wheels").c_str(), 1);

    // Imitates Debian's python3 without the package that creates environments.
    put_program("python3",
                "#!/bin/sh\nmkdir -p $3/bin; ln -s /usr/bin/python3 $3/bin/python\n"
                "echo ensurepip is not available; exit 1\n");
    // The script gets -m, venv and the folder, so $3 is the folder. It leaves a link to an
    // interpreter there, which `create_tool_venv` has to delete.
    EXPECT_EQ(install_text_vector_tool(app).error(), "파이썬 환경 만들기 실패\nensurepip is not available");
    EXPECT_FALSE(fs::exists(tools() / ".venv"));
    fs::remove(folder / ".local/bin/python3");
    // Simulates an installation that was killed before it could clean up.
    ChildCommand half{"/usr/bin/python3"};
    // The interpreter and pyvenv.cfg exist, but pip doesn't run, so `can_install` refuses this
    // environment and it is made again.
    half.add({"-m", "venv", "--without-pip", (tools() / ".venv").native()});
    ASSERT_TRUE(run_tool_capture(std::move(half), "half"));

    // Without the packages, the environment is made but the next step fails, and no marker may be
    // written.
    fs::rename(folder / "wheels", folder / "away");
    EXPECT_THAT(install_text_vector_tool(app).error(), StartsWith("글 벡터 도구 설치 실패\n"));
    EXPECT_FALSE(text_vector_tool_ready());
    fs::rename(folder / "away", folder / "wheels");
    labels.clear();
    const auto installed = install_text_vector_tool(app);
    ASSERT_TRUE(installed) << installed.error();
    EXPECT_THAT(labels, ElementsAre("파이썬 환경을 만드는 중", "글 벡터 도구를 설치하는 중 (몇 분 걸려요)",
                                    "bge-m3 모델을 받는 중 (약 2.3GB)", "준비됐어요"));
    EXPECT_TRUE(text_vector_tool_ready());
    EXPECT_FALSE(image_embed_tool_ready());
    // The environment works now, so `ensure_tool_venv` keeps it. Making it again would remove the
    // text tool's marker.
    const auto both = install_image_embed_tool(app);
    ASSERT_TRUE(both) << both.error();
    EXPECT_TRUE(image_embed_tool_ready());
    // After the system gets another Python, its new environment has neither tool.
    fs::remove(tools() / ".venv/bin/python");
    put_program("python3", "#!/bin/sh\nexit 1\n");
    // The interpreter is missing, so a new environment is begun. The markers are deleted before
    // python3 runs, so they are gone even though it fails.
    EXPECT_FALSE(install_text_vector_tool(app));
    for (const char* marker : {text_tool_marker, image_tool_marker})
        EXPECT_FALSE(fs::exists(tools() / marker));
    ::unsetenv("PIP_NO_INDEX");
    ::unsetenv("PIP_FIND_LINKS");
}

TEST_F(PythonTools, AreInstalledByUvWhereItIs) {
    put_program("uv", "#!/bin/sh\necho \"$@\" >> $HOME/runs\n");
    // no environment was created
    EXPECT_THAT(install_image_embed_tool(app).error(), StartsWith("No such file"));
    const std::string python = (tools() / ".venv/bin/python").native();
    // No "pip list" comes first, because `can_install` looks for the interpreter before it starts
    // uv. The file with the versions isn't among the arguments, as it is passed in a variable.
    EXPECT_EQ(read_file(folder / "runs"), "venv --python 3.12 " + (tools() / ".venv").native() +
                                              "\npip install --python " + python +
                                              " torch open_clip_torch pillow\n");
}

TEST_F(PythonTools, TurnTextsIntoVectors) {
    make_python_tools_ready();
    EXPECT_TRUE(embed_texts({})->empty() && embed_texts_batch({})->empty());
    const auto vectors = embed_texts({"김치찌개를\n끓인다", "김치찌개", "축구 경기"});
    ASSERT_TRUE(vectors) << vectors.error();
    // The first two texts are about the same stew, the third is about football.
    EXPECT_GT(dot_product(vectors->at(0), vectors->at(1)), dot_product(vectors->at(0), vectors->at(2)));
    EXPECT_EQ(embed_texts_batch({"김치찌개를\n끓인다", "김치찌개", "축구 경기"}), *vectors);

    // `text` provokes the fault, `asked` is the exact error of `embed_texts`, and `batch` is a
    // part of the one from `embed_texts_batch`.
    struct Fault {
        const char *text, *asked, *batch;
    };
    for (const Fault& fault :
         {Fault{"raise", "글을 벡터로 바꾸지 못했어요: no such text", "ValueError: no such text"},
          Fault{"exit", "로컬 벡터 도구가 꺼졌어요", "글을 벡터로 바꾸지 못했어요\n"},
          Fault{"short", "벡터 크기가 맞지 않아요", "벡터 크기가 맞지 않아요 (글 1개 · 4092바이트)"}}) {
        EXPECT_EQ(embed_texts({fault.text}).error(), fault.asked);
        EXPECT_THAT(embed_texts_batch({fault.text}).error(), HasSubstr(fault.batch));
        EXPECT_TRUE(embed_texts({"다음"}));  // started anew
    }
    // No .bin file may remain, even after the failed runs.
    for (const fs::directory_entry& file : fs::directory_iterator(tools()))
        EXPECT_NE(file.path().extension(), ".bin");
}

TEST_F(PythonTools, TellWhyTheirScriptFailed) {
    make_python_tools_ready();
    // The interpreter and the markers remain, so the script still starts and fails when it imports
    // a package.
    fs::remove_all(tools() / ".venv/lib");
    EXPECT_THAT(embed_texts_batch({"글"}).error(), HasSubstr("ModuleNotFoundError"));
    EXPECT_THAT(run_image_embed(JsonValue::Object()).error(), StartsWith("이미지 임베딩 실패\n"));
}

TEST_F(PythonTools, TurnPicturesIntoVectors) {
    make_python_tools_ready();
    const std::string picture = folder / "a.jpg";
    ASSERT_TRUE(write_file(picture, "1000 500 7"));
    JsonValue::Array items;
    // The first box is in pixels, the second in fractions with its corners swapped: 0.1 to 0.3 of
    // 1000 and 0.1 to 0.5 of 500 are the same 100 to 300 and 50 to 250. The third is 1 pixel wide
    // and the fourth is missing, so the whole picture is used.
    for (const char* box :
         {"[100, 50, 300, 250]", "[0.3, 0.5, 0.1, 0.1]", "[0.1, 0.1, 0.101, 0.2]", "null"}) {
        const std::string key = std::to_string(items.size());
        items.push_back(JsonValue::Object{{"key", key},
                                          {"path", picture},
                                          {"box", parse_json(box).value()},
                                          {"crop_out", (folder / key).native()}});
    }
    items.push_back(JsonValue::Object{{"key", "gone"}, {"path", "/none.jpg"}});
    for (int i = 0; i < 20; ++i)
        items.push_back(JsonValue::Object{{"key", "more" + std::to_string(i)}, {"path", picture}});
    const auto vectors = run_image_embed(JsonValue::Object{{"items", std::move(items)}});
    ASSERT_TRUE(vectors) << vectors.error();
    // 4 with a crop and 20 more; "gone" can't be read and has no entry.
    EXPECT_EQ(vectors->get<JsonValue::Object>()->size(), 24u);
    EXPECT_EQ(list_at(*vectors, {"more19"}).size(), 768u);
    std::vector<std::string> crops;
    for (const char* key : {"0", "1", "2", "3"}) crops.push_back(read_file(folder / key).value());
    // The area of 200 by 200 pixels is saved with a margin, as 232 by 216.
    EXPECT_THAT(crops, ElementsAre("232 216 7", "232 216 7", "1000 500 7", "1000 500 7"));
}

}  // namespace
}  // namespace app
