/// What a man knows and decides. Each frame he looks and listens, and what happens to him may change his state, as his
/// AI files say; then the state moves him.
#pragma once
#include <array>

#include "ai/aifile.h"
#include "ai/senses.h"
#include "ai/shooting.h"
#include "ai/speech.h"
#include "audio/sound.h"
#include "navigation/path.h"

class AI_STATE_PATROL;

/// How strong people are in this level: section "ai" of its ini file, and the difficulty.
struct AI_LEVEL_SETTINGS {
    float armedMeleeDamage, unarmedMeleeDamage;
    float playerDamageScale, npcDamageScale;  ///< Of bullets.
    int32_t accuracyRamp;                     ///< Shots that somebody needs until he hits best.
};

class AI
{
public:
    static constexpr int32_t PLAYER_SIDE = 1;

    // ---- All ----
    static void LevelOpen();
    static void UpdateFrame(float seconds);  ///< Once a frame, before the people.
    static const AI_LEVEL_SETTINGS& GetSettings();
    static void PostSoundEvent(const AI_SOUND_EVENT& event) { SOUNDEVENTS_post(event); }
    static void AllowShooting(bool on);  ///< Off, nobody fires. Each level begins with it on.
    static bool IsShootingAllowed();
    static void ForbidThrowing();  ///< For a while, after each throw.
    static bool IsThrowingAllowed();
    static int32_t AffiliationFromHash(HASHNAME word);
    static bool AreHostile(int32_t affiliation, int32_t other) { return affiliation && other && affiliation != other; }

    // ---- One ----
    explicit AI(NPC& npc) : m_npc(npc) {}
    void Init(const AI_FILE* file, AI_STATE_ID state, int32_t config);  ///< Null: no event changes his state.
    void InitFromTemplate(const AI& pattern) { Init(pattern.m_file, pattern.m_stateId, pattern.m_configIndex); }
    void Update(float seconds);

    void ChangeState(AI_STATE_ID id, int32_t configIndex);
    void ForceState(AI_STATE_ID id, const AI_STATE_CONFIG* config);  ///< Null: without words.
    AI_STATE_ID GetStateId() const { return m_stateId; }
    bool IsFighting() const;
    AI_STATE_PATROL* GetPatrol();  ///< Null while he is not on his round.
    void RaiseEvent(AI_EVENT_ID event) { m_events |= 1u << static_cast<uint32_t>(event); }  ///< For his next update.
    uint32_t GetChangeCount() const { return m_changeCount; }  ///< Of states, and jumps along his round.
    void CountChange() { ++m_changeCount; }

    /// Nothing has happened for a while, and he plays no part in a scene.
    bool IsAtEase() const;
    bool IsCalm() const { return m_stateId == AI_STATE_ID::PATROL || m_stateId == AI_STATE_ID::ANIM; }
    bool ExpectsNobody() const;  ///< Nothing has happened for a while.
    const NPC* GetPartner() const;  ///< With whom he talks; null: with nobody.

    // ---- Speech ----
    bool Speak(SPEECH_LOGIC logic, bool force = false);  ///< False: he says nothing. With `force` others may have just spoken.
    void StartSpeech(uint32_t voice);  ///< Of a sound that plays; his mouth moves with it.
    void StopSpeech();
    bool UpdateSpeech();  ///< Whether he speaks.

    // ---- For states: the enemy ----
    void SetTargetFromHit(const VEC3& origin);
    float GetTargetHeading() const;  ///< Of a man who faces him.
    bool NeedsTargetRefresh(AI_TARGET_RECHECK& recheck, float seconds) const;
    void RefreshTarget();

    // ---- For states: shooting.cpp and blows.cpp ----
    VEC3 GetAimPoint() const;  ///< What he can hit of his enemy.
    bool FireAt(const VEC3& point) { return shooting.Fire(m_npc, point, nullptr); }
    void Reload();
    void StartReload();     ///< With the clip that shows it.
    void AimSpine() const;  ///< At who stands lower.
    bool CanThrow() const;
    void StartThrow();
    void Daze();
    bool MeleeAttack();  ///< False: nobody is near enough.

    void NoticeMissile(const VEC3& place);  ///< In each frame while one burns near him.

    // ---- For states: critters.cpp ----
    void CritterAttack(HASHNAME nodes, float seconds) { Stalk(nodes, seconds, false); }
    bool CritterAmbush(float seconds) { return Stalk({}, seconds, true); }  ///< False: nobody is near.
    struct CLOSE_COMBAT {
        float depth = 0;  ///< Metres under water.
        bool isHeadingLocked = false, isHolding = false, isClose = false;
        VEC3 held = {};  ///< Where he stays while his clips would move him.
    } closeCombat;

