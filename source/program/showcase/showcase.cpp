/// Stands in until the real thing is there.
#include "program/showcase/showcase.h"

#include <cmath>
#include <cstdio>

#include "base/maths/maths.h"
#include "cameras/camera.h"
#include "developer/gameconsole.h"
#include "movies/movies.h"
#include "program/showcase/showcase_local.h"
#include "render/cameras/cameras.h"
#include "render/database/database.h"
#include "render/standard/standard.h"
#include "scenery/gamecontext.h"

// Runs a small scene of hall, sky, sailor and harbour under a swaying camera, with a movie that
// the console can start. SHOWCASE_update opens it on the first call and then passes the summed
// time on to the camera and the other parts. The camera pointer in s_showcase doubles as the sign
// that the scene is open, and SHOWCASE_close clears it, so a later update opens everything anew.
VQ_MODEL* SHOWCASE_loadModel(const char* name)
{
    VQ_DB::loadVQD(name, VQ_LOAD_MODEL);
    return VQ_DB_createModelInstance(name);
}

namespace {

struct SHOWCASE {
    VQ_Camera* camera;  ///< Null while nothing is shown.
    VQ_CONTEXT_STD_SCENE* hall;
    VQ_MODEL* sky;
    VIDEO_PC* movie;  ///< Null while none plays.
    float seconds;
};
constinit SHOWCASE s_showcase{};

// ---- Cameras --------------------------------------------------------------------------------------------------------

/// Slowly from one side of the hall to the other and back, always towards the gate.
void moveCamera()
{
    // The angle swings by 0.62 radians, about 36 degrees, to either side, and a full swing takes 2
    // pi / 0.07, about 90 seconds. The distance stays between 5.7 and 6.7.
    constexpr float SPEED = 0.07f, SWING = 0.62f, START = 0.85f;
    const float time = s_showcase.seconds * SPEED + START, angle = SWING * std::cos(time);
    const float distance = 6.2f + 0.5f * std::sin(time * 1.7f);
    const VEC3 target = {0, 3, 1.35f};
    const VEC3 way = {distance * std::sin(angle), -distance * std::cos(angle), 0.45f + 0.25f * std::sin(time * 1.3f)};
    // The camera stands at target + way and looks along -way, so the target stays in the middle
    // wherever it moves.
    MTX_lookAlong(&s_showcase.camera->matrix, target + way, -way);
}

VQ_MODEL* openSky()
{
    VQ_MODEL* sky = SHOWCASE_loadModel("$(GLOBAL)/quay/sky");
    if (!sky)
        return nullptr;
    VQ_CONTEXT_STD_setSkyModel(GAMECONTEXT_get(GAMECONTEXT_WORLD), sky, {1, 1, 1}, {}, {1, 1, 1});
    return sky;
}

// ---- Movies ---------------------------------------------------------------------------------------------------------

void stopMovie()
{
    // Deleting null does nothing, so this may be called when no movie plays.
    delete s_showcase.movie;
    s_showcase.movie = nullptr;
}

/// movie NAME: plays "video/NAME.BIK". Without a name it stops.
void playMovie(INIFILE_LINE_DATA* line)
{
    // Comes before the checks, which return early, so that the old movie ends in those cases too.
    stopMovie();
    // SHOWCASE_close does not take the command back; the camera check keeps it from starting a
    // movie while nothing is shown.
    if (GAMECONSOLE_isUsageWanted(line) || !s_showcase.camera)
        return;
    char name[FILE_MAX_FILENAME];
    std::snprintf(name, sizeof name, "video/%s", line->GetKeyword());
    s_showcase.movie = new VIDEO_PC(name);
    // A movie that fails to open is deleted at once and never reaches the manager.
    if (!s_showcase.movie->Open())
        return stopMovie();
    s_showcase.movie->flags |= VIDEO_PLAYING;
    VIDEO_MANAGER::Get()->AddMovie(s_showcase.movie);
}

void open()
{
    constexpr float FIELD_OF_VIEW = 1.15f;
    // Assigning the whole record also sets the movie to null and the time to 0.
    s_showcase = {.camera = CAMERAS::GetPlayerRenderCamera(),
                  .hall = VQ_CONTEXT_STD_loadScene(GAMECONTEXT_get(GAMECONTEXT_WORLD), "$(GLOBAL)/quay/hall"),
                  .sky = openSky()};
    VQ_CAMERA_setFovX(s_showcase.camera, FIELD_OF_VIEW);
    if (s_showcase.hall)
        VQ_CONTEXT_STD_enableScene(s_showcase.hall);
    SAILOR_open();
    HARBOUR_open();
    VIDEO_MANAGER::Get()->Open();
    VIDEO_MANAGER::Get()->contextId = GAMECONTEXT_getId(GAMECONTEXT_INTERFACE);
    GAMECONSOLE_addCommand("movie", playMovie);
}

}  // namespace

void SHOWCASE_update(float seconds)
{
    if (!s_showcase.camera)
        open();
    s_showcase.seconds += seconds;
    if (s_showcase.movie && s_showcase.movie->IsFinished())
        stopMovie();
    moveCamera();
    SAILOR_update(s_showcase.seconds);
    HARBOUR_update(s_showcase.seconds, seconds, s_showcase.camera);
}

void SHOWCASE_close()
{
    if (!s_showcase.camera)
        return;
    stopMovie();
    VIDEO_MANAGER::Get()->Close();
    HARBOUR_close();
    SAILOR_close();
    // The context lets go of the sky before its model is deleted.
    VQ_CONTEXT_STD_setSkyModel(GAMECONTEXT_get(GAMECONTEXT_WORLD), nullptr, {}, {}, {});
    if (s_showcase.sky)
        VQ_DB_deleteModel(s_showcase.sky);
    if (s_showcase.hall)
        VQ_CONTEXT_STD_unloadScene(GAMECONTEXT_get(GAMECONTEXT_WORLD), s_showcase.hall);
    s_showcase.camera = nullptr;
}
