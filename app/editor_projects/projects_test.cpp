/*
 * Checks how scenes are saved, kept as versions, listed, repaired and deleted, partly through the
 * functions and partly through the commands that pages call. Both ways reach the same database in
 * the test folder, so a test can store something directly and then look at what a command answers.
 * Times are passed in as plain numbers, which lets the tests cross the three-minute limit or turn
 * the clock back without waiting. The last test follows hidden media until no scene or version
 * names them.
 */
#include "editor_projects/projects.h"

#include <gmock/gmock.h>

#include "base/message.h"
#include "command/ask.h"
#include "editor_projects/commands.h"
#include "editor_projects/tables.h"
#include "files/test_folder.h"
#include "media/library.h"
#include "system/sql_row.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

class Projects : public InFolder {
  protected:
    // Sets the data folder before it opens the database. It is static because it runs while the
    // fixture's members are still being made.
    static Database open(const std::filesystem::path& folder) {
        set_app_data_dir(folder);
        return *open_editor_versions_db();
    }
    // The clips go into the track list as they are, so "1,2" makes two entries and an empty text
    // leaves a list that is empty but present, which still counts as having tracks.
    static std::string scene(std::string_view title, std::string_view clips = "") {
        return fill(R"({"title":"{}","total_frames":540,"tracks":[{}]})", title, clips);
    }
    // Tells whether the stored text changed, not whether a version was made.
    bool save(const std::string& id, std::string_view title, bool manual, int64_t now) {
        return save_editor_project(database, id, *parse_json(scene(title)), manual, now).value().changed;
    }
    // Returns the titles and labels of all versions, the newest first.
    std::vector<std::string> versions(const std::string& id) {
        std::vector<std::string> shown;
        const std::vector<SqlRow> rows = *database.query(
            "SELECT json_extract(spec_json, '$.title') || label FROM "
            "editor_versions WHERE project_id = ?1 ORDER BY id DESC",
            {id});
        for (const SqlRow& row : rows) {
            read_columns(row, shown.emplace_back());
        }
        return shown;
    }
    std::string ask(std::string name, std::string args) {
        return ask_command(app, editor_project_commands, std::move(name), std::move(args));
    }
    std::string create(std::string_view title, std::string_view clips = "") {
        const std::string id = ask("editor_project_create", fill(R"({"spec":{}})", scene(title, clips)));
        // The command answers with a JSON string, so the quotes at both ends are cut off.
        return id.substr(1, id.size() - 2);
    }

    App app;
    Database database = open(folder);
};

TEST_F(Projects, KeepAVersionInThreeMinutesAndEachThatTheUserAskedFor) {
    constexpr int64_t three_minutes = 180'000;
    EXPECT_TRUE(save("p", "a", false, 1000));
    // One millisecond too early: 180999 - 1000 = 179999. The scene is stored, but no version is
    // made. The next save, at 181000, reaches the limit.
    EXPECT_TRUE(save("p", "b", false, 1000 + three_minutes - 1));
    EXPECT_THAT(versions("p"), ElementsAre("a"));
    EXPECT_TRUE(save("p", "c", false, 1000 + three_minutes));
    EXPECT_TRUE(save("p", "d", true, 1000 + three_minutes));
    // The same scene again changes nothing and makes no version, even though the user asked for
    // one.
    EXPECT_FALSE(save("p", "d", true, 2000 + three_minutes));
    EXPECT_THAT(versions("p"), ElementsAre("d", "c", "a"));
    // The newest version is from 181000, so the time passed is -180500 ms. That is below the
    // limit, and an automatic save makes no version.
    EXPECT_TRUE(save("p", "e", false, 500));  // the clock was set back
    EXPECT_THAT(versions("p"), ElementsAre("d", "c", "a"));

    // Sixty more versions fill the limit, so "d", "c" and "a" are removed. All have the same time,
    // which shows that the order comes from the ids.
    for (int i = 0; i < 60; ++i) save("p", std::to_string(i), true, 1000);
    EXPECT_EQ(versions("p").size(), 60u);
    EXPECT_EQ(versions("p").back(), "0");
}

TEST_F(Projects, KeepWhatOthersStoredBeforeTheirFirstSave) {
    // This stores a scene without making a version. The first save in the editor therefore has to
    // keep it before replacing it.
    EXPECT_TRUE(store_foundry_composition("job1", *parse_json(scene("theirs"))));
    EXPECT_TRUE(save("job1", "ours", false, 1000));
    EXPECT_THAT(versions("job1"), ElementsAre("ours", "theirs"));
}

