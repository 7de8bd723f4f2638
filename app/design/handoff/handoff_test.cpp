// Tests sending designs to the film: each is one step, and a failed one leaves nothing behind.
#include "design/handoff/handoff.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/sha256.h"
#include "design/handoff/film.h"
#include "design/store/assets.h"
#include "files/test_folder.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using namespace std::string_literals;
using testing::StartsWith;
namespace fs = std::filesystem;

const std::string font_file =
    STAGE_SOURCE_DIR "/node_modules/pretendard/dist/public/variable/PretendardVariable.ttf";

// Returns 29 bytes: the 8-byte signature, the IHDR chunk's length and type, and its 13 bytes of
// data, with the given width and a height of 1. Each width gives other bytes and so another hash.
// The s suffix keeps the zero bytes, at which a plain C string would end.
std::string png(char width) {
    return "\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0"s + width + "\0\0\0\1\0\0\0\0\0"s;
}

class Handoff : public InFolder {
  protected:
    Handoff() {
        set_app_data_dir(folder);
        session = *StageSession::create(projects);
    }

    uint64_t revision() const { return session->snapshot()->revision; }
    const Project& film() const { return session->snapshot()->document(); }

    // Returns the reply, or the error with its code.
    static JsonValue reply_of(DesignResult<JsonValue> reply) {
        return reply ? *std::move(reply) : reply.error().json();
    }
    // Gives strings without quotes and other values as JSON text, so a boolean reads "true" or
    // "false". A missing member gives "", which is how the tests see that a reply has no error
    // code.
    static std::string text(const JsonValue& reply, std::string_view name) {
        const JsonValue* value = reply.find(name);
        return !value ? "" : value->get<std::string>() ? *value->get<std::string>() : json_text(*value);
    }

    JsonValue send(const std::string& manifest, const std::string& bytes = "") {
        std::string body;
        // Writes the length as four bytes, lowest first: 300 becomes 2C 01 00 00.
        for (int shift = 0; shift < 32; shift += 8) body += char(manifest.size() >> shift);
        return reply_of(send_to_stage(app, *session, body + manifest + bytes));
    }
    // Takes the contents of both arrays as ready-made JSON. The revision is read when this is
    // called, so build the manifest after the edits that come before it.
    std::string manifest(const std::string& files, const std::string& commands = "") {
        return R"({"baseRevision":)" + std::to_string(revision()) + R"(,"label":"보내기","files":[)" + files +
               R"(],"commands":[)" + commands + "]}";
    }

    // These are set before the constructor's body runs, which needs `projects` to create the
    // session.
    const fs::path projects = folder / "stage-projects", assets = projects / "assets";
    App app;
    std::shared_ptr<StageSession> session;
};

// One parcel mixes two sources: the 29 bytes of a.png travel in the body, while b.png is named by
// the hash of a stored asset.
TEST_F(Handoff, SendsFilesWithTheEditsThatUseThem) {
    const std::string hash = put_asset(*design_root(), png(3))->hash;
    const JsonValue reply =
        send(manifest(R"({"path":"assets/a.png","size":29},{"path":"assets/b.png","designAsset":")" + hash +
                          R"("})",
                      R"({"op":"add_media","id":"a","kind":"image","path":"assets/a.png"})"),
             png(2));
    EXPECT_EQ(text(reply, "label"), "보내기");
    EXPECT_EQ(*read_file(assets / "a.png"), png(2));
    EXPECT_EQ(*read_file(assets / "b.png"), png(3));
    // Compares the whole set of permissions, so a read-only file fails, and so does one that
    // others may read.
    EXPECT_EQ(fs::status(assets / "b.png").permissions(), fs::perms::owner_read | fs::perms::owner_write);
    // Two files came with one command, so b.png is on disk without being media of the film.
    ASSERT_EQ(film().media.size(), 1);
    // If one edit is refused, none of the files are added.
    const JsonValue refused =
        send(manifest(R"({"path":"assets/c.png","size":29})",
                      R"({"op":"add_media","id":"a","kind":"image","path":"assets/c.png"})"),
             png(4));
    // The media ID "a" is taken since the first parcel. Which code comes back doesn't matter here,
    // only that there is one.
    EXPECT_NE(text(refused, "code"), "");
    EXPECT_FALSE(fs::exists(assets / "c.png"));
    // These are a.png and b.png. Counting the entries also catches a file left behind under some
    // other name.
    EXPECT_EQ(std::distance(fs::directory_iterator(assets), {}), 2);
}

