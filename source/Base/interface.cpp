#include "Base/interface.h"

#include <memory>
#include <string>
#include <utility>

#include "base/messages/messages.h"
#include "console/console.h"
#include "movies/movies.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/debugdraw/text.h"
#include "render/interface/interface.h"
#include "text/fonts.h"
#include "text/language.h"
#include "text/text.h"

namespace {

struct INTERFACE {
    uint32_t context;
    VQ_Camera* camera;
    FONT* font;
    VIDEO_PC* movie;  ///< Null while none plays.
};
constinit INTERFACE s_interface{};

uint32_t openContext()
{
    const uint32_t id = VQ_CONTEXT_create("UI+HUD");
    const VQ_CONTEXT_SCOPE scope(id);
    VQ_CONTEXT_setInitFunc(VQ_CONTEXT_PAVISUI_init);
    VQ_CONTEXT_setPreprocessFunc(VQ_CONTEXT_PAVISUI_preprocess);
    VQ_CONTEXT_setRenderFunc(VQ_CONTEXT_PAVISUI_render);
    VQ_CONTEXT_setPostprocessFunc(VQ_CONTEXT_PAVISUI_postprocess);
    VQ_CONTEXT_setShutdownFunc(VQ_CONTEXT_PAVISUI_shutdown);
    VQ_CONTEXT_setHintFunc(VQ_CONTEXT_PAVISUI_hint);
    VQ_CONTEXT_initAll();
    VQ_TEXT_setContext(VQ_CONTEXT_getCurrent());
    return id;
}

/// Places are those on the screen, from the top left corner.
VQ_Camera* openCamera()
{
    constexpr float FIELD_OF_VIEW = 0.7853982f, NEAR = 0, FAR = 5000, HALF_WIDTH = 320, HALF_HEIGHT = 240;
    VQ_Camera* camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), FIELD_OF_VIEW, 0, NEAR, FAR, true);
    camera->flags &= ~(VQ_CAMERA_CLEAR_COLOUR | VQ_CAMERA_CLEAR_DEPTH);  // The world is seen behind it.
    camera->mode |= VQ_CAMERA_ORTHO;
    camera->matrix = {{{-1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {HALF_WIDTH, HALF_HEIGHT, -1, 1}}};
    VQ_CAMERA_setOrthoSize(camera, HALF_WIDTH, HALF_HEIGHT);
    return camera;
}

/// "movie intro" on the console plays video/intro.BIK; without a name, the movie stops.
uint32_t playMovie(const MSG_HANDLE*, const char* name)
{
    delete std::exchange(s_interface.movie, nullptr);
    if (!name)
        return 0;
    auto movie = std::make_unique<VIDEO_PC>((std::string("video/") + name).c_str());
    if (!movie->Open())
        return 0;
    movie->flags |= VIDEO_PLAYING;
    VIDEO_MANAGER::Get()->AddMovie(movie.get());
    s_interface.movie = movie.release();
    return 0;
}

}  // namespace

void INTERFACE_open()
{
    s_interface.context = openContext();
    s_interface.camera = openCamera();
    VQ_CONTEXT_addCamera(VQ_CONTEXT_find(s_interface.context), s_interface.camera);
    CONSOLE_config(s_interface.context);
    CONSOLE_open();
    VIDEO_MANAGER::Get()->Open();
    VIDEO_MANAGER::Get()->contextId = s_interface.context;
    MSG_register(MSG_IMMEDIATE, "movie", nullptr, {MSG_KIND::Pointer});
    MSG_addHandler(playMovie, "movie");
    TEXT_config(s_interface.context);
    TEXT_open();
    LANGUAGE_config();
    LANGUAGE_open();
    LANGUAGE_loadDatabase("$(TEXT)/SHOWCASE_English.tdb", true);
    s_interface.font = FONT_get("UI\\FONTS\\impact");
}

void INTERFACE_update()
{
    constexpr int32_t TITLE = 1, HELP = 2;
    if (s_interface.movie && s_interface.movie->IsFinished())
        playMovie(nullptr, nullptr);
    TEXT_resetState();
    TEXT_setFont(s_interface.font);
    TEXT_setColour(1, 0.8f, 0.4f, 1);
    TEXT_print(20, 16, LANGUAGE_getString(TITLE));
    TEXT_setColour(1, 1, 1, 1);
    TEXT_setScale(0.7f);
    TEXT_setBoxMode(true);
    TEXT_setWrap(true);
    TEXT_setBox(0, 0, 300, 400);
    TEXT_print(20, 40, LANGUAGE_getString(HELP));
}

void INTERFACE_close()
{
    playMovie(nullptr, nullptr);
    VIDEO_MANAGER::Get()->Close();
    FONT_release(s_interface.font);
    LANGUAGE_close();
    TEXT_close();
    CONSOLE_close();
    VQ_CONTEXT_removeCamera(VQ_CONTEXT_find(s_interface.context), s_interface.camera);
    VQ_CAMERA_destroy(s_interface.camera);
    vqResources.cameras.freeResource(s_interface.camera);
}
