/*
 * Follows textures through the database, from a name to a file, a device texture and a count of
 * references. Getting a texture by name adds a reference, finding it does not, and deleting gives
 * one back, with the last one removing the entry. The tests write small picture files, load them
 * and check size, format, levels or texels. Others cover animations, a change of detail and
 * loading on a second thread. Settings such as the texture detail are global, so the tests put
 * them back.
 */
#include "tests/support/render_test.h"

#include <algorithm>
#include <cstring>

#include "base/debug/debug.h"
#include "base/startup/title.h"
#include "base/threads/threads.h"
#include "render/contexts/contexts.h"
#include "render/memory/memory.h"
#include "render/textures/textures.h"
#include "tests/tech/render/textures/wimfile.h"

using testing::ExitedWithCode;
using testing::HasSubstr;

namespace {

class TextureTest : public RenderTest
{
protected:
    D3DFORMAT FormatOf(const VQ_Texture* texture)
    {
        D3DSURFACE_DESC desc;
        texture->get2D()->GetLevelDesc(0, &desc);
        return desc.Format;
    }
    /// Texels of A8R8G8B8 levels.
    uint32_t TexelOf(const VQ_Texture* texture, uint32_t level, uint32_t x)
    {
        // Only the first row is read, so the pitch does not matter.
        D3DLOCKED_RECT locked;
        texture->get2D()->LockRect(level, &locked, nullptr, D3DLOCK_READONLY);
        const uint32_t texel = static_cast<const uint32_t*>(locked.pBits)[x];
        texture->get2D()->UnlockRect(level);
        return texel;
    }
    VQ_Texture* Load(const std::string& file, const char* extension = "wim")
    {
        // The name is the same for each file of an extension. A texture has to be deleted before
        // the next one is loaded, or the database would hand out the old one. The extension is cut
        // off, because textures are asked for without it.
        const std::string name = writeFile(std::string(extension) + "/loaded." + extension, file);
        return VQ_DB_getTexture(name.substr(0, name.rfind('.')).c_str());
    }
};

}  // namespace

TEST_F(TextureTest, SpellingsOfANameMeet)
{
    std::string name = writeFile("Wall.tga", makeTga(2, 2, {RED, GREEN, BLUE, WHITE}));
    name.resize(name.rfind('.'));
    VQ_Texture* texture = VQ_DB_getTexture("$(VQ)/Wall");
    ASSERT_TRUE(texture);
    // Three spellings have to meet in one entry: the full path with backslashes, the variable, and
    // the variable with other capitals.
    std::ranges::replace(name, '/', '\\');
    EXPECT_EQ(VQ_DB_getTexture(name.c_str()), texture);
    EXPECT_EQ(VQ_DB_findTexture("$(vq)\\WALL"), texture);
    // Two calls got the texture, and the one that found it is not counted.
    EXPECT_EQ(texture->references, 2);

    VQ_DB_deleteTexture(texture);
    VQ_DB_deleteTexture(texture);
    EXPECT_EQ(VQ_DB_findTexture("$(VQ)/wall"), nullptr);
    // Deleting what the database no longer has ends the program, so the check runs in a process of
    // its own.
    EXPECT_EXIT(VQ_DB_deleteTexture(texture), ExitedWithCode(DEBUG_EXIT_CODE), "does not exist in the database!");
}

TEST_F(TextureTest, TheDefaultStandsInForWhatIsMissing)
{
    VQ_Texture* texture = VQ_DB_getTexture("$(VQ)/Nowhere");
    EXPECT_EQ(texture, VQ_DB_findTexture("$(VQ)/default"));
    EXPECT_THAT(log(), HasSubstr("nowhere' is missing!!!"));
    VQ_DB_deleteTexture(texture);

    // The default was deleted just above, so it has to be read again, now from a folder that does
    // not exist.
    ENV_addVar("VQ", "no/such/folder");
    expectAssert("[VQ] The default texture is missing!!!");
    EXPECT_EQ(VQ_DB_getTexture("$(VQ)/nowhere"), nullptr);
    EXPECT_EQ(VQ_DB_getTexture(""), nullptr);
}

