/// The points between which people walk, joined by links that go one way. A node belongs to a set, and each man uses one
/// set. Some nodes are covers (cover.h). Who walks to a node claims it in each frame, and others go round it.
///
///     [navnode w_01]
///     set   = wharf
///     pos   = 4 2 0
///     link1 = w_02                ; back again only if w_02 says so, too
///
/// Made with the level, on the loading thread; main thread afterwards. The game's clock is the time of all claims.
#pragma once
#include <memory>
#include <string>

#include "levels/entitylines.h"
#include "navigation/cover.h"
#include "world/entity.h"

struct NAVNODE_LINES {
    static constexpr uint32_t LINKS = 4;
    static const INIFILE_KEYWORD KEYS[];

    ENTITY_TEXT name;
    ENTITY_TEXT set;
    VEC3 position;
    struct {
        HASHNAME target;
        int32_t line;  ///< Of the file.
    } links[LINKS];
    uint32_t linkCount;
    NAVCOVER_LINES cover;
};

class NAVNODE : public CELLENTITY
{
public:
    struct LINK {
        HASHNAME name;
        float cost = 0;
        NAVNODE* target = nullptr;  ///< Null: no link, or there is no such node.
        int32_t line = 0;           ///< Of the level's file.
    };

    static void LevelOpen();
    static void LevelClose();
    static void Create(const NAVNODE_LINES& lines);
    static void BuildGraph();  ///< Once all nodes are there.

    static NAVNODE* Find(HASHNAME name);
    static uint32_t GetLostCount();  ///< When it changes, whoever keeps ways and nodes forgets them all.
    static bool SetExists(HASHNAME set);
    static NAVNODE* FindInSet(HASHNAME set, HASHNAME name);
    static NAVNODE* FindNearest(HASHNAME set, const VEC3& point);
    static NAVNODE* FindNearestFree(HASHNAME set, const VEC3& point, float beyondSq = -1);
    /// Height counts more: a node in the next storey is farther than one in the next room.
    float GetDistanceSq(const VEC3& point) const;

    NAVNODE(ENTITY_MANAGER& manager, const NAVNODE_LINES& lines);
    ~NAVNODE() override;
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return position; }
    void PlaceByEditor(const VEC3& itsPosition) override { position = itsPosition; }

    void Claim();
    void Release();
    bool IsFree() const;  ///< Nobody is coming, and nobody has taken its cover.
    bool IsCoverFree() const;
    void ClaimCover();    ///< If it is one.
    void ReleaseCover();  ///< The same.

    // ---- For the editor; links and costs follow with ResolveLinks ----
    static void ResolveLinks();
    void SetPosition(const VEC3& itsPosition) { position = itsPosition; }
    void SetSet(const std::string& itsName);
    bool SetPositionAndCover(const VEC3& itsPosition, const NAVCOVER_LINES& lines);  ///< False: it is no cover.
    bool AddLink(const NAVNODE& target);  ///< False: its four links are used.
    static void LinkBoth(NAVNODE& a, NAVNODE& b) { a.AddLink(b), b.AddLink(a); }

    HASHNAME set;
    std::string setName;
    VEC3 position;
    std::unique_ptr<NAVCOVER> cover;  ///< Null: it is none.
    LINK links[NAVNODE_LINES::LINKS];

private:
    void JoinSet();
    void LeaveSet();
    static void ConsoleCommand(INIFILE_LINE_DATA* line);

    friend class NAVPATH;
    float m_claimTime;
    // Of the last search that came here.
    uint32_t m_search = 0;
    float m_cost, m_total;  ///< From the start; and on to the goal, if the way were straight.
    NAVNODE *m_parent, *m_nextOpen;

    float m_spin = 0;
};
