#include "scenery/fog.h"

#include <algorithm>
#include <cstddef>
#include <deque>
#include <memory>
#include <utility>

#include "base/debug/debug.h"
#include "base/strings/strings.h"
#include "cameras/camera.h"
#include "cameras/viewport.h"
#include "developer/gameconsole.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "scenery/colours.h"
#include "scenery/effects.h"
#include "scenery/screenfog.h"
#include "world/cell.h"

struct FOG_SCREENFOG {
    HASHNAME name;
    ScreenFog screen;
    float strength = 0;  ///< It comes and goes slowly.

    FOG_SCREENFOG(HASHNAME itsName, int32_t layers) : name(itsName) { screen.Init(layers); }
    bool Fade(const CAMERA& camera, float seconds, float target);  ///< False when it is gone.
};

namespace {

constexpr int32_t FADING_SLOTS = 2;

struct FOG_STATE {
    std::deque<FOG_DEF> definitions{FOG_DEF{}};  ///< The first one is the level's own.
    std::deque<FOG_SCREENFOG> screenFogs;
    HASHNAME_TABLE cells{128};  ///< Their definitions.

    FOG_DEF* current = nullptr;  ///< Null: to be found anew.
    FOG_SCREENFOG* fading[FADING_SLOTS] = {};
    PARTICLE_EFFECT* effectFile = nullptr;
    PARTICLESYS_OWNER effect;
    CAMERA_FOG shown = {};
    bool isShown = false;
    bool hasJumped = false;  ///< The view, since the last update.
};
constinit FOG_STATE* s_fog = nullptr;

// ---- The level's ini file -------------------------------------------------------------------------------------------

/// Up to four channels from 0 to 255; those that are missing are full.
VEC4 readColour(const INIFILE_LINE_DATA& line, uint32_t first)
{
    const auto read = [&](uint32_t item) { return item < line.GetCount() ? line.GetInt(item) : 255; };
    if (const float red = line.GetFloat(first); red > 0 && red < 1)
        line.Report("colours go from 0 to 255");
    COLOURHSV colour = {.channels = {read(first), read(first + 1), read(first + 2)}, .alpha = read(first + 3)};
    for (int32_t& channel : colour.channels)
        channel = std::clamp(channel, 0, 255);
    COLOUR_gradeRecord(colour);
    const auto toShare = [](int32_t channel) { return static_cast<float>(std::clamp(channel, 0, 255)) / 255; };
    const auto& [red, green, blue] = colour.channels;
    return {toShare(red), toShare(green), toShare(blue), toShare(colour.alpha)};
}

void readFogColour(void* fog, INIFILE_LINE_DATA* line)
{
    static_cast<FOG_DEF*>(fog)->colour = readColour(*line, 0);
}

void readCells(void* fog, INIFILE_LINE_DATA* line)
{
    line->HasValues(1);
    for (uint32_t i = 0; i < line->GetCount(); ++i) {
        const HASHNAME cell = line->GetString(i);
        if (!CELL::FindByNameHash(cell))
            line->Log("There is no cell '%s'", line->GetString(i));
        else if (!FOG::AddCell(*static_cast<FOG_DEF*>(fog), cell))
            line->Log("'%s' keeps its earlier fog", line->GetString(i));
    }
}

void readScreenFog(void* fog, INIFILE_LINE_DATA* line)
{
    auto& definition = *static_cast<FOG_DEF*>(fog);
    if (!line->HasValues(1))
        return;
    FOG::SetScreenFog(definition, line->GetString(0), line->GetCount() > 1 ? line->GetFloat(1) : 1);
    definition.screenFogPlace = line->GetPlace();
}

void readParticles(void* fog, INIFILE_LINE_DATA* line)
{
    constexpr int32_t USUAL_COPIES = 2;
    if (line->HasValues(1))
        static_cast<FOG_DEF*>(fog)->effect =
            PARTICLESYS::GetEffectReference(line->GetString(0), line->GetCount() > 2 ? line->GetInt(2) : USUAL_COPIES);
}

constexpr INIFILE_KEYWORD FOG_KEYS[] = {
    {"colour",    INI_TYPE::Function, readFogColour, 0},
    {"distance",  INI_TYPE::Float,    2,             offsetof(FOG_DEF, nearDistance)},
    {"cells",     INI_TYPE::Function, readCells,     0},
    {"screenfog", INI_TYPE::Function, readScreenFog, 0},
    {"particles", INI_TYPE::Function, readParticles, 0},
    {},
};

struct FOG_READER : INIFILE_READER {
    FOG_DEF* fog = nullptr;

