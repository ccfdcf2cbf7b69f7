// Commands for the player. Without one, and mostly while the player is down, they do nothing.
#include "animation/database.h"
#include "levels/level.h"
#include "npcs/corpse.h"
#include "npcs/npc.h"
#include "player/claim.h"
#include "player/player.h"
#include "scripts/outcome_local.h"

namespace {

constexpr uint32_t MANY = OUTCOME_RULE::MANY;

/// "player damage AMOUNT", or "player kill"
class OUTCOME_PLAYER_DAMAGE : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_DAMAGE(const OUTCOME_LINE& line)
        : m_kills(line.GetName(1) == "kill"_name), m_amount(line.GetFloat(2))
    {
    }
    void Execute() override
    {
        PLAYER* const player = MAIN_getPlayer();
        if (!player || player->IsDead())
            return;
        if (!m_kills)
            return player->TakeDamage(m_amount);
        player->health.SetHealth(0);
        player->Die(true);
    }

private:
    bool m_kills;
    float m_amount;
};

/// "player speech BANK SOUND TIMER", or "sound" without moving the mouth
class OUTCOME_PLAYER_SPEECH : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_SPEECH(const OUTCOME_LINE& line)
        : m_isSpeech(line.GetName(1) == "speech"_name), m_sound(line.GetSound(2)), m_timer(line.GetTimer(4))
    {
    }
    void Execute() override
    {
        PLAYER* const player = MAIN_getPlayer();
        if (!player || player->IsDying())
            return;
        const uint32_t voice = m_sound.PlayAtEntity(player);
        if (m_isSpeech)
            player->SetSpeech(voice);
        OUTCOME_tellTimer(*this, m_timer, voice);
    }

private:
    bool m_isSpeech;
    AUDIO_PARAMS m_sound;
    HASHNAME m_timer;
};

/// The player moves by himself, until that is done or the time is over.
class OUTCOME_PLAYER_SCRIPT : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_SCRIPT(float seconds) : m_seconds(seconds) {}
    void Execute() final
    {
        PLAYER* const player = MAIN_getPlayer();
        if (!player || player->GetMode() == PLAYER_MODE::DOWN || !AddUpdate(*this))
            return;
        m_claim.Claim();
        const uint32_t before = player->GetScriptNumber();
        m_elapsed = 0;
        Start(*player);
        if (player->GetScriptNumber() != before)
            m_action = player->GetScriptNumber();
        else
            Report("the player is busy with what another line began, so he does not do this");
    }
    void Update(float seconds) final
    {
        constexpr float FOR_EVER = 0;
        PLAYER* const player = m_claim.Get();
        const bool isDown = !player || player->GetMode() == PLAYER_MODE::DOWN;
        m_elapsed += seconds;
        const bool isLate = m_seconds >= FOR_EVER && m_elapsed >= m_seconds;
        const bool isIgnored = m_action == 0, isReplaced = player && !isIgnored && player->GetScriptNumber() != m_action;
        if (!isDown && !isLate && !isReplaced && !player->IsScriptDone())
            return;
        if (!isDown && !isReplaced && !isIgnored) {
            End(*player);
            player->ClearScript();
        }
        m_claim.Release();
        m_action = 0;
        RemoveUpdate(*this);
    }

private:
    virtual void Start(PLAYER& player) = 0;
    virtual void End(PLAYER& /*player*/) {}

    float m_seconds;  ///< Below 0: until it is done.
    float m_elapsed = 0;
    PLAYER_CLAIM m_claim;
    uint32_t m_action = 0;  ///< Its number. 0: the player is busy with another one, and this one ends with that.
};

/// "player anim LABEL FRAMES"
class OUTCOME_PLAYER_ANIM : public OUTCOME_PLAYER_SCRIPT
{
public:
    explicit OUTCOME_PLAYER_ANIM(OUTCOME_LINE& line)
        : OUTCOME_PLAYER_SCRIPT(line.GetSeconds(3, -1)), m_animation(ANIM_DB_findLabel(line.GetText(2)))
    {
        if (m_animation < 0)
            line.Refuse(OUTCOME_LINE::UNKNOWN_NAME, "there is no such animation");
    }

private:
    void Start(PLAYER& player) override { player.ScriptPlayAnim(m_animation); }

    int32_t m_animation;
};

/// "player walk/run X Y Z FRAMES"
class OUTCOME_PLAYER_MOVE : public OUTCOME_PLAYER_SCRIPT
{
public:
    explicit OUTCOME_PLAYER_MOVE(const OUTCOME_LINE& line)
        : OUTCOME_PLAYER_SCRIPT(line.GetSeconds(5, -1)), m_runs(line.GetName(1) == "run"_name), m_target(line.GetVector(2))
    {
    }

private:
    void Start(PLAYER& player) override
    {
        OUTCOME_checkPlace(*this, m_target);
        m_runs ? player.ScriptRunTo(m_target) : player.ScriptWalkTo(m_target);
    }
    void End(PLAYER& player) override { player.SetPosition(m_target); }