TEST_F(TextureTest, LevelsAndFormatsOfPictures)
{
    // Detail level 1 halves 512 but leaves 256 alone. A reduction skips levels and stops at the
    // last one in the file, so 64 with three levels becomes 16 for both 2 and 9. No row keeps more
    // than four levels. 100 x 64 is not compressed, unless the flag has it stretched to 128 x 64
    // first.
    const struct {
        WIM_PICTURE picture;
        uint32_t detailLevel, reduction;
        uint32_t width, height, levels;
        D3DFORMAT format;
    } cases[] = {
        {{.width = 512, .height = 512, .levels = 10},                 1, 0, 256, 256, 4, D3DFMT_DXT5},
        {{.width = 512, .height = 512, .levels = 10},                 2, 0, 512, 512, 4, D3DFMT_DXT5},
        {{.width = 256, .height = 256, .levels = 9},                  1, 0, 256, 256, 4, D3DFMT_DXT5},
        {{.width = 64, .height = 64, .levels = 3},                    2, 2, 16,  16,  1, D3DFMT_DXT5},
        {{.width = 64, .height = 64, .levels = 3},                    2, 9, 16,  16,  1, D3DFMT_DXT5},
        {{.width = 128, .height = 64},                                2, 0, 128, 64,  1, D3DFMT_DXT5},
        {{.width = 100, .height = 64},                                2, 0, 100, 64,  1, D3DFMT_A8R8G8B8},
        {{.width = 100, .height = 64, .flags = 1},                    2, 0, 128, 64,  1, D3DFMT_DXT5},
        {{.width = 6, .height = 4, .type = 3, .texelSize = 2},        2, 0, 6,   4,   1, D3DFMT_R5G6B5},
        {{.width = 16, .height = 16, .levels = 5, .fourCC = "DXT1"},  2, 0, 16,  16,  4, D3DFMT_DXT1},
        {{.width = 16, .height = 16, .levels = 5, .fourCC = "DXT3"},  2, 0, 16,  16,  4, D3DFMT_DXT5},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(testing::Message() << row.picture.width << " " << row.reduction);
        // Both settings act when a file is loaded, so they are set first.
        REG_setDetailLevel(row.detailLevel);
        VQ_setTextureDetail(row.reduction);
        VQ_Texture* texture = Load(makeWim({row.picture}));
        EXPECT_EQ(texture->width, row.width);
        EXPECT_EQ(texture->height, row.height);
        EXPECT_EQ(texture->d3d->GetLevelCount(), row.levels);
        EXPECT_EQ(FormatOf(texture), row.format);
        VQ_DB_deleteTexture(texture);
    }
    VQ_setTextureDetail(0);
}

TEST_F(TextureTest, SmallLevelsWithoutBytesShowTheLargerOne)
{
    // 6 x 2 texels are followed by 3 x 1 and by 1 x 0, which is nothing.
    WIM_PICTURE picture = {.width = 6, .height = 2, .levels = 3};
    // 6 * 2 = 12 texels and 3 * 1 = 3 texels, four bytes each. The third level has no bytes in the
    // file, but the device makes it 1 x 1, so it is filled from the level above.
    picture.texels = std::string(12 * 4, '\x11') + std::string(3 * 4, '\x22');
    VQ_Texture* texture = Load(makeWim({picture}));
    ASSERT_EQ(texture->d3d->GetLevelCount(), 3u);
    EXPECT_EQ(TexelOf(texture, 0, 5), 0x11111111u);
    EXPECT_EQ(TexelOf(texture, 1, 2), 0x22222222u);
    EXPECT_EQ(TexelOf(texture, 2, 0), 0x22222222u);
    VQ_DB_deleteTexture(texture);
}

