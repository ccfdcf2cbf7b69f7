/// The four lights that shine on one model. At first they are the level's directional lights, or those of the model's
/// cell. Where point lights are near, the nearest take over those that the level allows, and give them back when the
/// model has left them. A flash takes the place of the last one for its short time.
#pragma once
#include "render/lights/lights.h"
#include "scenery/lights.h"

class CELL;
struct VQ_MODEL;

class MODEL_LIGHT_MANAGER
{
public:
    /// Where the model is, and what it is like there.
    struct PLACE {
        const CELL* cell;  ///< Null: none.
        VEC3 position;
        VEC3 vertexColour, diffuseColour;
        bool usesSecondSet, ignoresLocked;
    };

    MODEL_LIGHT_MANAGER();
    void Reset();  ///< For a new render model.
    void AddTo(VQ_MODEL* model);
    void RemoveFrom(VQ_MODEL* model);

    /// Chooses the lights and colours them. False when that has been done for this very place and nothing has changed.
    bool Update(const PLACE& place, float fadeTime);
    void AssignPointLights(const PLACE& place, bool immediate);  ///< The first step of it.
    void Touch() { m_isSteady = false; }                         ///< The next update does everything anew.

    /// Where the shadow falls: as the first level light shines, or the point lights in its place.
    VEC3 GetShadowDirection() const;

private:
    static constexpr int32_t NONE = -1, POINTS = MODEL_MAX_LIGHTS, FLASH = MODEL_MAX_LIGHTS;

    struct SLOT {
        int32_t index;  ///< 0 to 3: a directional light. From POINTS on: a point light of m_points. Or NONE.
        float weight;   ///< Below 1 while it fades.
        bool isFree, isFadingOut;
    };
    struct POINT_LIGHT {
        const MODEL_LIGHT_PNT* light;  ///< Null: none.
        float weight;
    };
    struct CANDIDATES {
        POINT_LIGHT lights[MODEL_MAX_LIGHTS];  ///< The strongest first.
        bool isPlaced[MODEL_MAX_LIGHTS];
    };
    struct LIT_FOR {
        PLACE place;
        uint32_t changes;
    };

    static CANDIDATES FindCandidates(const PLACE& place);
    static POINT_LIGHT FindFlash(const VEC3& position);
    uint32_t KeepPlaced(CANDIDATES& candidates, bool immediate);
    void PlaceNew(const POINT_LIGHT& point, uint32_t* freePoints, bool immediate);
    void GiveBackLevelLight(bool immediate);
    void Release(int32_t index, bool immediate);
    bool Take(int32_t index, bool immediate);
    void Fade(SLOT& slot, float time);

    bool IsLitFor(const PLACE& place) const;
    POINT_LIGHT FindPoint(const SLOT& slot) const;  ///< That has the slot. None: a level light has it.

    SLOT m_slots[MODEL_MAX_LIGHTS];
    VQ_DirectionalLight m_lights[MODEL_MAX_LIGHTS];
    int32_t m_borrowedCount;                     ///< Level lights whose place point lights have.
    POINT_LIGHT m_points[MODEL_MAX_LIGHTS + 1];  ///< The last one is the flash.
    bool m_isSteady;                             ///< Nothing fades, and no light has changed hands.
    LIT_FOR m_litFor;
};