TEST_F(Projects, NoteTheSceneBeforeAnAgentsWork) {
    save("p", "a", true, 1000);
    // Scene "a" is the newest version already, so that one gets the label instead of a second
    // copy. Scene "b" is new and gets its own version.
    EXPECT_TRUE(snapshot_foundry_composition("p"));
    EXPECT_TRUE(snapshot_editor_version("p", *parse_json(scene("b"))));
    EXPECT_THAT(versions("p"), ElementsAre("bAI 작업 전", "aAI 작업 전"));
    // There is no scene to keep, which isn't an error.
    EXPECT_TRUE(snapshot_foundry_composition("nothing"));
    const JsonValue good = *parse_json(scene("c"));
    EXPECT_TRUE(snapshot_editor_version(std::string(79, 'a'), good));
    // An id may have 79 characters but not 80, must not be empty and can't contain a "-".
    for (const std::string& id : {std::string(80, 'a'), std::string(), std::string("a-b")}) {
        EXPECT_EQ(snapshot_editor_version(id, good).error(), "남길 수 없는 내용이에요") << id;
    }
    EXPECT_EQ(snapshot_editor_version("p", JsonValue::Object()).error(), "남길 수 없는 내용이에요");
}

TEST_F(Projects, ThatCantBeReadAreRepairedByTheUserOnly) {
    save("p", "good", true, 1000);
    // The first text isn't JSON at all. The second one is, but has no tracks.
    for (const auto& [text, fault] :
         {std::pair("{", "저장된 내용이 깨졌어요 (EOF while parsing an object at line 1 column 1)"),
          std::pair("{}", "저장된 내용에 타임라인이 없어요")}) {
        // Writes past the checks that a normal save makes.
        ASSERT_TRUE(write_composition_text(database, "p", text, 1));
        EXPECT_EQ(load_foundry_composition("p").error(), fault);
        const JsonValue blank = *parse_json(scene("blank"));
        EXPECT_EQ(store_foundry_composition("p", blank).error(), fault);
        // Even long after the last version, an automatic save is refused and the broken text
        // stays.
        EXPECT_EQ(save_editor_project(database, "p", blank, false, 9'000'000).error(), fault);
        // The scene equals the newest version but not the stored text, so it counts as changed and
        // replaces the broken one.
        EXPECT_TRUE(save("p", "good", true, 2000));
        EXPECT_EQ(**load_foundry_composition("p"), *parse_json(scene("good")));
    }
    EXPECT_EQ(load_foundry_composition("a-b").error(), "잘못된 프로젝트예요");
    // No scene at all is an empty answer, so callers can tell it from one that can't be read.
    EXPECT_EQ(*load_foundry_composition("never"), std::nullopt);
}

TEST_F(Projects, OlderFilesGetTheirLabels) {
    // Rebuilds the table without its label column. The command opens the database again, which
    // adds the column with an empty text for the existing row.
    ASSERT_TRUE(
        database.run("DROP TABLE editor_versions; CREATE TABLE editor_versions (id INTEGER PRIMARY KEY "
                     "AUTOINCREMENT, project_id TEXT, spec_json TEXT, hash TEXT, manual INTEGER, "
                     "created_at INTEGER); INSERT INTO editor_versions VALUES (1, 'p', '{}', '', 0, 5)"));
    EXPECT_EQ(ask("editor_version_list", R"({"id":"p"})"),
              R"([{"id":1,"at":5,"manual":false,"label":"","clips":0,"total_frames":0}])");
}