    void OnSection(INIFILE_LINE_DATA* line) override { fog = &FOG::FindOrCreate(line->GetArg(0)); }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        line->TryProcess(fog, FOG_KEYS);
        if (STRING_isSame(line->GetKeyword(), "distance") && fog->farDistance < fog->nearDistance)
            line->Report("it hides everything: the first distance must be the shorter one");
    }
};

struct SCREENFOG_READER : INIFILE_READER {
    ScreenFog* screen = nullptr;  ///< Null: the section has no name.

    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;
    bool ReadLayerLine(INIFILE_LINE_DATA* line);
};

void SCREENFOG_READER::OnSection(INIFILE_LINE_DATA* line)
{
    constexpr int32_t USUAL_LAYERS = 4;
    screen = nullptr;
    if (!line->HasValues(1))
        return;
    const int32_t layers = line->GetCount() > 1 ? line->GetInt(1) : USUAL_LAYERS;
    if (layers < 1 || layers > ScreenFog::MAX_LAYERS)
        line->Report("A screen fog has 1 to 64 layers");
    screen = &s_fog->screenFogs.emplace_front(line->GetString(0), std::max(layers, 1)).screen;
}

/// What a line says of a layer, or with layer 0 of all.
struct LAYER_KEY {
    const char* word;
    uint32_t values;  ///< Beside the layer's number.
    void (*read)(ScreenFog& screen, int32_t layer, const INIFILE_LINE_DATA& line);
};
template<ScreenFog::CORNER CORNER>
void readCorner(ScreenFog& screen, int32_t layer, const INIFILE_LINE_DATA& line)
{
    screen.SetCornerColour(layer, CORNER, readColour(line, 1));
}
constexpr LAYER_KEY LAYER_KEYS[] = {
    {"rgbaTL", 0, readCorner<ScreenFog::TOP_LEFT>},
    {"rgbaTR", 0, readCorner<ScreenFog::TOP_RIGHT>},
    {"rgbaBL", 0, readCorner<ScreenFog::BOTTOM_LEFT>},
    {"rgbaBR", 0, readCorner<ScreenFog::BOTTOM_RIGHT>},
    {"uvdrift", 2,
     [](ScreenFog& screen, int32_t layer, const INIFILE_LINE_DATA& line) {
         screen.SetLayerUVDrift(layer, line.GetFloat(1), line.GetFloat(2));
     }},
    {"uvscale", 1,
     [](ScreenFog& screen, int32_t layer, const INIFILE_LINE_DATA& line) {
         screen.SetLayerUVScale(layer, line.GetFloat(1));
     }},
    {"alpharange", 2,
     [](ScreenFog& screen, int32_t layer, const INIFILE_LINE_DATA& line) {
         screen.SetLayerAlphaRange(layer, line.GetFloat(1), line.GetFloat(2));
     }},
};

bool SCREENFOG_READER::ReadLayerLine(INIFILE_LINE_DATA* line)
{
    const auto key = std::ranges::find_if(
        LAYER_KEYS, [&](const LAYER_KEY& row) { return STRING_isSame(line->GetKeyword(), row.word); });
    if (key == std::end(LAYER_KEYS))
        return false;
    if (!line->HasValues(1 + key->values))
        return true;
    const int32_t number = line->GetInt(0);
    if (number < 0 || number > screen->GetLayerCount())
        line->Report("There is no such layer");
    else if (number > 0)
        key->read(*screen, number - 1, *line);
    for (int32_t layer = 0; number == 0 && layer < screen->GetLayerCount(); ++layer)
        key->read(*screen, layer, *line);
    return true;
}

