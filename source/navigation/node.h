/// Stands in for the points between which people walk: there are none.
#pragma once
#include "levels/entitylines.h"
#include "world/entity.h"

class NAVNODE_ENTITY;

class NAVNODE
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
    static void BuildGraph() {}  ///< Once all nodes are there.
    static NAVNODE_ENTITY* Create(const NAVNODE_LINES&) { return nullptr; }

    // ---- For the editor; links and paths follow with ResolveLinks ----
    static void ResolveLinks() {}
    void SetPosition(const VEC3& itsPosition) { position = itsPosition; }
    bool SetPositionAndCover(const VEC3&, const NAVCOVER_LINES&) { return false; }  ///< False: it is no cover.
    bool AddLink(const NAVNODE&) { return false; }  ///< One way. False: its four links are used.
    static void LinkBoth(NAVNODE& a, NAVNODE& b) { a.AddLink(b), b.AddLink(a); }

    VEC3 position = {};
    NAVNODE_ENTITY* entity = nullptr;
};

class NAVNODE_ENTITY : public CELLENTITY
{
public:
    static NAVNODE_ENTITY* Find(HASHNAME /*name*/) { return nullptr; }

    using CELLENTITY::CELLENTITY;
    void Update(float) override {}
    VEC3 GetPosition() const override { return node.position; }

    NAVNODE node;
};
