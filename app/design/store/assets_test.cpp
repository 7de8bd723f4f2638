// Tests the assets of designs, and designs exported to files.
#include "design/store/assets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "base/text/base64.h"
#include "design/store/documents.h"
#include "design/store/export.h"
#include "files/test_folder.h"
#include "media/cache.h"
#include "platform/none/none.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::IsEmpty;
namespace fs = std::filesystem;
using Kind = DesignAssetKind;

std::string big(uint64_t value, int size = 4) {
    std::string bytes;
    while (size--) bytes += size < 8 ? char(value >> 8 * size) : 0;
    return bytes;
}
std::string box(const std::string& type, const std::string& content) {
    return big(content.size() + 8) + type + content;
}
std::string png(uint32_t width, uint32_t height) {
    return "\x89PNG\r\n\x1a\n"s + big(13) + "IHDR" + big(width) + big(height) + big(0, 9);
}
// Makes a JPEG that is 30 x 20 when upright.
std::string jpeg(int orientation) {
    const std::string exif = "Exif\0\0MM\0*"s + big(8) + big(1, 2) + big(0x112, 2) + big(3, 2) + big(1) +
                             big(orientation, 2) + big(0, 6);
    return "\xff\xd8\xff\xe1" + big(exif.size() + 2, 2) + exif + "\xff\xc0" + big(11, 2) + big(8, 1) +
           big(20, 2) + big(30, 2) + big(1, 1) + big(0, 3);
}
std::string film(const std::string& handler, bool is_turned) {
    const std::string one = big(0x10000), none = big(0);
    const std::string matrix = is_turned ? none + one + none + one + none + none + none + none + none
                                         : one + none + none + none + one + none + none + none + none;
    const std::string header = big(0, 40) + matrix + big(640 << 16) + big(360 << 16);
    return box("moov",
               box("trak", box("tkhd", header) + box("mdia", box("hdlr", big(0, 8) + handler + big(0, 12)))));
}

TEST(AssetKinds, AreKnownByTheirBytes) {
    using Size = std::array<double, 2>;
    const std::pair<std::string, std::optional<SniffedAsset>> cases[] = {
        {png(3, 2), {{Kind::Png, Size{3, 2}}}},
        {png(0, 2), {{Kind::Png}}},
        {jpeg(1), {{Kind::Jpeg, Size{30, 20}}}},
        {jpeg(6), {{Kind::Jpeg, Size{20, 30}}}},
        {"\xff\xd8\xff\1" + jpeg(6).substr(2), {{Kind::Jpeg, Size{20, 30}}}},
        {"GIF89a\0\0\0\0"s, {{Kind::Gif, Size{0, 0}}}},
        {"RIFF\0\0\0\0WEBPVP8X"s, {{Kind::Webp}}},
        {"RIFF\0\0\0\0WAVE"s, {{Kind::Wav}}},
        {"ID3\4\0\0\0\0\0\0"s, {{Kind::Mp3}}},
        {"\xff\xfb\x90\x64", {{Kind::Mp3}}},
        {"\x1a\x45\xdf\xa3 webm", {{Kind::Webm}}},
        {box("ftyp", "isom") + film("soun", false) + film("vide", false), {{Kind::Mp4}}},
        {box("ftyp", "isom") + film("vide", false), {{Kind::Mp4, Size{640, 360}}}},
        {box("ftyp", "qt  ") + film("vide", true), {{Kind::Quicktime, Size{360, 640}}}},
        {box("wide", "") + box("mdat", "x") + film("vide", false), {{Kind::Quicktime, Size{640, 360}}}},
        {box("ftyp", "heic") + film("vide", false), {}},
        {"\ufeff<?xml version='1.0'?>\n<!-- a > b --><!DOCTYPE svg [<!ENTITY a '>'>]><svg width='200' "
         "viewBox='0 0 100 50'>",
         {{Kind::Svg, Size{200, 100}}}},
        {"<svg width=\"100%\" data-height='9' viewBox=\"0,0 100 , 50\"/>", {{Kind::Svg, Size{100, 50}}}},
        {"<svg width='+5' height='.5px'>", {{Kind::Svg, Size{5, 0.5}}}},
        {"<svg>", {{Kind::Svg}}},
        {"<svgs>", {}},
        {"<html><svg></svg></html>", {}},
        {"plain text", {}},
        {"", {}},
    };
    for (const auto& [bytes, expected] : cases) EXPECT_EQ(sniff_asset(bytes), expected) << bytes;
    // Wherever a file is cut off, nothing beyond its end is read.
    for (const auto& [bytes, expected] : cases) {
        for (size_t size = 0; size < bytes.size(); ++size) sniff_asset(std::string(bytes, 0, size));
    }
}

class Assets : public InFolder {
  protected:
    void grow_old() {
        for (const auto& entry : fs::directory_iterator(root / "assets")) {
            fs::last_write_time(entry, fs::file_time_type::clock::now() - std::chrono::minutes(11));
        }
    }
    const fs::path root = folder / "designs";
};

