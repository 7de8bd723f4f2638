// Tests how products are cut out of a film's pictures, and how shops' pictures are found.
#include <arpa/inet.h>
#include <gmock/gmock.h>

#include "backend/http.h"
#include "backend/stand_in.h"
#include "base/files.h"
#include "base/json/member.h"
#include "files/test_folder.h"
#include "media/probe.h"
#include "system/run_tool.h"
#include "system/tools.h"
#include "video_tools/pictures/crops.h"
#include "video_tools/pictures/product_pages.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
namespace fs = std::filesystem;

// Makes real pictures with ffmpeg's test pattern, 200 by 100 pixels, so these tests need ffmpeg on
// the computer.
struct Products : InFolder {
    fs::path make_still(const std::string& name) {
        ChildCommand command = new_tool_command("ffmpeg");
        command.add({"-v", "error", "-f", "lavfi", "-i", "testsrc=s=200x100", "-frames:v", "1",
                     (folder / name).native()});
        EXPECT_TRUE(run_tool_capture(std::move(command), "still"));
        return folder / name;
    }
};

// Of the six items only the first can be cut out, though its corners are swapped. The others are a
// plain number, one whose still doesn't exist, a box in pixels, one only 0.02 wide, and one with a
// text as its fourth side. The first moment has no items but still counts, hence the key "m1i0".
TEST_F(Products, AreCutOutWhereTheyWereSeen) {
    make_still("000014.jpg");
    const auto job = parse_json(fill(R"({"frames_dir": "{}", "moments": [
        {"start": 1, "end": 2},
        {"start": 12.6, "end": 20, "items": [
            {"box": [0.5, 0.8, 0.25, 0.3]}, 7, {"frame_second": -3, "box": [0, 0, 1, 1]},
            {"box": [10, 20, 300, 400]}, {"box": [0.1, 0.1, 0.12, 0.5]}, {"box": [0, 0, 1, "1"]}]}]})",
                                     folder.native()));
    // The moment lasts from 12.6 to 20. "a" ends 2.1 seconds before it and "b" 1.9; "c" starts 1
    // second after it and "d" 2.5. Only the two nearer ones are expected.
    const std::vector<TranscriptLine> lines = {
        {"a", 9, 10.5}, {"b", 10, 10.7}, {"c", 21, 30}, {"d", 22.5, 23}};
    const std::vector<ItemFrame> items = list_item_frames(*job, lines);
    ASSERT_EQ(items.size(), 6u);
    EXPECT_EQ(items[0].key, "m1i0");
    // 12.6 is rounded to second 13, whose still has the number 14; second 0 has number 1 below.
    EXPECT_EQ(items[0].frame, folder / "000014.jpg");
    EXPECT_EQ(items[0].said, "b c");
    EXPECT_EQ(items[2].frame, folder / "000001.jpg");

    const auto crops = list_boxed_item_frames(items, folder);
    ASSERT_EQ(crops.size(), 1u);
    EXPECT_EQ(crop_product_images(*find_ffmpeg(), crops), 1u);
    const auto crop = probe_media_file(folder / "m1i0.jpg");
    ASSERT_TRUE(crop);
    EXPECT_EQ(crop_filter({0.4, 0.2, 0.6, 0.8}), "crop=iw*0.2480:ih*0.6480:iw*0.3760:ih*0.1760");
    // A box that fills the picture gets no space around it, as both ends are held at the edges.
    EXPECT_EQ(crop_filter({0, 0, 1, 1}), "crop=iw*1.0000:ih*1.0000:iw*0.0000:ih*0.0000");
}

