// SETRENDERSTATES says how the operators behind it draw.
#include <algorithm>
#include <cstring>

#include "base/maths/bits.h"
#include "render/contexts/contexts.h"
#include "render/drawing/drawing.h"
#include "render/immediate/immediate.h"
#include "render/particles/operators.h"
#include "render/textures/textures.h"

namespace {

// Keeps the drawing settings of a particle system and applies them whenever its output operators
// run. Read turns one script line into member values, and Process passes those to the render state
// calls, before the drawing operators further down the system's list have their turn. It also
// leaves two things in the system itself: the priority, which those operators hand on when they
// open a batch, and the flag for screen coordinates. The word tables translate script words into
// engine values.
constexpr INIFILE_ENUM BLEND_WORDS[] = {{"ALPHA", VQ_BLEND_ALPHA},
                                        {"SATURATION",  VQ_BLEND_SATURATION},
                                        {"ADD",         VQ_BLEND_ADD},
                                        {"SUBTRACT",    VQ_BLEND_SUBTRACT},
                                        {"MULTIPLY",    VQ_BLEND_MULTIPLY},
                                        {"MULTIPLYADD", VQ_BLEND_MULTIPLYADD},
                                        {nullptr, 0}};
constexpr INIFILE_ENUM CULL_WORDS[] = {{"NONE", VQ_CULL_NONE}, {"CW", VQ_CULL_CW}, {"CCW", VQ_CULL_CCW}, {nullptr, 0}};
constexpr INIFILE_ENUM ADDRESS_WORDS[] = {{"WRAP", VQ_ADDRESS_WRAP}, {"CLAMP", VQ_ADDRESS_CLAMP}, {nullptr, 0}};

/// A texture that copies of an operator share.
class TEXTURE_REFERENCE
{
public:
    TEXTURE_REFERENCE() = default;
    // Both objects point at one texture, and the added reference pays for the second destructor,
    // which gives one back.
    TEXTURE_REFERENCE(const TEXTURE_REFERENCE& other) : m_texture(other.m_texture)
    {
        VQ_TEXTURE_addReference(m_texture);
    }
    // A memberwise assignment would drop the old texture without giving it back and let two
    // destructors release one reference.
    TEXTURE_REFERENCE& operator=(const TEXTURE_REFERENCE&) = delete;
    ~TEXTURE_REFERENCE()
    {
        if (m_texture)
            VQ_DB_deleteTexture(m_texture);
    }
    void Load(const char* name) { m_texture = VQ_DB_getTexture(name); }
    VQ_Texture* Get() const { return m_texture; }

private:
    VQ_Texture* m_texture = nullptr;
};

/// SETRENDERSTATES texture:NAME context:NAME blend:WORD cull:cw priority:256 ztest:1 zwrite:0 alphatest:0
///                 alphathreshold:128 fog:0 lighting:0 clampumode:wrap clampvmode:wrap
/// The texture "backbuffer" shows what is behind the particles.
class STATE_SETTER : public VQPE_OPERATOR
{
public:
    void Read(const INIFILE_LINE_DATA& items) override
    {
        ReadTexture(items);
        ReadContext(items);
        VQPE_getWord(items, "BLEND:", BLEND_WORDS, &m_blend);
        VQPE_getWord(items, "CULL:", CULL_WORDS, &m_cull);
        // VQPE_getInt writes an int32_t, so the byte goes through a local, which starts with the
        // default in case the keyword is missing. The cast keeps the low 8 bits: 300 becomes 44.
        int32_t alphaRef = m_alphaRef;
        VQPE_getInt(items, "ALPHATHRESHOLD:", &alphaRef);
        m_alphaRef = static_cast<uint8_t>(alphaRef);
        // The ends are reserved.
        VQPE_getInt(items, "PRIORITY:", &m_priority);
        m_priority = std::clamp(m_priority, VQ_MATERIAL_PRIORITY_DRAWFIRST + 1, VQ_MATERIAL_PRIORITY_DRAWLAST - 1);
        ReadBit(items, "ZTEST:", m_zTest);
        ReadBit(items, "ZWRITE:", m_zWrite);
        ReadBit(items, "ALPHATEST:", m_alphaTest);
        ReadBit(items, "FOG:", m_fog);
        ReadBit(items, "LIGHTING:", m_lighting);
        ReadAddress(items, "CLAMPU:", "CLAMPUMODE:", m_addressU);
        ReadAddress(items, "CLAMPV:", "CLAMPVMODE:", m_addressV);
    }