void SCREENFOG_READER::OnLine(INIFILE_LINE_DATA* line)
{
    using LINE = INIFILE_LINE_DATA;
    constexpr struct { const char* word; uint32_t values; void (*read)(ScreenFog& screen, const LINE& line); } KEYS[] = {
        {"texture", 1, [](ScreenFog& fog, const LINE& from) { fog.SetTextureByName(from.GetString(0)); }},
        {"damping", 1, [](ScreenFog& fog, const LINE& from) { fog.SetDamping(from.GetFloat(0)); }},
        {"drift", 3, [](ScreenFog& fog, const LINE& from) {
             fog.SetDrift({from.GetFloat(0), from.GetFloat(1), from.GetFloat(2)}); }},
        {"roll", 1, [](ScreenFog& fog, const LINE& from) { fog.SetRoll(from.GetBool(0)); }},
    };
    if (!screen || ReadLayerLine(line))
        return;
    const auto key =
        std::ranges::find_if(KEYS, [&](const auto& row) { return STRING_isSame(line->GetKeyword(), row.word); });
    if (key == std::end(KEYS))
        line->ReportUnknown();
    else if (line->HasValues(key->values))
        key->read(*screen, *line);
}

// ---- Changes --------------------------------------------------------------------------------------------------------

/// The old mist goes slowly; when two are going already, it ends at once.
void letGo(FOG_SCREENFOG* fog)
{
    if (!fog)
        return;
    const auto slot = std::ranges::find(s_fog->fading, nullptr);
    if (slot != std::end(s_fog->fading)) {
        *slot = fog;
        return;
    }
    fog->strength = 0;
    fog->screen.SetEnabled(false);
}

void bringIn(FOG_SCREENFOG* fog)
{
    if (!fog)
        return;
    const auto slot = std::ranges::find(s_fog->fading, fog);
    if (slot != std::end(s_fog->fading)) {
        *slot = nullptr;  // it comes back from where it is
        return;
    }
    fog->strength = 0;
    fog->screen.SetEnabled(true);
}

/// Once all sections have been read: a mist may stand behind the fog that names it.
void reportMissingScreenFogs()
{
    for (const FOG_DEF& fog : s_fog->definitions)
        if (fog.screenFogPlace.file && fog.screenFogName && !FOG::FindScreenFog(fog.screenFogName))
            DEBUG_printf("%s (%d): There is no such screenfog\n", fog.screenFogPlace.file, fog.screenFogPlace.line);
}

void change(FOG_DEF& fog)
{
    FOG_DEF* const old = std::exchange(s_fog->current, &fog);
    letGo(old ? old->screenFog : nullptr);
    if (std::exchange(s_fog->effectFile, fog.effect) != fog.effect)
        s_fog->effect.Keep(nullptr);
    if (!fog.screenFog && fog.screenFogName)
        fog.screenFog = FOG::FindScreenFog(fog.screenFogName);
    bringIn(fog.screenFog);
}

float approach(float value, float target, float rise, float fall)
{
    return value + std::clamp(target - value, -fall, rise);
}

void fadeScreenFogs(const CAMERA& camera, float seconds)
{
    for (FOG_SCREENFOG*& fog : s_fog->fading)
        if (fog && !fog->Fade(camera, seconds, 0))
            fog = nullptr;
    const FOG_DEF& current = *s_fog->current;
    if (current.screenFog)
        current.screenFog->Fade(camera, seconds, std::clamp(current.screenFogStrength, 0.0f, 1.0f));
}

/// Rain falls in films, too.
void moveEffect(const CAMERA& camera)
{
    const VEC3 place = camera.GetPosition();
    if (PARTICLESYS* const effect = s_fog->effect.Get())
        return effect->SetPosition(place);
    if (!s_fog->effectFile)
        return;
    PARTICLESYS* const effect = PARTICLESYS::PARTICLESYS_atPosition(s_fog->effectFile, place);
    if (effect->IsPlaying())
        s_fog->effect.Keep(effect);
}

void fadeCameras(float seconds)
{
    constexpr float METRES_PER_SECOND = 10;
    const FOG_DEF& fog = *s_fog->current;
    const CAMERA_FOG wanted = {fog.colour.x, fog.colour.y,     fog.colour.z,
                               fog.colour.w, fog.nearDistance, fog.farDistance};
    CAMERA_FOG& shown = s_fog->shown;
    if (!std::exchange(s_fog->isShown, true))
        shown = wanted;
    for (float CAMERA_FOG::*channel : {&CAMERA_FOG::red, &CAMERA_FOG::green, &CAMERA_FOG::blue, &CAMERA_FOG::alpha})
        shown.*channel = approach(shown.*channel, wanted.*channel, seconds, 2 * seconds);
    for (float CAMERA_FOG::*distance : {&CAMERA_FOG::near, &CAMERA_FOG::far})
        shown.*distance =
            approach(shown.*distance, wanted.*distance, METRES_PER_SECOND * seconds, METRES_PER_SECOND * seconds);
    CAMERA::SetFogAll(&shown);
}

}  // namespace

