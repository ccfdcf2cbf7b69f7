/// All animations of the game, from "chars/anim_db.ini": a line each, and its place in the file is the animation's
/// number. Some belong to everybody, others to classes that a level loads.
#pragma once
#include <cstdint>

#include "base/containers/hashname.h"
#include "base/maths/maths.h"

class anm_FileController;
struct DATABASE_ASSET;
struct MORPH_MAP;

enum ANIM_DB_FLAG : uint32_t {
    ANIM_DB_LOOP = 1,
    ANIM_DB_CRIBS = 2,  ///< Starts without a blend.
    ANIM_DB_STORE_MATRIX = 4,
    ANIM_DB_ANGLE_HALT = 8,  ///< Doesn't run by itself: ANIM_LAYER::targetFrame.
    ANIM_DB_FRAME_HALT = 0x10,
    ANIM_DB_WAIT = 0x20,      ///< What comes next waits for its end.
    ANIM_DB_ABSOLUTE = 0x40,  ///< Doesn't move the figure.
    ANIM_DB_ZERO = 0x80,
    ANIM_DB_REACTION = 0x100,  ///< This and the stances are for NPCs.
    ANIM_DB_STANCE_BENT = 0x200,
    ANIM_DB_STANCE_KNEEL = 0x400,
    ANIM_DB_STANCE_PRONE = 0x800
};

struct ANIM_DB_ENTRY {
    HASHNAME label;
    uint32_t flags;  ///< ANIM_DB_FLAG
    float speed;
    VEC3 orientation;
    int32_t orientationMode;
    const MORPH_MAP* morphMap;  ///< Null: it has none.
    anm_FileController* file;   ///< Null: not loaded, or there is no such file.
};

void ANIM_DB_Open();
void ANIM_DB_Close();
void ANIM_DB_LevelOpen();
void ANIM_DB_Load();  ///< What everybody needs; LevelOpen does it, too.
void ANIM_DB_LevelClose();
int32_t ANIM_DB_LoadClass(const char* name);  ///< Returns the number behind the class's last animation.

int32_t ANIM_DB_findLabel(const char* label);  ///< -1, with a log line: there is none.
int32_t ANIM_DB_findIndex(HASHNAME label);     ///< The same, silently.
const ANIM_DB_ENTRY* ANIM_DB_getEntry(int32_t animation);
float ANIM_DB_getLength(int32_t animation);  ///< In frames; 1 for what is not there.

/// Files that are not in the list: where ANIM_LoadFile looks first.
void ANIM_SetFolder(const char* folder);
DATABASE_ASSET* ANIM_LoadFile(const char* name);  ///< Without extension. Null, with a log line: there is none.
