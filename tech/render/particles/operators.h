/// Operators do all the work of a particle system: each frame they run in the order in which the effect file names
/// them, those that draw last. An operator is a class derived from VQPE_OPERATOR and a row in the table at the end of
/// its file; the comment above the class shows its parameters as an effect file gives them, with their defaults.
#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "base/ini/ini.h"
#include "render/particles/particles_local.h"

// ---- Parameters: KEYWORD:VALUE, in any order. False, and nothing stored, when the line does not have the keyword ----
bool VQPE_getString(const INIFILE_LINE_DATA& items, const char* keyword, const char** out);
bool VQPE_getFloat(const INIFILE_LINE_DATA& items, const char* keyword, float* out);
bool VQPE_getInt(const INIFILE_LINE_DATA& items, const char* keyword, int32_t* out);
bool VQPE_getSwitch(const INIFILE_LINE_DATA& items, const char* keyword, bool* out);  ///< On above 0.
bool VQPE_getVector3(const INIFILE_LINE_DATA& items, const char* keyword, VEC3* out);
bool VQPE_getVector4(const INIFILE_LINE_DATA& items, const char* keyword, VEC4* out);
/// One of a table's words, in capitals; others are reported.
bool VQPE_getWord(const INIFILE_LINE_DATA& items, const char* keyword, const INIFILE_ENUM* words, uint32_t* out);
void VQPE_endLine(const INIFILE_LINE_DATA& items, bool isRead);  ///< Reports what none of these has asked for.

// ---- The particles --------------------------------------------------------------------------------------------------

/// What is too large stops at the limits; NaN is 0.
inline int32_t VQPE_toInt(float value)
{
    constexpr float LIMIT = 0x1p31f;
    if (value > -LIMIT && value < LIMIT) [[likely]]
        return static_cast<int32_t>(value);
    return value >= LIMIT ? INT32_MAX : value <= -LIMIT ? INT32_MIN : 0;
}

inline VEC3 VQPE_rotate(const VEC3& direction, const MTX& matrix)
{
    return MTX_getRow(matrix, 0) * direction.x + MTX_getRow(matrix, 1) * direction.y +
           MTX_getRow(matrix, 2) * direction.z;
}
inline VEC3 VQPE_transform(const VEC3& point, const MTX& matrix)
{
    return VQPE_rotate(point, matrix) + MTX_getRow(matrix, 3);
}

using VQPE_VECTORS = std::array<float*, 3>;

/// The particles of a system: an array for each component, with an element for each slot. Null where no operator needs
/// the stream.
struct VQPE_SLOTS {
    uint32_t count;
    float *lifespan, *age, *scale;
    VQPE_VECTORS position, velocity;
    std::array<float*, 4> colour;
    std::array<float*, 2> uv;

    explicit VQPE_SLOTS(const VQPE_SYSTEM& system);

    bool IsLive(uint32_t slot) const { return lifespan[slot] != 0; }
    VEC3 GetPosition(uint32_t slot) const { return {position[0][slot], position[1][slot], position[2][slot]}; }
    VEC3 GetVelocity(uint32_t slot) const { return {velocity[0][slot], velocity[1][slot], velocity[2][slot]}; }
    VEC4 GetColour(uint32_t slot) const { return {colour[0][slot], colour[1][slot], colour[2][slot], colour[3][slot]}; }
    void SetPosition(uint32_t slot, const VEC3& value) const { Set(position, slot, value); }
    void SetVelocity(uint32_t slot, const VEC3& value) const { Set(velocity, slot, value); }

    template<class WORK>
    void ForEachLive(WORK work) const
    {
        for (uint32_t slot = 0; slot < count; ++slot) {
            if (IsLive(slot))
                work(slot);
        }
    }