TEST_F(Projects, AreMadeListedAndDeleted) {
    const std::string first = create("one", "1,2"), second = create("two");
    EXPECT_NE(first, second);
    EXPECT_THAT(ask("editor_version_list", fill(R"({"id":"{}"})", first)),
                HasSubstr(R"("manual":true,"label":"","clips":2,"total_frames":540})"));
    // The first project's first save made version 1, as the database was empty before.
    EXPECT_THAT(ask("editor_version_load", R"({"version":1})"), HasSubstr(fill(R"("job_id":"{}")", first)));
    // The largest possible time puts the broken project at the top of the list, where it appears
    // under a substitute title instead of making the whole list fail.
    ASSERT_TRUE(write_composition_text(database, first, "{", INT64_MAX));
    // This scene has no clips, and its id isn't that of a project. It stays out of the list even
    // when videos are asked for, unlike "video1" below, which has one entry.
    save("job1", "not a project", true, 1);
    EXPECT_THAT(ask("editor_project_list", "{}"),
                testing::MatchesRegex(R"(\[.*"title":"열 수 없는 프로젝트".*"title":"two".*\])"));
    EXPECT_THAT(ask("editor_project_list", "{}"), testing::Not(HasSubstr("job1")));
    ASSERT_TRUE(write_composition_text(database, "video1", scene("made after a video", "1"), 1));
    EXPECT_THAT(ask("editor_project_list", "{}"), testing::Not(HasSubstr("video1")));
    EXPECT_THAT(ask("editor_project_list", R"({"videos":true})"),
                testing::AllOf(HasSubstr("video1"), HasSubstr("two"), testing::Not(HasSubstr("job1"))));

    EXPECT_EQ(ask("editor_project_delete", fill(R"({"id":"{}"})", first)), "null");
    EXPECT_THAT(ask("editor_project_list", "{}"), testing::Not(HasSubstr(first)));
    // The versions go together with the project.
    EXPECT_EQ(ask("editor_version_list", fill(R"({"id":"{}"})", first)), "[]");

    const std::string_view refused[][3] = {
        {"editor_project_create", R"({"spec":{}})", "프로젝트 내용이 올바르지 않아요"},
        {"editor_project_save", R"({"id":"a-b","spec":{"tracks":[]},"manual":true})",
         "저장할 수 없는 프로젝트예요"},
        {"editor_project_save", R"({"id":"a","spec":[],"manual":true})", "저장할 수 없는 프로젝트예요"},
        {"editor_project_delete", R"({"id":"__blank__"})", "이 프로젝트는 여기서 지울 수 없어요"},
        {"editor_project_delete", R"({"id":"proj_a-b"})", "이 프로젝트는 여기서 지울 수 없어요"},
        {"editor_version_load", R"({"version":999})", "Query returned no rows"},
        {"foundry_save_composition", R"({"jobId":"a","spec":{}})", "올바른 컴포지션 형식이 아니에요"},
    };
    for (const auto& [name, args, fault] : refused) {
        EXPECT_EQ(ask(std::string(name), std::string(args)), fill("refused \"{}\"", fault)) << args;
    }
}

TEST_F(Projects, KeepMediaAsLongAsClipsCanComeBack) {
    const auto add = [&](std::string_view id, const std::string& project) {
        ASSERT_TRUE(
            database.run(fill("INSERT INTO editor_media VALUES ('{}', '{}', 'audio', 'n', '/n', 1, 0, 0, "
                              "0, 1, 0)",
                              id, project)));
    };
    const auto shown = [&](const std::string& project) { return list_editor_media(app, project)->size(); };
    const std::string clip = R"({"params":{"media_id":"m1_0"}})";
    const std::string project = create("a", clip);
    add("m1_0", project);
    add("m2_0", project);
    // Hiding only takes the media off the list. Their rows stay until remove_unused_media finds
    // that nothing names them.
    for (const char* id : {"m1_0", "m2_0"}) ASSERT_TRUE(hide_editor_media_item(id));
    EXPECT_EQ(shown(project), 0u);
    EXPECT_TRUE(load_editor_media("m2_0"));  // undo can still bring it back
    ASSERT_TRUE(remove_unused_media());
    EXPECT_TRUE(load_editor_media("m1_0"));
    EXPECT_FALSE(load_editor_media("m2_0"));

    // Another project that uses the clip keeps the media from being deleted, but doesn't list them
    // again in the project they belong to.
    const std::string other = create("b", clip);
    EXPECT_EQ(shown(project), 0u);
    std::string ready;
    app.events.listen("editor-media://ready", [&](const std::string& id) { ready = id; });
    // The saved scene names the hidden media, as after an undo. They are listed again, and the
    // event tells the page their id as a JSON string.
    ask("editor_project_save",
        fill(R"({"id":"{}","spec":{},"manual":false})", project, scene("undone", clip)));
    EXPECT_EQ(ready, "\"m1_0\"");
    EXPECT_EQ(shown(project), 1u);
    ask("editor_project_delete", fill(R"({"id":"{}"})", project));
    // The other project's scene still names the media, so they outlive their own project. Only
    // after that one is deleted too can they go.
    EXPECT_TRUE(load_editor_media("m1_0"));
    ask("editor_project_delete", fill(R"({"id":"{}"})", other));
    ASSERT_TRUE(remove_unused_media());
    EXPECT_FALSE(load_editor_media("m1_0"));
}

}  // namespace
}  // namespace app
