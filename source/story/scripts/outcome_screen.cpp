// Commands for what is seen and heard: sounds, fades, texts, flashes, pictures in picture, cut scenes, slow motion.
#include <cstring>

#include "base/strings/strings.h"
#include "cameras/camera.h"
#include "cameras/viewport.h"
#include "cutscenes/cutscene.h"
#include "frontend/leveltable.h"
#include "fullscreen/fades.h"
#include "hud/hud.h"
#include "interface/screens.h"
#include "levels/level.h"
#include "player/player.h"
#include "scenery/bloom.h"
#include "scenery/feedback.h"
#include "scripts/objective.h"
#include "scripts/outcome_local.h"
#include "session/state.h"
#include "text/language.h"

namespace {

constexpr uint32_t MANY = OUTCOME_RULE::MANY;

/// "camera shake AMOUNT"
class OUTCOME_CAMERA_SHAKE : public OUTCOME
{
public:
    explicit OUTCOME_CAMERA_SHAKE(const OUTCOME_LINE& line) : m_amount(line.GetFloat(2)) {}
    void Execute() override
    {
        if (CAMERA* const camera = VIEWPORT_find("player1"_name)->GetCamera())
            camera->Shake(m_amount, 1);
    }

private:
    float m_amount;
};

/// "sound BANK SOUND TIMER"
class OUTCOME_SOUND_STEREO : public OUTCOME
{
public:
    explicit OUTCOME_SOUND_STEREO(const OUTCOME_LINE& line) : m_sound(line.GetSound(1)), m_timer(line.GetTimer(3)) {}
    void Execute() override { OUTCOME_tellTimer(*this, m_timer, m_sound.PlayStereo()); }

private:
    AUDIO_PARAMS m_sound;
    HASHNAME m_timer;
};

/// "sound BANK SOUND X Y Z TIMER"
class OUTCOME_SOUND_3D : public OUTCOME
{
public:
    explicit OUTCOME_SOUND_3D(const OUTCOME_LINE& line)
        : m_sound(line.GetSound(1)), m_position(line.GetVector(3)), m_timer(line.GetTimer(6))
    {
    }
    void Execute() override { OUTCOME_tellTimer(*this, m_timer, m_sound.Play3D(m_position)); }

private:
    AUDIO_PARAMS m_sound;
    VEC3 m_position;
    HASHNAME m_timer;
};

/// "fade on/off FRAMES", also "hud" and "letterbox"
class OUTCOME_FADE : public OUTCOME
{
public:
    explicit OUTCOME_FADE(const OUTCOME_LINE& line) : m_isOn(line.IsOn(1))
    {
        constexpr struct { HASHNAME word; SCREEN_FADE_SLOT slot; float seconds; } SLOTS[] = {
            {"fade"_name, FADE_BLACK_2, 1}, {"hud"_name, FADE_HUD, 0.5f}, {"letterbox"_name, FADE_LETTERBOX, 1.0f / 3}};
        for (const auto& [word, slot, seconds] : SLOTS) {
            if (word != line.GetName(0))
                continue;
            m_slot = slot;
            m_seconds = line.GetSeconds(2, seconds);
        }
    }
    void Execute() override { (m_isOn ? MAIN_screenFadeOut : MAIN_screenFadeIn)(m_slot, 0, m_seconds); }

private:
    bool m_isOn;
    SCREEN_FADE_SLOT m_slot = FADE_BLACK_2;
    float m_seconds = 0;
};

/// "hud hint TEXT", by the text's number; 0 takes it away. "hud fail TEXT" shows it in large letters.
class OUTCOME_HUD_MESSAGE : public OUTCOME
{
public:
    explicit OUTCOME_HUD_MESSAGE(OUTCOME_LINE& line)
        : m_text(std::max(line.GetInt(2), 0)), m_fails(line.GetName(1) == "fail"_name)
    {
        if (m_text > 0 && !LANGUAGE_findString(m_text))
            line.Refuse(OUTCOME_LINE::WRONG_FORM, "there is no such text");
    }
    void Execute() override { HUD::ShowHint(static_cast<uint32_t>(m_text) | (m_fails ? HUD_HINT_FAILURE : 0)); }

private:
    int32_t m_text;
    bool m_fails;
};

/// "bloom RED GREEN BLUE FRAMES"
class OUTCOME_BLOOM : public OUTCOME
{
public:
    explicit OUTCOME_BLOOM(const OUTCOME_LINE& line) : m_colour(line.GetVector(1)), m_seconds(line.GetSeconds(4, 0)) {}
    void Execute() override { MAIN_getBloom()->Force(m_colour, m_seconds); }

private:
    VEC3 m_colour;
    float m_seconds;
};

/// "feedback INTENSITY IN HOLD OUT", the times in frames, or "feedback clear"
class OUTCOME_FEEDBACK : public OUTCOME
{
public:
    explicit OUTCOME_FEEDBACK(const OUTCOME_LINE& line)
    {
        if (line.GetName(1) != "clear"_name)
            m_flash = {line.GetFloat(1), line.GetSeconds(2, 0), line.GetSeconds(3, 0), line.GetSeconds(4, 0)};
    }
    void Execute() override
    {
        FEEDBACK_freeAll();
        if (m_flash.intensity > 0)
            FEEDBACK::Alloc(m_flash);
    }

private:
    FEEDBACK_FLASH m_flash = {};
};

/// "debugtext FRAMES X Y TEXT"
class OUTCOME_DEBUGTEXT : public OUTCOME
{
public:
    explicit OUTCOME_DEBUGTEXT(OUTCOME_LINE& line)
        : m_seconds(line.GetSeconds(1, 0)), m_x(line.GetInt(2)), m_y(line.GetInt(3))
    {
        const size_t size = std::strlen(line.GetText(4)) + 1;
        m_text = static_cast<char*>(Alloc(size));
        if (m_text)
            STRING_copyBounded(m_text, line.GetText(4), size);
        else
            line.Refuse(OUTCOME_LINE::UNKNOWN_NAME, "no memory is left");
    }
    void Execute() override
    {
        m_elapsed = 0;
        AddUpdate(*this);
    }
    void Update(float seconds) override
    {
        m_elapsed += seconds;
        if (m_elapsed < m_seconds)
            RENDSYS_printf(m_x, m_y, "%s", m_text);
        else
            RemoveUpdate(*this);
    }

private:
    float m_seconds, m_elapsed = 0;
    int32_t m_x, m_y;
    char* m_text;
};

/// "pip LAYOUT OBJECTIVE" shows a picture in the picture; at its end the objective's commands run, also when
/// "pip clear" ends it. "pip pause" and "resume" change the one that is shown.
class OUTCOME_PIP : public OUTCOME
{
public:
    explicit OUTCOME_PIP(OUTCOME_LINE& line) : m_verb(line.GetName(1))
    {
        const HASHNAME verbs[] = {"pause"_name, "resume"_name, "off"_name, "clear"_name};
        if (m_verb.FindIn(verbs, std::size(verbs)) >= 0)
            return;
        m_verb = {};
        if (line.Has(2))
            m_objective = OBJECTIVE::MakeName(line.GetText(2));
        char path[FILE_MAX_FILENAME];
        if (FE::IsLevelInBackground())
            return;
        if (LEVEL::FindFile("pips", line.GetText(1), ".slf", path))
            m_layout = UIManager::LoadPIP(path);
        if (!m_layout)
            line.Refuse(OUTCOME_LINE::UNKNOWN_NAME, "there is no such picture in picture");
    }
    void Execute() override
    {
        if (m_layout) {
            if (m_objective)
                Expect(OBJECTIVE::Find(m_objective), "objective");
            PLAYER* const player = MAIN_getPlayer();
            if (player && player->slowMotion.IsActive())
                player->slowMotion.Stop();
            UIManager::PlayPIP(m_layout, OnFinished, m_objective);
        } else if (m_verb == "clear"_name) {
            UIManager::StopPIP();
        } else if (m_verb) {
            UIManager::PausePIP(m_verb == "pause"_name);
        }
    }

private:
    /// A level that closes stops its picture when half of it is gone.
    static void OnFinished(uintptr_t objective)
    {
        const HASHNAME name(static_cast<uint32_t>(objective));
        if (LEVEL::IsOpen() && !LEVEL::IsClosing() && name)
            if (const OBJECTIVE* const found = OBJECTIVE::Find(name))
                found->RunOutcome();
    }

