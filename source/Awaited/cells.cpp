// Cells and portals: not built yet, so levels are empty.
#include "Game/Engine/async.h"
#include "Game/Engine/cell.h"
#include "Game/Engine/cell_scene.h"
#include "Game/Engine/cell_section.h"
#include "Game/Engine/portal.h"

void CELL::OpenCommands() {}
// The one call here that is passed on; emptying it would leave the sections unopened.
void CELL::LevelOpen() { CELL_SECTION::LevelOpen(); }
void CELL::LevelClose() {}
void CELL::Update(float) {}
void CELL::ReleaseUnusedLights(bool) {}
void CELL::StreamOut() {}
// Loops over the cells run zero times. The finders below agree with this by returning null.
std::span<CELL> CELL::GetAll() { return {}; }
CELL* CELL::FindByNameHash(HASHNAME) { return nullptr; }
CELL* CELL::FindByPosition(const VEC3&) { return nullptr; }
bool CELL::ContainsPoint(const VEC3&) const { return false; }

void PORTAL::OpenCommands() {}

void CELL_SCENE::BeginFrame() {}
void CELL_SCENE::FindVisible(const VQ_Camera&, CELL*, CELL*) {}
void CELL_SCENE::ApplyVisibility() {}

// Load drops its request, so nothing is pending; false would keep a caller waiting for good.
bool ASync::IsIdle() { return true; }
void ASync::Load(CELL*) {}
void ASync::LoadSkybox(SKYBOX*) {}
void ASync::TakeOver() {}