TEST_F(TextureTest, WhichPicturesHaveABlackEdge)
{
    constexpr uint32_t BLACK = 0xFF000000;
    std::vector<uint32_t> texels(16, BLACK);
    // Texel 5 is column 1 of row 1, inside the edge of a 4 x 4 picture.
    texels[5] = WHITE;
    VQ_Texture* dot = Load(makeTga(4, 4, texels), "tga");
    EXPECT_TRUE(VQ_TEXTURE_hasBlackEdge(*dot));
    VQ_DB_deleteTexture(dot);
    // One texel on each side: 2 at the top, 7 on the right, 8 on the left and 13 at the bottom.
    for (const size_t place : {2, 7, 8, 13}) {
        texels.assign(16, BLACK);
        texels[place] = WHITE;
        VQ_Texture* texture = Load(makeTga(4, 4, texels), "tga");
        EXPECT_FALSE(VQ_TEXTURE_hasBlackEdge(*texture)) << place;
        VQ_DB_deleteTexture(texture);
    }
}

TEST_F(TextureTest, CubesAndFonts)
{
    const WIM_PICTURE face = {.width = 8, .height = 8, .levels = 2};
    // Six pictures in one file make a cube.
    VQ_Texture* cube = Load(makeWim({face, face, face, face, face, face}));
    EXPECT_EQ(cube->type, VQ_TEXTURE_TYPE_CUBE);
    EXPECT_EQ(cube->d3d->GetLevelCount(), 2u);
    VQ_DB_deleteTexture(cube);

    // Texels of fonts stay as they are, for the glyphs are measured in them.
    VQ_Texture* font = Load(makeFont(3, {.width = 16, .height = 16, .levels = 5}), "wff");
    EXPECT_EQ(FormatOf(font), D3DFMT_A8R8G8B8);
    // Fonts also keep their five levels, where the pictures tested above are cut to four.
    EXPECT_EQ(font->d3d->GetLevelCount(), 5u);
    EXPECT_EQ(std::memcmp(font->fontData, "WFFG\3", 5), 0);
    VQ_DB_deleteTexture(font);

    // This one is an ordinary picture, but its name alone keeps it from being compressed.
    VQ_Texture* arial = LoadTexture("arial", 4, 4, std::vector(16, RED));
    EXPECT_EQ(FormatOf(arial), D3DFMT_A8R8G8B8);
    VQ_DB_deleteTexture(arial);
}

TEST_F(TextureTest, AnotherDetailKeepsRecordsAndReferences)
{
    VQ_Texture* texture = Load(makeWim({{.width = 64, .height = 32, .levels = 4}}));
    VQ_TEXTURE_addReference(texture);
    VQ_setTextureDetail(1);
    // The texture is loaded anew into the same record, so pointers held elsewhere remain good.
    // Each step of detail halves the width, here from 64 to 32.
    EXPECT_EQ(texture->width, 32u);
    EXPECT_EQ(texture->references, 2);
    VQ_setTextureDetail(0);
    EXPECT_EQ(texture->width, 64u);
    VQ_TEXTURE_release(texture);
    VQ_DB_deleteTexture(texture);
}

TEST_F(TextureTest, AnotherThreadLoadsWhileFramesAreDrawn)
{
    constexpr int TEXTURES = 24;
    const auto nameOf = [](int i) { return "$(VQ)/loaded" + std::to_string(i); };
    for (int i = 0; i < TEXTURES; ++i)
        writeFile("loaded" + std::to_string(i) + ".wim", makeWim({{.width = 32, .height = 32, .levels = 6}}));
    // The lambda captures nothing, so that it can serve as a thread's function. The naming
    // function reaches it through the argument instead.
    const auto load = [](void* argument) -> uint32_t {
        VQ_DEVICE_lock();
        for (int i = 0; i < TEXTURES; ++i)
            VQ_DB_getTexture((*static_cast<decltype(nameOf)*>(argument))(i).c_str());
        VQ_DEVICE_unlock();
        return 0;
    };
    THREAD* loader = THREAD_create(load, 0, 0, const_cast<void*>(static_cast<const void*>(&nameOf)), "loader");
    while (!THREAD_isFinished(loader)) {
        // Both threads ask for this one texture, and whichever comes first loads it. Here each get
        // is paired with a delete, so only the loader's reference is left at the end.
        VQ_DB_deleteTexture(VQ_DB_getTexture(nameOf(TEXTURES / 2).c_str()));
        VQ_CONTEXT_flip();
    }
    THREAD_setDestroy(loader);
    for (int i = 0; i < TEXTURES; ++i) {
        VQ_Texture* texture = VQ_DB_findTexture(nameOf(i).c_str());
        ASSERT_TRUE(texture);
        EXPECT_EQ(texture->references, 1);
        VQ_DB_deleteTexture(texture);
    }
}

