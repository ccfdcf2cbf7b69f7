/// A loaded model of furniture, shared by all its pieces: what is seen, its shapes and marked places. "crate" is a base
/// model; "crate1", "crate2" and so on, if its kind lists such frames, show how it looks when it is damaged.
///
///     FURNITURE_MODEL* crate = FURNITURE_MODEL::FindOrLoad("crate");      // null: the level has none
///
/// Main thread; while a level opens, the thread that loads it.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "furniture/furniture_def.h"
#include "world/cell.h"

struct VQ_MODEL;

struct FURNITURE_MODEL {
    static constexpr size_t NAME_SIZE = 32;
    struct SEAT { VEC3 position, angles; };  ///< Radians.

    static void Open();
    static void Close();
    static FURNITURE_MODEL* FindByName(const char* name);
    /// Loads a base model with its frames when it is not there yet. Null: there are no such files.
    static FURNITURE_MODEL* FindOrLoad(const char* name);
    static int32_t GetCount();
    static void FreeUnusedFrameModels();  ///< Base models with their frames, when no piece shows them.
    static void DumpAll();
    /// Where the files of a model lie, without extension: its own first, then those of its frames. For any thread.
    static std::vector<std::string> FindFiles(const char* name);

    FURNITURE_MODEL(const char* itsName, const FURNITURE_DEF& itsDefinition);
    ~FURNITURE_MODEL();
    FURNITURE_MODEL(const FURNITURE_MODEL&) = delete;
    FURNITURE_MODEL& operator=(const FURNITURE_MODEL&) = delete;

    bool LoadModel(const char* path);
    void MakeBounds();  ///< From its shapes.
    int32_t GetDamageFrame(float damage) const { return definition.GetDamageFrame(damage, base->frameCount); }

    HASHNAME nameHash;
    char name[NAME_SIZE];
    const FURNITURE_DEF& definition;
    VQ_MODEL* original = nullptr;  ///< What pieces show instances of.
    VEC3 centreOfGravity = {};
    std::vector<CELL_PRIMITIVE> shapes;  ///< Around the centre of gravity.
    std::unique_ptr<CBox> bounds;        ///< Round two and more.

    // ---- Of a base model: its frames, the first of which is itself ----
    FURNITURE_MODEL* base = this;
    FURNITURE_MODEL* frames[FURNITURE_MAX_DAMAGE_FRAMES] = {this};
    int32_t frameCount = 1;
    int32_t pieces = 0;  ///< That show one of them.

    // ---- Marked places ----
    VEC3 pickupOffset, pickupRotation;      ///< In the holder's hand; radians.
    VEC3 firePoint = {}, ejectPoint = {};   ///< Of weapons.
    SEAT seats[5] = {};                     ///< Of cars: driver, front, back left, back right, back.
    bool hasSeat[5] = {};

private:
    void ReadPoints(const class COLLISPRIM_FILE& file);
};