// The page's address has a port and a slash in its query, and neither may disturb the host. The
// long case passes over a width, a "data:" link and a tag without content before it finds a link.
// The two cases after it lack a closing quotation mark and a closing bracket, and give nothing.
TEST(ProductPages, NameTheirPreviewPicture) {
    const std::pair<const char*, const char*> cases[] = {
        {R"(<meta property="og:image" content="https://a.example/1.png?a=1&amp;b=2">)",
         "https://a.example/1.png?a=1&b=2"},
        {R"(<meta content='//cdn.example/1.png' name='twitter:image'>)", "https://cdn.example/1.png"},
        {R"(<meta property="og:image" content="/1.png">)", "http://shop.example:81/1.png"},
        {R"(<meta property="og:image:width" content="http://no"><meta property="og:image" content="data:x">
            <meta property="og:image"><meta property="og:image" content="http://yes">)",
         "http://yes"},
        {R"(<meta property="og:image" content="http://a><meta property="og:image" content="http://b">)", ""},
        {R"(<meta property="og:image" content="http://a")", ""},
        {"", ""},
    };
    for (const auto& [html, picture] : cases)
        EXPECT_EQ(find_preview_picture(html, "http://shop.example:81/a/b?c=/d").value_or(""), picture)
            << html;
}

// A global variable, because the lambda that reads it captures nothing.
uint16_t shop_port = 0;

// Runs two local services, of which only `shop` passes for public. Requests to `inner` stand for
// those that must not leave save_reference_pictures.
struct Shop : Products {
    StandInService shop, inner;
    std::string picture = read_file(make_still("still.png")).value();

    Shop() {
        shop_port = uint16_t(std::stoi(shop.address().substr(shop.address().rfind(':') + 1)));
        // Tells the services apart by port, since the usual rule would judge both by their local
        // address.
        public_address_rule = [](const sockaddr& address) {
            return ntohs(reinterpret_cast<const sockaddr_in&>(address).sin_port) == shop_port;
        };
        // Fills the still up to the minimum of 2000 bytes if needed; its first bytes, which decide
        // the type, stay as they are.
        picture.resize(std::max<size_t>(picture.size(), 2000));
    }
    // The rule is shared by the whole program, so later tests would keep this one if it weren't
    // put back.
    ~Shop() override { public_address_rule = is_public_address; }

    // `filling` follows the tag, so a page can be made too long while its link stays at the very
    // start.
    std::string add_page(const std::string& name, const std::string& image, std::string filling = {}) {
        shop.answer("GET /" + name,
                    {.body = fill(R"(<meta property="og:image" content="{}">{})", image, filling)});
        return shop.address() + "/" + name;
    }
    void add_picture(const std::string& name, std::string body, const std::string& type = "image/png") {
        shop.answer("GET /" + name, {.body = std::move(body), .headers = "Content-Type: " + type + "\r\n"});
    }
    std::vector<std::string> save(const JsonValue::Array& pages) {
        std::vector<std::string> files;
        for (const JsonValue& saved : save_reference_pictures(pages, folder / "refs", "m0i0"))
            files.push_back(fs::path(text_at(saved, {"path"})).filename());
        return files;
    }
};

// The first two entries aren't web addresses and use up no attempt. "one", "gone" and "two" are
// the three attempts, so the last entry is never read. "gone" fails and leaves no gap in the
// numbers. The second picture is announced as JPEG but has the bytes of a PNG, so its name ends in
// ".png".
TEST_F(Shop, GivesAPictureForEachOfThreePages) {
    add_picture("1.png", picture);
    add_picture("2.jpg", picture, "image/jpeg");
    const std::string one = add_page("one", "/1.png"), two = add_page("two", "/2.jpg");
    EXPECT_THAT(save({"ftp://no", 7, one, shop.address() + "/gone", two, one}),
                ElementsAre("m0i0_0.png", "m0i0_1.png"));
    EXPECT_EQ(read_file(folder / "refs/m0i0_1.png"), picture);
}

TEST_F(Shop, MayMeanHarm) {
    inner.answer("GET /secret", {.body = picture, .headers = "Content-Type: image/png\r\n"});
    shop.answer("GET /moved", {.status = 302, .headers = "Location: " + inner.address() + "/secret\r\n"});
    // Tries to reach `inner` directly, through a redirect, and through a page's picture link that
    // redirects. The check below shows that no request arrived there, not merely that nothing was
    // saved.
    EXPECT_THAT(save({inner.address() + "/secret", shop.address() + "/moved", add_page("in", "/moved")}),
                ElementsAre());
    EXPECT_THAT(inner.asked(), ElementsAre());

    // Each of these three breaks one condition of picture_extension: the first bytes, the size,
    // which is one byte short, and the announced type.
    add_picture("page.png", "<html>" + std::string(3000, 'x'));
    add_picture("small.png", picture.substr(0, 1999));
    add_picture("text", picture, "text/html");
    EXPECT_THAT(save({add_page("a", "/page.png"), add_page("b", "/small.png"), add_page("c", "/text")}),
                ElementsAre());
    add_picture("1.png", picture);
    // The link at the start of the page is good, but with 5 MiB of spaces behind it the page
    // exceeds max_page and is dropped as a whole.
    EXPECT_THAT(save({add_page("endless", "/1.png", std::string(5 << 20, ' '))}), ElementsAre());
}

}  // namespace
}  // namespace app