// Each parcel must be refused without changing the film. The cases rely on that: they share one
// session, and their manifests were built for revision 0.
TEST_F(Handoff, RefusesParcelsThatDontAddUp) {
    // Used twice, it asks for 6 bytes: the case with 5 falls one short, and the one with 7 has one
    // left over.
    const std::string one = R"({"path":"assets/a.png","size":3})";
    std::string many;
    // The case with these 257 files sends no bytes for them. It must still answer too_large and
    // not bad_body, so the count has to be checked before the body is cut up.
    for (int i = 0; i < 257; ++i) many += (i ? "," : "") + one;
    // These commands should get through parsing and be refused by the check for drawability that
    // send_to_stage adds to its request.
    const std::string undrawable =
        R"({"op":"add_scene","id":"s","name":"","at":0,"duration":2,"placement":"strict","new_artboard_id":"b"},
           {"op":"add_layer","id":"l","artboard":"b","name":"","kind":{"type":"group"},"adjustment":true,
            "range":{"start":0,"end":2}})";
    // A size of 0 is a source like any other, so together with a font ID it makes two. A null size
    // counts as absent, which leaves the font ID alone, and that then isn't found.
    const struct {
        std::string manifest, bytes, code;
    } cases[] = {
        {"", "", "bad_args"},
        {R"({"revision":0})", "", "bad_args"},
        {R"({"baseRevision":-1})", "", "bad_args"},
        {R"({"baseRevision":9})", "", "stale_revision"},
        {manifest(one + "," + one), "12345", "bad_body"},
        {manifest(one + "," + one), "1234567", "bad_body"},
        {manifest(R"({"path":"assets/a.png"})"), "", "bad_args"},
        {manifest(R"({"path":"assets/a.png","size":0,"fontId":"x"})"), "", "bad_args"},
        {manifest(R"({"path":"assets/a.png","size":null,"fontId":"x"})"), "", "not_found"},
        {manifest(many), "", "too_large"},
        {manifest(R"({"path":"../a.png","size":0})"), "", "unsafe_path"},
        {manifest("", undrawable), "", "undrawable"},
        {manifest(R"({"path":"assets/a.png","size":29},{"path":"assets/a.png","size":29})"), png(1) + png(2),
         "shape"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(text(send(c.manifest, c.bytes), "code"), c.code) << c.manifest.substr(0, 200);
    // Three bytes can't hold the 4-byte length.
    EXPECT_EQ(text(reply_of(send_to_stage(app, *session, "abc")), "code"), "bad_body");
    // Read lowest byte first, this is 0x04000001, or 64 MiB and one byte. The limit has to be
    // checked before the length is compared with the body, or the code would be bad_body.
    EXPECT_EQ(text(reply_of(send_to_stage(app, *session, "\1\0\0\4"s)), "code"), "too_large");
    EXPECT_EQ(revision(), 0);
}

TEST_F(Handoff, PlansEachFontOnce) {
    // Any single-face font of the machine will do; it is found by its path.
    const FontCatalogPtr catalog = font_catalog();
    ASSERT_FALSE(catalog->entries.empty());
    const auto single =
        std::ranges::find_if(catalog->entries, [](const auto& font) { return font.path.ends_with(".ttf"); });
    ASSERT_NE(single, catalog->entries.end());
    const std::string id = single->id;
    // "none" names no source and "gone" an unknown ID. Neither can be loaded, so both come after
    // "a" and "b" in the reply, though "none" was asked for first.
    const JsonValue plan = reply_of(plan_stage_fonts(
        *session, 0,
        {{"none", {}, {}, {}}, {"a", id, {}, "Bold"}, {"b", id, {}, {}}, {"gone", "x", {}, {}}}));
    const auto& fonts = *plan.find("fonts")->get<JsonValue::Array>();
    ASSERT_EQ(fonts.size(), 4);
    // The second request finds the entry that the first one planned. The styles differ, but only
    // the bytes decide.
    EXPECT_EQ(text(fonts[0], "add") + text(fonts[1], "add"), "truefalse");
    EXPECT_EQ(text(fonts[0], "alias"), text(fonts[1], "alias"));
    EXPECT_EQ(text(fonts[0], "path"), text(fonts[1], "path"));
    EXPECT_EQ(text(*fonts[2].find("error"), "code"), "bad_args");
    EXPECT_EQ(text(*fonts[3].find("error"), "code"), "not_found");

    // The font is sent as planned; afterwards the film has it.
    const std::string path = text(fonts[0], "path"), alias = text(fonts[0], "alias");
    const JsonValue sent =
        send(manifest(R"({"path":")" + path + R"(","fontId":")" + id + R"("})",
                      R"({"op":"add_font","family":")" + alias + R"(","path":")" + path + R"("})"));
    EXPECT_EQ(text(sent, "code"), "");
    // Sending the font moved the film on, so this needs the new revision; the last check of this
    // test shows that 0 is refused by now.
    const JsonValue again = reply_of(plan_stage_fonts(*session, revision(), {{"a", id, {}, {}}}));
    const JsonValue& known = again.find("fonts")->get<JsonValue::Array>()->front();
    EXPECT_EQ(text(known, "add"), "false");
    EXPECT_EQ(text(known, "path"), path);
    // put_stage_font also compares bytes, so it finds the font although it came in by another way.
    const JsonValue put = reply_of(put_stage_font(app, *session, revision(), {id, {}}));
    EXPECT_EQ(text(put, "added"), "false");
    EXPECT_EQ(text(put, "path"), path);
    EXPECT_EQ(text(reply_of(plan_stage_fonts(*session, 0, {})), "code"), "stale_revision");
}

TEST_F(Handoff, PutsAFontOnce) {
    const auto& entries = font_catalog()->entries;
    const auto font =
        std::ranges::find_if(entries, [](const auto& font) { return font.path.ends_with(".ttf"); });
    const JsonValue put = reply_of(put_stage_font(app, *session, 0, {font->id, {}}));
    // `added` is about the film's list and `copied` about the file on disk. This film starts with
    // neither.
    EXPECT_EQ(text(put, "added") + text(put, "copied"), "truetrue");
    ASSERT_EQ(film().fonts.size(), 1);
    EXPECT_EQ(film().fonts[0].path, text(put, "path"));
    EXPECT_EQ(*read_file(projects / film().fonts[0].path), *read_file(font->path));
}

TEST_F(Handoff, ReplacesThePictureOfANode) {
    // Fills in the present revision for each call, because a successful put makes the 0 in the
    // arguments stale.
    const auto put = [&](const PutStageAsset& args, const std::string& bytes) {
        PutStageAsset now = args;
        now.base_revision = revision();
        return reply_of(put_stage_asset(app, *session, now, bytes));
    };
    // The hyphen of this node ID must be escaped in paths, where it becomes _2D.
    const PutStageAsset hero = {0, "Poster", "he-ro", true, {}};
    const JsonValue first = put(hero, png(1));
    EXPECT_EQ(text(first, "path"), "assets/design-he_2Dro-Poster.png");
    EXPECT_EQ(text(first, "replaced") + text(first, "unchanged"), "falsefalse");
    EXPECT_EQ(text(put(hero, png(1)), "unchanged"), "true");
    const JsonValue second = put(hero, png(2));
    // The first picture's file stays where it is, so the second gets the next free name. The media
    // keeps its ID, and only its path changes.
    EXPECT_EQ(text(second, "path"), "assets/design-he_2Dro-Poster 2.png");
    EXPECT_EQ(text(second, "mediaId"), text(first, "mediaId"));
    ASSERT_EQ(film().media.size(), 1);
    EXPECT_EQ(film().media[0].path, text(second, "path"));

    // `replace` needs to know what to replace, so it is refused without a node or media ID.
    EXPECT_EQ(text(put({0, "a", {}, true, {}}, png(1)), "code"), "bad_args");
    EXPECT_EQ(text(put({0, "a", "", false, {}}, png(1)), "code"), "bad_args");
    EXPECT_EQ(text(put({0, "a", {}, false, "none"}, png(1)), "code"), "not_found");
    EXPECT_EQ(text(put(hero, png(0)), "code"), "invalid_image");
    std::string long_name;
    for (int i = 0; i < 60; ++i) long_name += "가";
    // Forty hyphens would become 120 characters when escaped. That is over the limit of 80, so the
    // path has a hash that starts with "h" instead.
    EXPECT_THAT(text(put({0, long_name, std::string(40, '-'), false, {}}, png(3)), "path"),
                StartsWith("assets/design-h"));
    // Eighty letters are just within the limit and stay as they are; even with the long name, the
    // path must be usable.
    EXPECT_EQ(text(put({0, long_name, std::string(80, 'a'), false, {}}, png(3)), "code"), "");
}

TEST(FileStems, AreWhatADiskTakes) {
    // Windows reserves names such as CON and LPT7 in upper or lower case, but COM10 is an ordinary
    // name.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"  Noto Sans KR  ", "Noto Sans KR"},
        {"Font--Name..Bold", "Font-Name-Bold"},
        {"a  b", "a b"},
        {"a - b", "a - b"},
        {"...", "design"},
        {"", "design"},
        {"con", "design"},
        {"Lpt7", "design"},
        {"COM10", "COM10"},
        {"한글 ½", "한글 ½"},
    };
    for (const auto& [name, stem] : cases) EXPECT_EQ(file_stem_from_name(name), stem);
    EXPECT_EQ(file_stem_from_name(std::string(61, 'a')), std::string(60, 'a'));
}

TEST_F(Handoff, CutFilmsGetAPictureThatStays) {
    const std::string first = keep_cut_picture("포스터", png(1)).value();
    EXPECT_EQ(fs::path(first).filename(), "포스터.png");
    EXPECT_EQ(keep_cut_picture("포스터", png(1)).value(), first);
    EXPECT_NE(keep_cut_picture("포스터", png(2)).value(), first);
    // Checks that the second picture of this name didn't overwrite the first.
    EXPECT_EQ(read_file(first).value(), png(1));
    EXPECT_EQ(
        keep_cut_picture("../포스터", png(1)).error().json().find("code")->get<std::string>()->substr(0, 7),
        "invalid");
    EXPECT_FALSE(keep_cut_picture("포스터", "GIF89a"));
}

}  // namespace
}  // namespace app
