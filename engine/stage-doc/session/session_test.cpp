// Tests edits of an open document and their history.
#include "stage-doc/session/session.h"

#include <gmock/gmock.h>

#include "stage-doc/check/test_project.h"

namespace stage {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Dereferences the result without looking at it, so a project given here has to pass the document
// check.
EditSession test_session(Project project = test_project()) {
    return *new_edit_session(project, test_registry());
}

// Writes each change as "updated rect props.opacity".
std::vector<std::string> texts(std::span<const DocChange> changes) {
    std::vector<std::string> out;
    for (const DocChange& change : changes) {
        // Uses the operation's numeric value as an index into the name table. A change without a
        // target, such as one of the document's own counter, gives just two words: "updated
        // next_id".
        out.push_back(std::string(change_op_names[size_t(change.op)]) + " " +
                      (change.target ? *change.target + " " : "") + change.field);
    }
    return out;
}

// Applies one command and commits it.
Result<EditOutcome, EditError> edit(EditSession& session, auto&& change, std::string label = "edit") {
    // The commit can't refuse anything, so the draft has to pass finish_command first. If that
    // fails, TRY returns early and the draft is dropped with the session untouched.
    Draft draft = begin_draft(session);
    change(draft.project);
    TRY(finish_command(draft));
    return session_commit_document(session, label, std::move(draft));
}
auto set_opacity(std::string id, double value) {
    // Captures by value, since the returned function runs after the arguments of set_opacity are
    // gone.
    return [=](Project& p) { edit_layer(p, id, [=](DocLayer& l) { l.props["opacity"] = value; }); };
}
auto remove_layer(std::string id) {
    return [=](Project& p) {
        auto& layers = p.artboards[0].layers;
        // Goes backwards so that an erase doesn't shift the layers still to be visited. The test
        // `i-- > 0` compares before it decrements, so an empty list is skipped without wrapping
        // the unsigned index.
        for (size_t i = layers.size(); i-- > 0;) {
            if (layers[i]->id == id) layers.erase(i);
        }
    };
}
auto append(DocLayer layer) {
    return [=](Project& p) { add_layer(p, layer); };
}

TEST(Session, HoldsTheDocumentAsItsFileWould) {
    Project project = test_project();
    // Merely naming the key with operator[] inserts an empty list of masks, which the stored
    // document must not have.
    edit_layer(project, "rect", [](DocLayer& l) { l.parts[PartList::Masks]; });
    project.scenes[0].range.start = -0.0;
    EditSession session = test_session(project);
    EXPECT_THAT(session.document().artboards[0].layers[0]->parts, IsEmpty());
    // -0.0 compares equal to 0.0, so the sign bit has to be tested by itself.
    EXPECT_FALSE(std::signbit(session.document().scenes[0].range.start));

    project.format = 1;
    auto refused = new_edit_session(project, test_registry());
    ASSERT_FALSE(refused);
    EXPECT_EQ(std::get<edit_error::Check>(refused.error()).issues.size(), 1u);
}

TEST(Session, ACommitTellsWhatChanged) {
    EditSession session = test_session();
    EditOutcome outcome = *edit(session, set_opacity("rect", 0.5), "first");
    EXPECT_EQ(outcome.label, "first");
    EXPECT_EQ(outcome.revision, 1u);
    EXPECT_THAT(texts(outcome.changes), ElementsAre("updated rect props.opacity"));

    // Setting the value that is already there commits without error but is no edit: the revision
    // stays at 1 and no changes are listed.
    outcome = *edit(session, set_opacity("rect", 0.5));
    EXPECT_EQ(outcome.revision, 1u);
    EXPECT_THAT(outcome.changes, IsEmpty());

    // The undo is revision 2 and the next edit revision 3. Raising next_id alone adds no undo step
    // and leaves the undone step available for redo.
    ASSERT_TRUE(session_undo(session));
    outcome = *edit(session, [](Project& p) { ++p.next_id; });
    EXPECT_THAT(texts(outcome.changes), ElementsAre("updated next_id"));
    EXPECT_EQ(outcome.revision, 3u);
    EXPECT_EQ(session.undo.size(), 0u);
    EXPECT_EQ(session.redo.size(), 1u);

    // An added empty list isn't reported by name, only as a change of the document.
    Draft draft = begin_draft(session);
    // The draft skips finish_command, so it reaches the commit with the empty list that operator[]
    // inserts here.
    edit_layer(draft.project, "rect", [](DocLayer& l) { l.parts[PartList::Masks]; });
    outcome = session_commit_document(session, "", std::move(draft));
    EXPECT_THAT(texts(outcome.changes), ElementsAre("updated document"));
}

TEST(Session, AFailedCommandChangesNothing) {
    EditSession session = test_session();
    const VersionPtr before = session.current;
    auto refused = edit(session, set_opacity("rect", 5));
    ASSERT_FALSE(refused);
    EXPECT_EQ(fmt_edit_error(refused.error()),
              "명령을 적용한 뒤 문서 검사에서 오류가 났다: [오류] rect opacity: opacity: 5은(는) 범위 0~1를 "
              "벗어난다");
    // Compares pointers: the session must hold the very same version, not just an equal one.
    EXPECT_EQ(session.current, before);
    EXPECT_EQ(session.revision, 0u);
}

TEST(Session, UndoRedoAndJump) {
    EditSession session = test_session();
    const VersionPtr start = session.current;
    EXPECT_EQ(session_undo(session).error(), EditError(edit_error::NothingToUndo{}));
    EXPECT_EQ(session_redo(session).error(), EditError(edit_error::NothingToRedo{}));
    // Position 0 is where a new session already stands, and a jump to it is refused like a redo
    // with nothing left.
    EXPECT_EQ(session_jump_history(session, 0).error(), EditError(edit_error::NothingToRedo{}));

    // Step i sets the opacity to i / 10, so position n of the history shows n / 10 and the
    // revisions run from 1 to 5.
    for (int i = 1; i <= 5; ++i) ASSERT_TRUE(edit(session, set_opacity("rect", i / 10.0), std::to_string(i)));
    const Project last = session.document();
    EditOutcome outcome = *session_undo(session);
    EXPECT_EQ(outcome.label, "5");
    EXPECT_EQ(outcome.revision, 6u);
    EXPECT_THAT(texts(outcome.changes), ElementsAre("updated rect props.opacity"));
    EXPECT_EQ(session_redo(session)->label, "5");
    EXPECT_EQ(session.document(), last);

    outcome = *session_jump_history(session, 0);
    EXPECT_EQ(outcome.label, "편집 내역 이동");
    // Every move through the history counts: the undo was revision 6, the redo 7, and this jump
    // over five steps is just 8.
    EXPECT_EQ(outcome.revision, 8u);
    // The jump restores the first version object itself. These edits leave next_id alone, so there
    // is no newer counter to carry back.
    EXPECT_EQ(session.current, start);
    EXPECT_EQ(session.undo.size(), 0u);
    // Five steps have the positions 0 to 5, so 6 lies beyond the end.
    EXPECT_FALSE(session_jump_history(session, 6));
    ASSERT_TRUE(session_jump_history(session, 5));
    EXPECT_EQ(session.document(), last);
    ASSERT_TRUE(session_jump_history(session, 2));
    EXPECT_EQ(session.document().artboards[0].layers[0]->props, PropMap({{"opacity", 0.2}}));
    // An edit made at position 2 discards steps 3 to 5, so nothing is left to redo.
    ASSERT_TRUE(edit(session, set_opacity("rect", 1)));
    EXPECT_FALSE(session_redo(session));
}

TEST(Session, TheHistoryIsBounded) {
    EditSession session = test_session();
    // Makes 1001 edits with different values from 0 to 0.5, one more than max_undo_steps, so the
    // oldest step has to go.
    for (int i = 0; i <= 1000; ++i) ASSERT_TRUE(edit(session, set_opacity("rect", i / 2000.0)));
    EXPECT_EQ(session.undo.size(), 1000u);
    // A step counts just what its version doesn't share with the one before, which for one small
    // layer is little.
    EXPECT_LT(session.undo.back().size, 10'000u);

    // Overstates the size of one step instead of building a huge document. With the next edit the
    // total is over the limit, so all older steps are dropped and the latest stays, whatever its
    // size.
    session.undo.back().size = max_undo_bytes + 1;
    ASSERT_TRUE(edit(session, set_opacity("rect", 1)));
    EXPECT_EQ(session.undo.size(), 1u);
}

TEST(Session, NumbersAreNeverGivenAgain) {
    EditSession session = test_session();
    // The ID takes the counter's value before the increment: with next_id at 100 the layer becomes
    // "layer-100" and the counter 101.
    auto add = [](Project& p) { add_layer(p, test_layer("layer-" + std::to_string(p.next_id++))); };
    ASSERT_TRUE(edit(session, add));
    EditOutcome undone = *session_undo(session);
    EXPECT_THAT(texts(undone.changes), ElementsAre("removed layer-100 layer"));
    // Undo takes the layer away but doesn't turn the counter back to 100; otherwise the next new
    // layer would get the same ID.
    EXPECT_EQ(session.document().next_id, 101u);
    // Typing the old ID by hand is refused as well, even for a layer of the same kind.
    auto refused = edit(session, append(test_layer("layer-100")));
    ASSERT_FALSE(refused);
    EXPECT_EQ(
        fmt_edit_error(refused.error()),
        "layer-100: 이 세션에서 지운 shape 레이어의 ID라 shape 레이어에 다시 쓰지 않는다. 다른 ID를 쓴다");
}

TEST(Session, AnIdNamesOneSortOfThing) {
    EditSession session = test_session();
    const DocLayer rect = test_layer("rect"), group = test_layer("rect", layer_kind::Group{});
    // Swaps the layer in place, so the ID is in use before and after the command but changes from
    // a shape to a group.
    auto replace = [&](Project& p) { edit_layer(p, "rect", [&](DocLayer& l) { l = group; }); };
    const EditError renamed = edit_error::RetiredId{"rect", "shape 레이어", "group 레이어"};
    EXPECT_EQ(edit(session, replace).error(), renamed);
    // Removing the layer doesn't free its ID for other uses: a group is still refused, while a
    // shape may take it again.
    ASSERT_TRUE(edit(session, remove_layer("rect")));
    EXPECT_EQ(edit(session, append(group)).error(), renamed);
    EXPECT_TRUE(edit(session, append(rect)));
}

TEST(Session, MarksGoWithTheirObjects) {
    Project project = test_project();
    // The first marker is attached to "rect", the second to nothing, so removing the layer should
    // take just the first.
    const Marker mark = {"mark", "rect", 0, 0, "a", "#000000", "", ""},
                 free = {"free", {}, 0, 0, "a", "#000000", "", ""};
    project.annotations.markers = {mark, free};
    project.annotations.tags = {{TagKind::Track, "rect", {"#000000"}},
                                {TagKind::Track, "group", {"#000000"}}};
    project.annotations.bins = {{"a"}, {{"video", "a"}}, {}};
    EditSession session = test_session(project);
    // One command also removes the attached marker and the layer's tag. The tag of "group" and the
    // bin entry of the media file don't depend on "rect" and stay.
    ASSERT_TRUE(edit(session, remove_layer("rect")));
    const Annotations& left = session.document().annotations;
    EXPECT_THAT(left.markers, ElementsAre(free));
    EXPECT_EQ(left.tags.size(), 1u);
    EXPECT_EQ(left.bins.files.size(), 1u);
    EXPECT_FALSE(is_id_used(session.current->index, "mark"));
    // The marker's ID is retired too, although the command didn't name the marker.
    EXPECT_EQ(id_label_text(*session.retired.get("mark")), "마커");

    ASSERT_TRUE(edit(session, [&](Project& p) {
        remove_layer("clip")(p);
        // Without its media file the bin entry has nothing to refer to, so the commit must leave
        // it out.
        p.media.clear();
    }));
    EXPECT_EQ(session.document().annotations.bins.files.size(), 0u);
}

// Old files may contain a marker that has the ID of another object.
TEST(Session, AMarkerWithATakenId) {
    Project project = test_project();
    project.annotations.markers = {{"rect", {}, 0, 0, "a", "#000000", "", ""}};
    EditSession session = test_session(project);
    // While both exist, the ID stands for the layer. Once the layer is gone, it stands for the
    // marker.
    EXPECT_EQ(id_label_text(*id_label(session.current->index, "rect")), "shape 레이어");
    ASSERT_TRUE(edit(session, remove_layer("rect")));
    EXPECT_EQ(id_label_text(*id_label(session.current->index, "rect")), "마커");
    // Here undo turns the ID from a marker back into a shape layer, which must not be refused as a
    // change of sort.
    EXPECT_TRUE(session_undo(session));
}

TEST(Session, APropertyCommandChecksItsTargetAlone) {
    Project project = test_project();
    edit_layer(project, "rect",
               [](DocLayer& l) { l.parts[PartList::Effects] = {test_part("blur", "gaussian_blur")}; });
    EditSession session = test_session(project);
    Draft draft = begin_draft(session);
    edit_layer(draft.project, "text", [](DocLayer& l) {
        // Given out of order on purpose: finishing the command has to sort them by name, so
        // "opacity" comes first.
        l.char_channels = {{"scale", 0, 1, {}}, {"opacity", 0, 1, {}}};
    });
    EXPECT_TRUE(finish_property_command(draft, "text"));
    EXPECT_EQ(draft.project.artboards[0].layers[2]->char_channels[0].prop, "opacity");

    // Continues with the same draft. The target is now the ID of a part, not of a layer, and the
    // one issue names that part.
    edit_layer(draft.project, "rect", [](DocLayer& l) { l.parts[PartList::Effects][0].props["none"] = 1.0; });
    auto refused = finish_property_command(draft, "blur");
    ASSERT_FALSE(refused);
    EXPECT_THAT(std::get<edit_error::Check>(refused.error()).issues,
                ElementsAre(Issue{Severity::Error, "blur", "none", "gaussian_blur에는 이 속성이 없다"}));
    // The draft still holds the bad property of "blur", yet the error is about the target, which
    // is neither a layer nor a part.
    EXPECT_EQ(finish_property_command(draft, "scene").error(),
              EditError(edit_error::Invalid{"scene", "부품을 찾지 못했다"}));
}

}  // namespace
}  // namespace stage