TEST_F(Assets, StayWhileADesignNamesThem) {
    std::vector<std::string> hashes;
    for (uint32_t i = 1; i <= 5; ++i) hashes.push_back(put_asset(root, png(i, i))->hash);
    EXPECT_TRUE(put_asset(root, png(1, 1))->existed);
    EXPECT_EQ(find_asset_by_hash(root, hashes[0]), png(1, 1));
    EXPECT_THAT(collect_assets(root, {}, false)->removed, IsEmpty());  // all assets are new

    write_design(root, "open", {}, "\"" + hashes[0] + "\"");
    write_design(root, "lost", {}, "\"" + hashes[1] + "\"");
    delete_design(root, "lost");
    write_design(root, "linked", {}, "\"" + hashes[2] + "\"");
    fs::create_hard_link(root / "linked.design.json", folder / "backup");
    grow_old();
    std::ofstream(root / "assets" / "notes.txt") << "x";
    EXPECT_THAT(collect_assets(root, {hashes[3]}, true)->removed, ElementsAre(hashes[4]));
    const auto collected = collect_assets(root, {hashes[3]}, false);
    EXPECT_THAT(collected->removed, ElementsAre(hashes[4]));
    EXPECT_EQ(collected->freed_bytes, png(1, 1).size());
    EXPECT_EQ(collected->kept, 4);
    EXPECT_EQ(find_asset_by_hash(root, hashes[4]).error().code, "not_found");
    EXPECT_TRUE(fs::exists(root / "assets" / "notes.txt"));
}

TEST_F(Assets, StayWhileTheirDesignIsMoved) {
    const std::string hash = put_asset(root, png(1, 1))->hash;
    write_design(root, "a", {}, "\"" + hash + "\"");
    grow_old();
    std::jthread mover([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            rename_design(root, "a", "b");
            restore_design(root, delete_design(root, "b")->id, "a");
        }
    });
    for (int i = 0; i < 300; ++i) ASSERT_THAT(collect_assets(root, {}, true)->removed, IsEmpty());
}

TEST_F(Assets, AreConvertedOnceIfTheWebViewWouldShowThemWrongly) {
    set_app_data_dir(folder);
    // A PNG file says itself that it is to be turned, which the web view ignores.
    const std::string turned = *base64_bytes(
        "iVBORw0KGgoAAAANSUhEUgAAAEAAAAAgCAIAAAAt/+nTAAAAO0lEQVR42u3PQREAAAQAMHGEEFYcsWTw8NvdCiym8lV2vQoB"
        "AQEBAQEBAQEBAQEBAQEBAQEBAQEBgasFeY7AebspudgAAAAaZVhJZk1NACoAAAAIAAEBEgADAAAAAQAGAAAAAAAA1mdLaQAA"
        "AABJRU5ErkJggg==");
    const std::string hash = put_asset(root, turned)->hash, plain = put_asset(root, png(1, 1))->hash;
    const std::string shown = shown_asset(hash, turned);
    EXPECT_EQ(png_size(turned), (std::array<uint32_t, 2>{64, 32}));
    EXPECT_NE(shown, turned);
    EXPECT_EQ(shown_asset(hash, "not read again"), shown);
    EXPECT_EQ(shown_asset(plain, png(1, 1)), png(1, 1));
    EXPECT_FALSE(fs::is_empty(*editor_cache_dir()));
    grow_old();
    EXPECT_EQ(collect_assets(root, {}, false)->removed.size(), 2);
    EXPECT_TRUE(fs::is_empty(*editor_cache_dir()));
}

TEST_F(Assets, AreRefusedWhenTheyCantBeShown) {
    EXPECT_EQ(put_asset(root, "").error().code, "invalid_asset");
    EXPECT_EQ(put_asset(root, "<html>").error().code, "unsupported");
    const std::string hash = put_asset(root, png(1, 1))->hash;
    EXPECT_EQ(find_asset_by_hash(root, "../" + hash.substr(3)).error().code, "bad_args");
    fs::remove(root / "assets" / (hash + ".png"));
    fs::create_symlink("/etc/passwd", root / "assets" / (hash + ".png"));
    EXPECT_EQ(find_asset_by_hash(root, hash).error().code, "unsafe_path");
    EXPECT_EQ(put_asset(root, png(1, 1)).error().code, "unsafe_path");
}

TEST_F(Assets, AreExportedAndReplaceOnlyWhatWasChosen) {
    PlainPlatform platform;
    const auto save = [&](const std::string& name, std::string_view bytes, std::vector<fs::path> chosen) {
        platform.answer_next_question(std::move(chosen));
        const auto saved = save_export(platform, "main", name, bytes);
        return saved ? *saved ? "saved" : "cancelled" : saved.error().code;
    };
    const std::string picture = png(1, 1);
    EXPECT_EQ(save("a.PNG", picture, {folder / "a"}), "saved");
    EXPECT_TRUE(fs::exists(folder / "a.png"));
    EXPECT_NE(fs::status(folder / "a.png").permissions() & fs::perms::group_read, fs::perms::none);
    EXPECT_EQ(save("a.png", picture, {folder / "a"}), "exists");
    EXPECT_EQ(save("a.png", png(2, 1), {folder / "a.png"}), "saved");
    EXPECT_EQ(fs::file_size(folder / "a.png"), png(2, 1).size());
    EXPECT_EQ(save("a.png", picture, {folder / "a.gif"}), "bad_format");
    EXPECT_EQ(save("a.png", picture, {""}), "bad_path");
    EXPECT_EQ(save("a.png", picture, {}), "cancelled");
    EXPECT_EQ(save("a.jpeg", jpeg(1), {folder / "b.jpg"}), "saved");

    // These are refused before the user is asked for a place.
    const std::pair<std::string, std::string_view> refused[] = {
        {"a.jpg", picture}, {"a.json", "[]"}, {"a.json", "{} {}"},  {"a.exe", "MZ"},
        {"a.", picture},    {"a", picture},   {"../a.png", picture}};
    for (const auto& [name, bytes] : refused) {
        const auto saved = save_export(platform, "main", name, bytes);
        ASSERT_FALSE(saved) << name;
        EXPECT_THAT(saved.error().code, testing::AnyOf("bad_format", "invalid_name"));
    }
    EXPECT_EQ(save("a.json", "{}", {folder / "a.json"}), "saved");
}

}  // namespace
}  // namespace app