    bool m_runs;
    VEC3 m_target;
};

/// "player pause on/off": the player stands still.
class OUTCOME_PLAYER_PAUSE : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_PAUSE(const OUTCOME_LINE& line) : m_isOn(line.IsOn(2)) {}
    void Execute() override
    {
        PLAYER* const player = MAIN_getPlayer();
        if (player)
            m_isOn ? player->HoldForScript() : player->ResumeControl();
    }

private:
    bool m_isOn;
};

/// "player npc" puts a double in the player's place, who acts as people do. "player player" ends that.
class OUTCOME_PLAYER_DOUBLE : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_DOUBLE(const OUTCOME_LINE& line) : m_starts(line.GetName(1) == "npc"_name) {}
    void Execute() override
    {
        PLAYER* const player = MAIN_getPlayer();
        if (!player || player->GetMode() == PLAYER_MODE::DOWN || player->IsFrozen() == m_starts)
            return;
        if (!m_starts)
            player->EndDouble();
        else if (NPC::CreatePlayerDouble(*player))
            player->Freeze();
    }

private:
    bool m_starts;
};

/// "player position X Y Z HEADING"
class OUTCOME_PLAYER_POSITION : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_POSITION(const OUTCOME_LINE& line)
        : m_position(line.GetVector(2)), m_heading(line.GetFloat(5, ANGLE_NO_HEADING))
    {
    }
    void Execute() override
    {
        OUTCOME_checkPlace(*this, m_position);
        if (PLAYER* const player = MAIN_getPlayer())
            player->SetPosition(m_position, m_heading);
    }

private:
    VEC3 m_position;
    float m_heading;
};

/// "player lookat npc/furniture NAME", "lookat X Y Z", "lookat target on/off" or "lookat clear"
class OUTCOME_PLAYER_LOOK : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_LOOK(OUTCOME_LINE& line) : m_look(OUTCOME_readLook(line, 2))
    {
        if (m_look.kind == NPC_LOOK::AT_PLAYER)
            line.Refuse(OUTCOME_LINE::WRONG_FORM);
    }
    void Execute() override
    {
        OUTCOME_checkLook(*this, m_look);
        if (PLAYER* const player = MAIN_getPlayer())
            player->SetLookTarget(m_look);
    }

private:
    NPC_LOOK m_look;
};

/// "player killrackset VALUE": the meter of slow motion, which kills fill
class OUTCOME_PLAYER_SLOWMO_METER : public OUTCOME
{
public:
    explicit OUTCOME_PLAYER_SLOWMO_METER(const OUTCOME_LINE& line) : m_value(line.GetFloat(2)) {}
    void Execute() override { CORPSE::SetKillRack(m_value); }

private:
    float m_value;
};

constexpr OUTCOME_RULE RULES[] = {
    {"player"_name, 1, "damage"_name,      2, MANY, OUTCOME_make<OUTCOME_PLAYER_DAMAGE>},
    {"player"_name, 1, "kill"_name,        1, MANY, OUTCOME_make<OUTCOME_PLAYER_DAMAGE>},
    {"player"_name, 1, "speech"_name,      3, MANY, OUTCOME_make<OUTCOME_PLAYER_SPEECH>},
    {"player"_name, 1, "sound"_name,       3, MANY, OUTCOME_make<OUTCOME_PLAYER_SPEECH>},
    {"player"_name, 1, "anim"_name,        2, MANY, OUTCOME_make<OUTCOME_PLAYER_ANIM>},
    {"player"_name, 1, "pause"_name,       1, MANY, OUTCOME_make<OUTCOME_PLAYER_PAUSE>},
    {"player"_name, 1, "walk"_name,        4, MANY, OUTCOME_make<OUTCOME_PLAYER_MOVE>},
    {"player"_name, 1, "run"_name,         4, MANY, OUTCOME_make<OUTCOME_PLAYER_MOVE>},
    {"player"_name, 1, "npc"_name,         1, MANY, OUTCOME_make<OUTCOME_PLAYER_DOUBLE>},
    {"player"_name, 1, "player"_name,      1, MANY, OUTCOME_make<OUTCOME_PLAYER_DOUBLE>},
    {"player"_name, 1, "position"_name,    4, MANY, OUTCOME_make<OUTCOME_PLAYER_POSITION>},
    {"player"_name, 1, "lookat"_name,      2, 4,    OUTCOME_make<OUTCOME_PLAYER_LOOK>},
    {"player"_name, 1, "killrackset"_name, 2, MANY, OUTCOME_make<OUTCOME_PLAYER_SLOWMO_METER>},
};

}  // namespace

std::span<const OUTCOME_RULE> OUTCOME_getPlayerRules()
{
    return RULES;
}