    HASHNAME m_verb, m_layout, m_objective;
};

/// "cutscene NAME"
class OUTCOME_CUTSCENE : public OUTCOME
{
public:
    explicit OUTCOME_CUTSCENE(OUTCOME_LINE& line)
    {
        const char* const name = line.GetText(1);
        char path[FILE_MAX_FILENAME];
        STRING_copyBounded(m_name, name, sizeof m_name);
        if (!DEBUG_expect(std::strlen(name) < sizeof m_name, "strlen(line->GetString(1))<16",
                          "OUTCOME : Cutscene name too long\n"))
            line.Refuse(OUTCOME_LINE::UNKNOWN_NAME, "the name is too long");
        else if (LEVEL::FindFile("cutscene", name, ".ini", path))
            m_isLoaded = CutSceneManager::Load(path);
        else
            line.Refuse(OUTCOME_LINE::UNKNOWN_NAME, "the level has no such cut scene");
    }
    ~OUTCOME_CUTSCENE() override
    {
        if (CutScene* const scene = m_isLoaded ? CutSceneManager::Find(m_name) : nullptr)
            CutSceneManager::Free(scene);
    }
    void Execute() override
    {
        if (CutScene* const scene = CutSceneManager::Find(m_name))
            scene->Start();
    }

private:
    char m_name[16] = "";
    bool m_isLoaded = false;
};

/// "berserk on/off SECONDS": slow motion
class OUTCOME_SLOWMO : public OUTCOME
{
public:
    explicit OUTCOME_SLOWMO(const OUTCOME_LINE& line) : m_isOn(line.IsOn(1)), m_seconds(line.GetFloat(2, 2))
    {
        if (m_isOn && m_seconds <= 0)
            line.Report("it lasts no time, so it does nothing");
    }
    void Execute() override
    {
        PLAYER* const player = MAIN_getPlayer();
        if (!player || player->slowMotion.IsActive() == m_isOn)
            return;
        if (m_isOn)
            player->slowMotion.Start(m_seconds);
        else
            player->slowMotion.Abort();
    }

private:
    bool m_isOn;
    float m_seconds;
};

/// "audiopause AMBIENT MUSIC": off pauses a loop, on lets it go on.
class OUTCOME_AUDIO_PAUSE : public OUTCOME
{
public:
    explicit OUTCOME_AUDIO_PAUSE(const OUTCOME_LINE& line)
        : m_isComplete(line.Has(2)), m_ambient(line.IsOn(1)), m_music(line.IsOn(2))
    {
        if (!m_isComplete)
            line.Report("it needs two values, so it does nothing");
    }
    void Execute() override
    {
        if (m_isComplete)
            AUDIO_setLevelSoundsPlaying(m_ambient, m_music);
    }

private:
    bool m_isComplete, m_ambient, m_music;
};

/// "audioswap CELL CELL": each gets the other's sounds.
class OUTCOME_AUDIO_SWAP : public OUTCOME
{
public:
    explicit OUTCOME_AUDIO_SWAP(const OUTCOME_LINE& line) : m_cells{line.GetName(1), line.GetName(2)} {}
    void Execute() override
    {
        if (!AUDIO_swapCellSettings(m_cells[0], m_cells[1]))
            ReportMissing("room with sounds");
    }

private:
    HASHNAME m_cells[2];
};

constexpr OUTCOME_RULE RULES[] = {
    {"camera"_name,     0, {},            2, MANY, OUTCOME_make<OUTCOME_CAMERA_SHAKE>},
    {"sound"_name,      0, {},            2, 3,    OUTCOME_make<OUTCOME_SOUND_STEREO>},
    {"sound"_name,      0, {},            5, MANY, OUTCOME_make<OUTCOME_SOUND_3D>},
    {"fade"_name,       0, {},            1, 2,    OUTCOME_make<OUTCOME_FADE>},
    {"letterbox"_name,  0, {},            1, 2,    OUTCOME_make<OUTCOME_FADE>},
    {"hud"_name,        1, "hint"_name,   2, MANY, OUTCOME_make<OUTCOME_HUD_MESSAGE>},
    {"hud"_name,        1, "fail"_name,   2, MANY, OUTCOME_make<OUTCOME_HUD_MESSAGE>},
    {"hud"_name,        0, {},            1, 2,    OUTCOME_make<OUTCOME_FADE>},
    {"bloom"_name,      0, {},            3, MANY, OUTCOME_make<OUTCOME_BLOOM>},
    {"feedback"_name,   1, "clear"_name,  1, MANY, OUTCOME_make<OUTCOME_FEEDBACK>},
    {"feedback"_name,   0, {},            4, 4,    OUTCOME_make<OUTCOME_FEEDBACK>},
    {"debugtext"_name,  0, {},            4, 4,    OUTCOME_make<OUTCOME_DEBUGTEXT>},
    {"pip"_name,        0, {},            1, MANY, OUTCOME_make<OUTCOME_PIP>},
    {"cutscene"_name,   0, {},            1, MANY, OUTCOME_make<OUTCOME_CUTSCENE>},
    {"berserk"_name,    0, {},            1, MANY, OUTCOME_make<OUTCOME_SLOWMO>},
    {"audiopause"_name, 0, {},            0, MANY, OUTCOME_make<OUTCOME_AUDIO_PAUSE>},
    {"audioswap"_name,  0, {},            0, MANY, OUTCOME_make<OUTCOME_AUDIO_SWAP>},
};

}  // namespace

std::span<const OUTCOME_RULE> OUTCOME_getScreenRules()
{
    return RULES;
}