    void Process(VQPE_SYSTEM& system) override
    {
        // The context stays selected for the operators that follow; VQPE_systemProcess selects the
        // former one again when they are done.
        VQ_CONTEXT_select(m_contextId);
        // Has to come before the setters, or it would undo them.
        VQ_RS_reset();
        VQ_RS_setZTest(m_zTest);
        VQ_RS_setZWrite(m_zWrite);
        m_alphaTest ? VQ_RS_alphaTestOn() : VQ_RS_alphaTestOff();
        VQ_RS_setAlphaRef(m_alphaRef);
        VQ_RS_setCullMode(m_cull);
        VQ_RS_setBlendMode(m_blend);
        m_lighting ? VQ_RS_lightingOn() : VQ_RS_lightingOff();
        VQ_RS_setFog(m_fog);
        // The back buffer is looked up at each call and not held, so m_texture stays null in that
        // case.
        VQ_RS_setTexture(0, m_isBackBuffer ? g_frame.backBuffer : m_texture.Get());
        VQ_RS_setTexAddressU(0, m_addressU);
        VQ_RS_setTexAddressV(0, m_addressV);
        VQ_RS_setTexBlend(0, m_isBackBuffer ? BACK_BUFFER_BLEND : VQ_TEX_BLEND_MODULATE);
        system.renderPriority = m_priority;
        setBits(system.flags, VQPE_SCREEN_UVS, m_isBackBuffer);
    }

private:
    static constexpr int32_t BACK_BUFFER_BLEND = 7;

    void ReadTexture(const INIFILE_LINE_DATA& items)
    {
        const char* name;
        if (!VQPE_getString(items, "TEXTURE:", &name))
            return;
        m_isBackBuffer = std::strcmp(name, "BACKBUFFER") == 0;
        if (!m_isBackBuffer)
            m_texture.Load(name);
    }

    void ReadContext(const INIFILE_LINE_DATA& items)
    {
        const char* name;
        if (!VQPE_getString(items, "CONTEXT:", &name))
            return;
        // An unknown name is logged and m_contextId keeps its 0.
        if (const VQ_CONTEXT* const context = VQ_CONTEXT_findByName(name))
            m_contextId = context->id;
        else
            items.Log("there is no render context '%s'", name);
    }

    static void ReadBit(const INIFILE_LINE_DATA& items, const char* keyword, bool& state)
    {
        int32_t number;
        // Only the lowest bit counts: 1 and 3 switch the state on, 0 and 2 switch it off.
        if (VQPE_getInt(items, keyword, &number))
            state = number & 1;
    }

    static void ReadAddress(const INIFILE_LINE_DATA& items, const char* presence, const char* keyword, uint32_t& mode)
    {
        const char* text;
        // The text itself is ignored, the keyword alone means clamp. The mode word is read
        // afterwards, so CLAMPUMODE:WRAP wins over CLAMPU:.
        if (VQPE_getString(items, presence, &text))
            mode = VQ_ADDRESS_CLAMP;
        VQPE_getWord(items, keyword, ADDRESS_WORDS, &mode);
    }

    uint32_t m_contextId = 0;
    TEXTURE_REFERENCE m_texture;
    bool m_isBackBuffer = false;
    bool m_zTest = true, m_zWrite = false, m_alphaTest = false, m_fog = false, m_lighting = false;
    uint8_t m_alphaRef = 128;
    int32_t m_priority = 256;
    uint32_t m_blend = VQ_BLEND_OFF, m_cull = VQ_CULL_CW;
    uint32_t m_addressU = VQ_ADDRESS_WRAP, m_addressV = VQ_ADDRESS_WRAP;
};

// Needs no particle streams, hence the 0. The true marks an output operator, which
// VQPE_operatorAdd keeps behind the others and in the order of adding.
constexpr VQPE_OPTYPE TYPES[] = {{"SETRENDERSTATES", 0, VQPE_make<STATE_SETTER>, true}};

}  // namespace

constinit const std::span<const VQPE_OPTYPE> VQPE_STATES = TYPES;
