// Tests that people's edits never leave a film that can't be drawn, while agents' edits may.
#include "stage_mcp/tools/check_edit.h"

#include <gtest/gtest.h>

#include "files/test_folder.h"
#include "stage_mcp/tool_table.h"

namespace app {
namespace {

using namespace stage;

// The ids tie the commands together: the scene creates the artboard "b", and the layer "l" is put
// on it. The edits below then refer to "l".
constexpr std::string_view film =
    R"([{"op":"add_scene","id":"s","name":"","at":0,"duration":2,"placement":"strict","new_artboard_id":"b"},
        {"op":"add_layer","id":"l","artboard":"b","name":"면","kind":{"type":"solid"},"range":{"start":0,"end":2}}])";
constexpr std::string_view in_space = R"([{"op":"set_layer","layer":"l","transform_3d":{}}])";
constexpr std::string_view adjusts = R"([{"op":"set_layer","layer":"l","adjustment":true}])";
// No layer has this id, so the batch fails while it is applied, before anything is checked for
// drawing.
constexpr std::string_view nobody = R"([{"op":"set_layer","layer":"nobody","adjustment":true}])";

class EditsByHand : public InFolder {
  protected:
    EditsByHand() {
        session = *StageSession::create(folder / "stage-projects");
        // call_stage_tool is given only the app, while by_hand passes the session itself. Managing
        // the same pointer here makes both work on one film.
        app.state.manage(std::make_shared<ToolTable>(stage_document_tools()));
        app.state.manage(session);
    }
    // The revision is read at the time of the call, so arguments have to be built anew for each
    // edit.
    JsonValue args(std::string_view commands) const {
        return *parse_json(R"({"base_revision":)" + std::to_string(session->snapshot()->revision) +
                           R"(,"commands":)" + std::string(commands) + "}");
    }
    // Returns the code of the refusal, or an empty text.
    std::string by_hand(std::string_view commands) {
        auto reply = dispatch_stage_document_tool(app, *session, "stage_batch", args(commands));
        return reply ? "" : std::string(reply.error().detail("code"));
    }

    App app;
    std::shared_ptr<StageSession> session;
};

TEST_F(EditsByHand, KeepTheFilmDrawable) {
    // These two build the starting point: with the layer in space, making it an adjustment layer
    // is what gets refused below.
    EXPECT_EQ(by_hand(film), "");
    EXPECT_EQ(by_hand(in_space), "");
    const SnapshotPtr before = session->snapshot();

    const auto tried = dispatch_stage_document_tool(
        app, *session, "stage_try",
        JsonValue::Object{
            {"batches", JsonValue::Array{*parse_json(in_space), *parse_json(adjusts), *parse_json(nobody)}}});
    ASSERT_TRUE(tried);
    const auto& refusals = *tried->find("refusals")->get<JsonValue::Array>();
    EXPECT_EQ(refusals[0], JsonValue());
    EXPECT_EQ(*refusals[1].find("error")->find("code"), JsonValue("undrawable"));
    EXPECT_EQ(*refusals[1].find("error")->find("finding")->find("target"), JsonValue("l"));
    EXPECT_EQ(*refusals[2].find("error")->find("code"), JsonValue("not_found"));

    EXPECT_EQ(by_hand(adjusts), "undrawable");
    // Neither the questions nor the refused edit may have replaced the snapshot.
    EXPECT_EQ(session->snapshot(), before);

    // An agent is told what is wrong. Then the film can still be edited, and undo and redo are never refused.
    EXPECT_TRUE(call_stage_tool(app, "stage_batch", args(adjusts), {}));
    // The film is already undrawable here, but renaming the layer adds no new problem, so the edit
    // passes.
    EXPECT_EQ(by_hand(R"([{"op":"set_layer","layer":"l","name":"판"}])"), "");
    // The undos go back past the renaming to the agent's edit, and the redo brings that edit back.
    // Each step reads the revision afresh because the step before it has changed the film.
    for (const char* name : {"stage_undo", "stage_undo", "stage_redo"}) {
        JsonValue::Object revision = {{"base_revision", session->snapshot()->revision}};
        EXPECT_TRUE(dispatch_stage_document_tool(app, *session, name, std::move(revision))) << name;
    }
}

}  // namespace
}  // namespace app
