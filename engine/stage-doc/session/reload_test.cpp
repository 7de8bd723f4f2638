// Tests changes to the file of an open document from outside, above all those that touch locked layers.
#include "stage-doc/session/reload.h"

#include <gtest/gtest.h>

#include "stage-doc/check/test_project.h"

namespace stage {
namespace {

// Has a locked group with a child, a locked text, a locked clip and a free rectangle.
Project locked_project() {
    Project project = test_project();
    DocLayer child = test_layer("child");
    child.parent = "group";
    add_layer(project, child);
    for (std::string_view id : {"group", "text", "clip"}) {
        edit_layer(project, id, [](DocLayer& l) { l.locked = true; });
    }
    return project;
}

std::string file_text(const Project& project) {
    return *serialize_document(project, test_registry());
}

// Each row changes a copy of the document, writes it as text and reloads it. An empty error means
// the reload must be accepted. A lock that is only set or only lifted by the reload doesn't stop
// other changes to the same layer.
TEST(Reload, Locks) {
    auto layer = [](std::string id, auto change) { return [=](Project& p) { edit_layer(p, id, change); }; };
    auto remove = [](size_t at) { return [=](Project& p) { p.artboards[0].layers.erase(at); }; };
    // The first name is what was changed, the second the layer whose lock forbids it: "child" is
    // held by "group", and the media "video" by "clip".
    auto locked = [](std::string target, std::string by) {
        return fmt_edit_error(edit_error::Locked{target, by});
    };
    struct {
        const char* what;
        std::function<void(Project&)> change;
        std::string error;
    } cases[] = {
        {"nothing", [](Project&) {}, ""},
        {"a free layer", layer("rect", [](DocLayer& l) { l.name = "n"; }), ""},
        {"a locked layer's name", layer("group", [](DocLayer& l) { l.name = "n"; }),
         locked("group", "group")},
        {"below a locked one", layer("child", [](DocLayer& l) { l.range.end = 5; }),
         locked("child", "group")},
        {"out from below it", layer("child", [](DocLayer& l) { l.parent = {}; }), locked("child", "group")},
        {"what locks don't cover", layer("group", [](DocLayer& l) { l.isolate = true; }), ""},
        {"unlocked alone", layer("group", [](DocLayer& l) { l.locked = false; }), ""},
        {"unlocked and changed", layer("group", [](DocLayer& l) { l.locked = false, l.name = "n"; }), ""},
        {"locked and changed", layer("rect", [](DocLayer& l) { l.locked = true, l.name = "n"; }), ""},
        {"removed", remove(2), locked("text", "text")},
        {"the lock above removed",
         [=](Project& p) {
             // The child is freed first so that it doesn't name a parent that is gone. Both steps
             // break the lock, but the expected error names the group.
             edit_layer(p, "child", [](DocLayer& l) { l.parent = {}; });
             remove(1)(p);
         },
         locked("group", "group")},
        {"a new layer below",
         [](Project& p) {
             DocLayer added = test_layer("new");
             added.parent = "group";
             add_layer(p, added);
         },
         locked("new", "group")},
        {"a free layer moved below", layer("rect", [](DocLayer& l) { l.parent = "group"; }),
         locked("rect", "group")},
        {"the media shown", [](Project& p) { p.media[0].path = "b.mp4"; }, locked("video", "clip")},
        {"the first font", [](Project& p) { p.fonts[0].path = "b.ttf"; }, locked("text", "text")},
        {"another font",
         [](Project& p) {
             // Appending leaves fonts[0] in place, the one whose change counts as a change to the
             // locked text.
             p.fonts.push_back({"B", "b.ttf"});
         },
         ""},
    };
    for (const auto& [what, change, error] : cases) {
        // A new session for each row keeps an accepted change from reaching the next one.
        EditSession session = *new_edit_session(locked_project(), test_registry());
        // Copied from the session, not from locked_project(), because the session holds the
        // document as read back from text.
        Project changed = session.document();
        change(changed);
        auto outcome = session_reload_external_change(session, file_text(changed));
        EXPECT_EQ(outcome ? "" : fmt_reload_error(outcome.error()), error) << what;
        // After a refusal the session must still hold the old document, which differs from the
        // changed one in each row that expects an error.
        EXPECT_EQ(session.document() == changed, error.empty()) << what;
    }
}

TEST(Reload, IsAnEdit) {
    EditSession session = *new_edit_session(test_project(), test_registry());
    // Holding the pointer keeps the first version alive for the comparisons after the commit
    // replaces it.
    const VersionPtr before = session.current;
    Project changed = session.document();
    changed.next_id = 50;  // lower than in the session
    EditOutcome outcome = *session_reload_external_change(session, file_text(changed));
    // The reload raises 50 back to 100, so the draft equals the document and the commit returns
    // early, without a new revision or an undo step.
    EXPECT_EQ(outcome.revision, 0u);
    EXPECT_EQ(outcome.changes.size(), 0u);

    // The copy still has 50 as its next_id, so this reload must raise it again and report the name
    // as the only change.
    edit_layer(changed, "rect", [](DocLayer& l) { l.name = "n"; });
    outcome = *session_reload_external_change(session, file_text(changed));
    EXPECT_EQ(outcome.label, "바깥에서 고친 파일");
    ASSERT_EQ(outcome.changes.size(), 1u);
    EXPECT_EQ(outcome.changes[0], (DocChange{"name", "rect", ChangeOp::Updated}));
    EXPECT_EQ(session.document().next_id, 100u);
    // Layers that didn't change are still the same objects.
    EXPECT_EQ(session.document().artboards[0].layers[1], before->project.artboards[0].layers[1]);
    EXPECT_TRUE(session_undo(session));
    EXPECT_EQ(session.document(), before->project);
}

TEST(Reload, Refusals) {
    Project project = test_project();
    add_layer(project, test_layer("layer-7"));
    EditSession session = *new_edit_session(project, test_registry());
    const std::string text = file_text(project);
    // Dropping "layer-7" is accepted and retires its id. This is the one reload here that raises
    // the revision.
    ASSERT_TRUE(session_reload_external_change(session, file_text(test_project())));
    // The text the session was opened with is now refused, because it brings the retired id back.
    // Having the same kind as before doesn't excuse it.
    auto refused = session_reload_external_change(session, text);
    ASSERT_FALSE(refused);
    EXPECT_EQ(std::get<EditError>(refused.error()),
              EditError(edit_error::RetiredId{"layer-7", "shape 레이어", "shape 레이어"}));
    // Text that can't be parsed fails before a draft exists, so it gives the other alternative of
    // the error.
    EXPECT_TRUE(std::holds_alternative<LoadError>(session_reload_external_change(session, "{").error()));
    EXPECT_EQ(session.revision, 1u);
}

}  // namespace
}  // namespace stage