    /// Gives all live particles a new value. Without a branch, so that the compiler computes several at a time: prefer
    /// it to ForEachLive for what every effect does.
    template<class COMPUTE>
    void Update(float* values, COMPUTE compute) const
    {
        for (uint32_t slot = 0; slot < count; ++slot) {
            const float value = compute(slot);
            values[slot] = IsLive(slot) ? value : values[slot];
        }
    }
    void Add(const VQPE_VECTORS& vectors, const VEC3& change) const;

private:
    static void Set(const VQPE_VECTORS& vectors, uint32_t slot, const VEC3& value)
    {
        vectors[0][slot] = value.x;
        vectors[1][slot] = value.y;
        vectors[2][slot] = value.z;
    }
};

void VQPE_kill(VQPE_SYSTEM& system, const VQPE_SLOTS& slots, uint32_t slot);

// ---- Operators ------------------------------------------------------------------------------------------------------

class VQPE_OPERATOR
{
public:
    virtual ~VQPE_OPERATOR() = default;

    virtual void Read(const INIFILE_LINE_DATA&) {}
    virtual void Attach(VQPE_SYSTEM&) {}  ///< When it has been read, or copied for another system.
    virtual void Process(VQPE_SYSTEM& system) = 0;
    virtual void Purge() {}  ///< The system has lost all its particles.

    static void* operator new(size_t size) noexcept { return VQPE_poolAlloc(size, 0); }
    static void operator delete(void* address) { MEM_free(address); }

    VQPE_OPERATOR* next = nullptr;
    const VQPE_OPTYPE* type = nullptr;
    bool isEnabled = true;
    bool isFrameCompensated = true;  ///< What it does in a pass grows with the time step.

protected:
    static float GetTimeStep() { return peEngine->timeStep; }
    float GetStep() const { return isFrameCompensated ? GetTimeStep() : 1; }
};

/// An operator with a place of its own, in the world or in its system.
class VQPE_PLACED_OPERATOR : public VQPE_OPERATOR
{
public:
    VQPE_PLACED_OPERATOR() { VQ_MTXLINK_init(&m_link); }
    VQPE_PLACED_OPERATOR(const VQPE_PLACED_OPERATOR& other);
    ~VQPE_PLACED_OPERATOR() override { VQ_MTXLINK_setParent(&m_link, nullptr); }
    void Attach(VQPE_SYSTEM& system) override;

protected:
    void ReadSystemLink(const INIFILE_LINE_DATA& items, const char* keyword = "SYSTEMLINK:");
    void ReadPosition(const INIFILE_LINE_DATA& items);
    const MTX& GetFrame() const { return m_link.parent ? m_link.world : m_link.local; }

    VQ_MTXLINK m_link;

private:
    bool m_isSystemLinked = false;
};

struct VQPE_OPTYPE {
    const char* name;                                     ///< In capitals.
    uint32_t streams;                                     ///< What it needs of the particles: VQPE_NEEDS.
    VQPE_OPERATOR* (*make)(const VQPE_OPERATOR* source);  ///< A copy, or with null a new one.
    bool isOutput = false;
};

enum VQPE_NEEDS : uint32_t {
    VQPE_LIFESPAN = 1 << VQPE_STREAM_LIFESPAN,
    VQPE_AGE = 1 << VQPE_STREAM_AGE,
    VQPE_POSITION = 1 << VQPE_STREAM_POSITION,
    VQPE_VELOCITY = 1 << VQPE_STREAM_VELOCITY,
    VQPE_COLOUR = 1 << VQPE_STREAM_COLOUR,
    VQPE_SCALE = 1 << VQPE_STREAM_SCALE,
    VQPE_UV = 1 << VQPE_STREAM_UV,
};

template<class OPERATOR>
VQPE_OPERATOR* VQPE_make(const VQPE_OPERATOR* source)
{
    return source ? new OPERATOR(static_cast<const OPERATOR&>(*source)) : new OPERATOR;
}

inline constexpr INIFILE_ENUM VQPE_COMPARATORS[] = {{"GREATERTHAN", false}, {"LESSTHAN", true}, {nullptr, 0}};

extern const std::span<const VQPE_OPTYPE> VQPE_EMITTERS, VQPE_AGEING, VQPE_MOTION, VQPE_STATES, VQPE_SPRITES,
    VQPE_SURFACES;
const VQPE_OPTYPE* VQPE_findOperator(const char* name);  ///< Null when there is none.
