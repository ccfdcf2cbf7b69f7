/// Fire, smoke, sparks and the like, from ".pea" files. Each file is read once, while the program or a level opens, and
/// held as a few copies that are ready to play. An effect that is playing is an entity; it deletes itself when the last
/// particle is gone.
///
///     m_smoke = PARTICLESYS::GetEffectReference("effects/smoke.pea", 3);   // at the level's opening
///     PARTICLESYS::Create(m_smoke, {.position = muzzle, .direction = aim});
///
/// When all copies play, the next start takes the oldest one, unless somebody has a callback on it. So whoever keeps a
/// pointer to an effect sets the callback, or leaves that to a PARTICLESYS_OWNER.
#pragma once
#include "world/entity.h"

struct PARTICLE_EFFECT;  ///< A loaded file.
struct VQPE_GROUP;
struct VQ_MTXLINK;

struct PARTICLE_PLACE {
    VEC3 position;
    VEC3 direction = {};           ///< For effects that have one.
    VQ_MTXLINK* parent = nullptr;  ///< It moves along with this one; the position is relative to it then.
};

class PARTICLESYS : public ENTITY
{
public:
    /// Loads the file when it is not there yet: only while the program or a level opens. The path is also the effect's
    /// name, so write it alike everywhere. Null, with a log line, when there is no such effect; also while effects are
    /// closed.
    static PARTICLE_EFFECT* GetEffectReference(const char* path, int32_t copies = 5);
    /// Whether it is there already or not. The name is that by which the first function finds it.
    static PARTICLE_EFFECT* LoadEffectFile(const char* path, const char* name, int32_t copies);
    /// Never null; an effect that cannot start ends at once.
    static PARTICLESYS* Create(PARTICLE_EFFECT* effect, const PARTICLE_PLACE& place);
    static PARTICLESYS* PARTICLESYS_atPosition(PARTICLE_EFFECT* effect, const VEC3& position);
    /// Nothing reads the name.
    static PARTICLESYS* PARTICLESYS_byName(const char* path, const char* name, const PARTICLE_PLACE& place);
    static PARTICLESYS* PARTICLESYS_byPath(const char* path, const char* name, const VEC3& position);

    PARTICLESYS(ENTITY_MANAGER& manager, PARTICLE_EFFECT* effect, const PARTICLE_PLACE& place);
    ~PARTICLESYS() override;
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_position; }
    void PlaceByEditor(const VEC3& position) override { SetPosition(position); }
    void SetPosition(const VEC3& position);
    void SetParentLink(VQ_MTXLINK* parent);  ///< Null: none any more.
    void Stop();                             ///< The particles that live end their lives.
    bool IsPlaying() const { return m_group; }
    void SetDestroyCallback(void (*function)(void* data), void* data);  ///< Null: none.

private:
    friend struct PARTICLE_EFFECT;
    void Start(const PARTICLE_PLACE& place);
    void Burn() const;

    VEC3 m_position;
    PARTICLE_EFFECT* m_effect;
    VQPE_GROUP* m_group = nullptr;  ///< Null: it has no copy, and ends.
    void (*m_onDestroy)(void* data) = nullptr;
    void* m_callbackData = nullptr;
};

/// Keeps one effect, which ends with its owner. Null once it has ended by itself.
class PARTICLESYS_OWNER
{
public:
    PARTICLESYS_OWNER() = default;
    ~PARTICLESYS_OWNER() { Keep(nullptr); }
    PARTICLESYS_OWNER(const PARTICLESYS_OWNER&) = delete;
    PARTICLESYS_OWNER& operator=(const PARTICLESYS_OWNER&) = delete;

    void Keep(PARTICLESYS* effect);  ///< In place of the one before. Null: none.
    PARTICLESYS* Release();          ///< It plays on, and is no longer kept.
    PARTICLESYS* Get() const { return m_effect; }

private:
    PARTICLESYS* m_effect = nullptr;
};

void PARTICLESYS_open(const char* iniFile);
void PARTICLESYS_close();
void PARTICLESYS_levelClose();
void PARTICLESYS_update(float seconds);  ///< Once a frame, behind the cameras.

/// Effects that are asked for in its scope stay until the program ends.
class PARTICLESYS_GLOBAL_LOAD
{
public:
    PARTICLESYS_GLOBAL_LOAD();
    ~PARTICLESYS_GLOBAL_LOAD();
    PARTICLESYS_GLOBAL_LOAD(const PARTICLESYS_GLOBAL_LOAD&) = delete;
    PARTICLESYS_GLOBAL_LOAD& operator=(const PARTICLESYS_GLOBAL_LOAD&) = delete;
};
