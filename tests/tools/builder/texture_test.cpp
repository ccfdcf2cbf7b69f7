/*
 * Runs pictures through the texture builder and compares the result with pixels known beforehand.
 * One test sends the finished image through the program's own texture loader; the others stop at
 * BUILD_readPicture or at the messages on stderr. The fixture's writeFile puts each input on disk
 * and gives the path that the builder then reads.
 */
#include "tools/builder/texture.h"

#include "tests/support/render_test.h"

#include <span>

#include "render/textures/textures.h"

namespace {

using TextureWriterTest = RenderTest;

// 3 x 2 pixels, with alpha: red, green, blue, then white, black, and half-transparent yellow.
constexpr unsigned char PICTURE[] = {
    0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A, 0x00, 0x00, 0x00, 0x0D, 0x49, 0x48, 0x44, 0x52, 0x00, 0x00, 0x00,
    0x03, 0x00, 0x00, 0x00, 0x02, 0x08, 0x06, 0x00, 0x00, 0x00, 0x9D, 0x74, 0x66, 0x1A, 0x00, 0x00, 0x00, 0x1A, 0x49,
    0x44, 0x41, 0x54, 0x78, 0xDA, 0x63, 0xF8, 0xCF, 0xC0, 0xF0, 0x1F, 0x0C, 0x19, 0xFE, 0x03, 0x49, 0x20, 0x60, 0x00,
    0xB1, 0xFE, 0x33, 0x34, 0x00, 0x00, 0xA7, 0xF2, 0x0D, 0x74, 0x2C, 0x55, 0x9B, 0xDF, 0x00, 0x00, 0x00, 0x00, 0x49,
    0x45, 0x4E, 0x44, 0xAE, 0x42, 0x60, 0x82,
};

// One dark grey pixel of 16 bits, 0x5050.
constexpr unsigned char DEEP_GREY[] = {
    0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A, 0x00, 0x00, 0x00, 0x0D, 0x49, 0x48, 0x44, 0x52, 0x00, 0x00, 0x00,
    0x01, 0x00, 0x00, 0x00, 0x01, 0x10, 0x00, 0x00, 0x00, 0x00, 0x6A, 0xEE, 0x47, 0x16, 0x00, 0x00, 0x00, 0x0B, 0x49,
    0x44, 0x41, 0x54, 0x78, 0xDA, 0x63, 0x08, 0x08, 0x00, 0x00, 0x00, 0xF3, 0x00, 0xA1, 0xF3, 0x4C, 0x24, 0x30, 0x00,
    0x00, 0x00, 0x00, 0x49, 0x45, 0x4E, 0x44, 0xAE, 0x42, 0x60, 0x82,
};

}  // namespace

TEST_F(TextureWriterTest, TheProgramReadsBackWhatWasWritten)
{
    // The length is given explicitly because the bytes contain zeros, at which a plain C string
    // would end.
    const char* source = writeFile("picture.png", {reinterpret_cast<const char*>(PICTURE), sizeof PICTURE});
    std::string image;
    ASSERT_TRUE(BUILD_texture(source, image));
    writeFile("picture.wim", image);

    VQ_Texture* texture = VQ_DB_getTexture("$(VQ)/picture");
    // These two stop the test on a wrong size, because the check below reads 3 * 2 = 6 pixels from
    // the locked memory.
    ASSERT_EQ(texture->width, 3u);
    ASSERT_EQ(texture->height, 2u);
    D3DLOCKED_RECT locked;
    texture->get2D()->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
    EXPECT_THAT(std::span(static_cast<uint32_t*>(locked.pBits), 6),
                testing::ElementsAre(RED, GREEN, BLUE, WHITE, BLACK, 0x80FFFF00));
    texture->get2D()->UnlockRect(0);
    VQ_DB_deleteTexture(texture);
}

TEST_F(TextureWriterTest, PicturesOf16BitsKeepTheirLight)
{
    const char* source = writeFile("deep.png", {reinterpret_cast<const char*>(DEEP_GREY), sizeof DEEP_GREY});
    BUILD_PICTURE picture;
    ASSERT_TRUE(BUILD_readPicture(source, picture));
    // A 16-bit grey of 0x5050 is 0x50 * 257, so it becomes 0x50 in each of three 8-bit channels.
    // The source has no alpha, which reads as 0xFF.
    EXPECT_THAT(picture.pixels, testing::ElementsAre(0x50, 0x50, 0x50, 0xFF));
}

TEST_F(TextureWriterTest, SaysWhatIsWrongWithAPicture)
{
    std::string image;
    // One capture spans both calls, so the expression below must match both messages, in this
    // order.
    testing::internal::CaptureStderr();
    EXPECT_FALSE(BUILD_texture(writeFile("text.png", "not a picture"), image));
    EXPECT_FALSE(BUILD_texture("nowhere.png", image));
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::MatchesRegex(".*text.png is no PNG picture: .*\nnowhere.png cannot be read.\n"));
}

TEST_F(TextureWriterTest, DrawsPartsOfADrawingInAnyFolder)
{
    // The folder's name has blanks, quotes, a $() and a # of its own, so neither a shell nor a
    // split at the first # may touch the path.
    const std::string drawing = writeFile("tom's #1 \"$(false)\"/boxes.svg",
                                          R"(<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8">)"
                                          R"(<rect id="small" width="4" height="2"/></svg>)");
    BUILD_PICTURE whole, part;
    ASSERT_TRUE(BUILD_readPicture(drawing, whole));
    // What follows the last # is the id of an element: the rectangle alone is 4 wide, the whole
    // drawing 8.
    ASSERT_TRUE(BUILD_readPicture(drawing + "#small", part));
    EXPECT_EQ(whole.width, 8u);
    EXPECT_EQ(part.width, 4u);
}