TEST_F(TextureTest, AnimationsFollowTheirClock)
{
    auto* animated = vqResources.textures.New<VQ_Texture>();
    animated->type = VQ_TEXTURE_TYPE_ANIMATION;
    // No file gives this texture a name, so it gets a hash by hand to be entered under.
    animated->nameHash = 1;
    animated->animation = VQ_MEM_new<VQ_TEXTURE_ANIMATION>();
    VQ_Texture* pictures[] = {VQ_DB_getTexture("$(VQ)/default"), VQ_DB_getTexture("$(VQ)/white"), nullptr};
    auto* frames = VQ_MEM_new<VQ_TEXTURE_ANIMATION::FRAME>(3);
    for (int i = 0; i < 3; ++i)
        frames[i] = {pictures[i], static_cast<float>(i) * 0.5f};
    *animated->animation = {.duration = 1.5f, .frameCount = 3, .frames = frames};
    VQ_DB_addTexture(animated);
    VQ_TEXTURE_addReference(animated);
    // The test gives up its own references to the two pictures and takes one again only at the
    // end.
    VQ_TEXTURE_release(pictures[0]);
    VQ_TEXTURE_release(pictures[1]);

    // The time is taken modulo the duration: 2200 % 1500 = 700 ms falls into the second frame, and
    // 1500 starts over with the first. 0.0005 s is less than one millisecond, so there is nothing
    // to divide by, and the first frame is shown.
    const struct { float duration; uint32_t frames, time; VQ_Texture* shown; } cases[] = {
        {1.5f,    3, 2200, pictures[1]},
        {1.5f,    3, 1500, pictures[0]},
        {1.5f,    3, 1499, nullptr},
        {0.0005f, 3, 2200, pictures[0]},  // too short to last
        {1.5f,    0, 2200, nullptr},
    };
    for (const auto& row : cases) {
        animated->animation->duration = row.duration;
        animated->animation->frameCount = row.frames;
        vq.rs.timer = VQ_TIMER_TYPE_CONSTANT;
        vq.clocks[VQ_TIMER_TYPE_CONSTANT].milliseconds = row.time;
        // Each row counts as a new frame, so that no choice made for an earlier one is taken over.
        vq.frameCounter++;
        EXPECT_EQ(VQ_TEXTURE_getAnimationFrame(animated), row.shown) << row.time << " " << row.duration;
    }
    vq.rs.timer = 0;
    // The last row left the count at 0. It is set back so that the end of the animation deals with
    // its three frames.
    animated->animation->frameCount = 3;

    // Its end takes no reference that others hold to its frames.
    VQ_TEXTURE_addReference(pictures[0]);
    VQ_TEXTURE_release(animated);
    VQ_DB_freeTextures(false);
    EXPECT_EQ(VQ_DB_findTexture("$(VQ)/default"), pictures[0]);
    EXPECT_EQ(pictures[0]->references, 1);
    VQ_DB_deleteTexture(pictures[0]);
}

TEST_F(TextureTest, ADevicePictureThatSomebodyKeepsIsReported)
{
    VQ_Texture* texture = VQ_DB_getTexture("$(VQ)/default");
    IDirect3DBaseTexture9* d3d = texture->d3d;
    // This second reference keeps the picture alive when the database lets go of it, which is what
    // gets reported. The test has to release it at the end.
    d3d->AddRef();
    expectAssert("The released D3DResource is still in use!");
    VQ_DB_deleteTexture(texture);
    d3d->Release();
}