bool FOG_SCREENFOG::Fade(const CAMERA& camera, float seconds, float target)
{
    strength = approach(strength, target, seconds, 2 * seconds);
    if (strength <= 0) {
        strength = 0;
        screen.SetEnabled(false);
        return false;
    }
    if (const VQ_Camera* const view = camera.GetRenderCamera())
        screen.Draw(*view, seconds, strength);
    return true;
}

// ---- For the game ---------------------------------------------------------------------------------------------------

void FOG::LevelOpen()
{
    delete s_fog;
    s_fog = new FOG_STATE;
    LEVELINI* const ini = LEVEL::GetIni();
    ini->AddSectionHandler("fog", std::make_unique<FOG_READER>(), true);
    ini->AddSectionHandler("screenfog", std::make_unique<SCREENFOG_READER>(), true);
    GAMECONSOLE_addCommand("fog", [](INIFILE_LINE_DATA*) {});  // the word is taken, and does nothing
    CAMERA::SetFogAll(nullptr);
}

void FOG::LevelClose()
{
    CAMERA::SetFogAll(nullptr);
    delete s_fog;
    s_fog = nullptr;
}

FOG_DEF* FOG::Find(HASHNAME name)
{
    const auto fog = std::ranges::find(s_fog->definitions, name, &FOG_DEF::name);
    return fog == s_fog->definitions.end() ? nullptr : &*fog;
}

FOG_DEF& FOG::FindOrCreate(const char* name)
{
    const HASHNAME hash = name;
    FOG_DEF* const known = hash ? Find(hash) : &s_fog->definitions.front();
    return known ? *known : s_fog->definitions.emplace_back(FOG_DEF{.name = hash});
}

FOG_SCREENFOG* FOG::FindScreenFog(HASHNAME name)
{
    const auto fog = std::ranges::find(s_fog->screenFogs, name, &FOG_SCREENFOG::name);
    return fog == s_fog->screenFogs.end() ? nullptr : &*fog;
}

bool FOG::AddCell(FOG_DEF& fog, HASHNAME cell)
{
    return s_fog->cells.Add(cell, &fog);
}

void FOG::SetScreenFog(FOG_DEF& fog, HASHNAME name, float strength)
{
    s_fog->current = nullptr;
    fog.screenFogName = name;
    fog.screenFogStrength = strength;
    fog.screenFog = nullptr;
}

void FOG::ViewportHook() {}

void FOG::FollowJump()
{
    if (s_fog)
        s_fog->hasJumped = true;
}

void FOG::Update(float seconds)
{
    if (!s_fog->isShown) {
        if (CAMERAS::HasJumped())
            return;  // in a level's first step nobody has looked yet which room the view begins in
        reportMissingScreenFogs();
    }
    const CAMERA* const camera = VIEWPORT_find("player1"_name)->GetCamera();
    const CELL* const cell = camera ? camera->GetCell() : nullptr;
    auto* fog = cell ? static_cast<FOG_DEF*>(s_fog->cells.Locate(cell->nameHash)) : nullptr;
    if (!fog)
        fog = &s_fog->definitions.front();
    // A film that cut from a cellar to a street would show nothing but the cellar's fog, for many seconds.
    constexpr float LONGEST_FADE = 1;
    const bool hasJumped = std::exchange(s_fog->hasJumped, false), isCut = hasJumped && fog != s_fog->current;
    if (hasJumped)
        s_fog->effect.Keep(nullptr);  // a new rain falls at once
    if (fog != s_fog->current)
        change(*fog);
    if (camera) {
        fadeScreenFogs(*camera, isCut ? LONGEST_FADE : seconds);
        moveEffect(*camera);
    }
    s_fog->isShown &= !isCut;
    fadeCameras(seconds);
}