    // ---- For states: walking.cpp. One step each ----
    enum WAY { MOVING, ARRIVED, NO_WAY, TAKEN };
    bool MoveTo(HASHNAME nodes, const VEC3& point, bool run);  ///< True: he is there, or cannot go on.
    bool FollowTarget(HASHNAME nodes);                         ///< The same, up to the enemy.
    WAY GoToCover(HASHNAME nodes, NAVNODE& cover, bool run);
    void ForgetNode(const NAVNODE& node);

    void SetBusy() { isBusy = true, isThrowing = false; }  ///< He plays a clip that nothing may interrupt.

    AI_VISION vision;
    AI_TARGET target;
    AI_SHOOTING shooting;
    NAVPATH path;
    bool isBusy = false, isThrowing = false;
    bool isTargetGuessed = false;  ///< He does not see him: he knows that he is near.
    int32_t groupCount = 0;        ///< Living members of his group, himself among them.

    struct LOOK {
        enum { NOWHERE, PLAYER, NPC, FURNITURE, POINT } at = NOWHERE;
        bool followsTarget = false;  ///< Rather than all that, while there is one.
        HASHNAME entity;
        VEC3 point = {};
    } look;

private:
    void Enter(AI_STATE_ID id, int32_t configIndex, const AI_STATE_CONFIG& config);
    void UpdateLook();
    void LookTwice();
    bool Wonders(float seconds);
    void ReactToSight();
    void ChooseTarget(float seconds);
    bool SeesExplosion(const AI_SOUND_EVENT& event) const;
    void Listen();
    void ActOnEvents();
    void ShoutWarning() const;
    void LosePatience(float seconds);
    void Glance(float seconds);
    void NoticeCompany();
    void LookBehind();
    void Meet(NPC& other);
    bool CanTalk() const;
    void Talk(NPC& other);
    void BeginTalk(const NPC& other, int32_t lines, bool speaks);
    void NextLine();
    bool GoOnTalking(float seconds);
    void EndTalk();
    bool RunFromMissile(float seconds);
    void ShareTarget();
    bool Stalk(HASHNAME nodes, float seconds, bool isAmbush);
    void Bite();
    void CheckThrowRelease();
    void Throw(const VEC3& point);
    void Strike(NPC* enemy);

    NPC& m_npc;
    const AI_FILE* m_file = nullptr;
    uint32_t m_events = 0;  ///< Bit n: AI_EVENT_ID n.
    AI_STATE_ID m_stateId = AI_STATE_ID::NONE;
    int32_t m_configIndex = AI_FILE::NO_CONFIG;
    AI_STATE_CONFIG m_config;
    AI_STATE* m_state = nullptr;
    std::array<std::unique_ptr<AI_STATE>, static_cast<size_t>(AI_STATE_ID::COUNT)> m_states;
    uint32_t m_changeCount = 0;
    uint32_t m_voice = SOUND_NONE;
    bool m_hasStruck = false;  ///< In this swing.
    float m_nextBlow = 0;      ///< Game time: not before then.
    float m_behindSince = 0;   ///< Game time since when his enemy has stood behind him. 0: he does not.
    struct { HASHNAME at; float seconds; } m_glance = {};  ///< At nobody: until he may glance again.
    struct COMPANY {
        struct FRIEND { HASHNAME name; float until; int32_t times; };  ///< Greeted so often; not again until then.
        std::array<FRIEND, 6> known;
        HASHNAME partner;  ///< Of his talk. 0: he is silent,
        float silentUntil, uneasySince;
        int32_t lines;  ///< To come.
        float seconds;  ///< Of this line.
        bool speaks;
        VEC3 place;
        float heading;  ///< Before it.
    } m_company = {.uneasySince = -1000};
    struct DOUBT {
        bool isOn, isSeeing;   ///< He has seen something; and does so now.
        float seconds, patience;  ///< How long; and until he thinks that he was wrong.
        VEC3 stand, there;
    } m_doubt = {};
    struct {
        VEC3 place;
        float nerve, known;  ///< Seconds until he runs, and since he saw it.
        const NAVNODE* refuge;
    } m_missile = {};
    float m_vainSeconds = 0, m_patience = 0;  ///< How long he has fought without an enemy, and will.
};
