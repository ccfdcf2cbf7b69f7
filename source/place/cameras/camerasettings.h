/// What "cameras.ini" and the sections "camera" of a level's "entities.ini" say of cameras.
///
///     [CAMERA overview]
///     source_mode     = fixed
///     source_position = 4, 2, 6
///     dest_mode       = target_entity
///     dest_type       = PLAYERS      ; or NPCS, FURNITURE, CCAR for vehicles
///     dest_object     = player1
///     viewport        = player1
///     use_default_springs = yes      ; or it does not follow him
///     enable          = yes          ; the last line: it makes the camera
#pragma once
#include "base/ini/ini.h"
#include "levels/entitylines.h"

/// For all cameras: the section "GLOBAL_CAMERA_SETTINGS".
struct CAMERA_GLOBALS {
    float fov = 65;  ///< Degrees.
    float nearClip = 0.5f, farClip = 380;
    float obstructionResponseSpring, obstructionResponseDamper;
    float unused[16];  ///< Older files set them.

    bool IsUsable() const { return fov > 0 && fov < 180 && nearClip > 0 && nearClip < farClip; }
};
extern CAMERA_GLOBALS g_cameraGlobals;
float CAMERA_getFovRadians();

enum class CAMERA_STRATEGY : int32_t { NONE, DEST_SIDE, MAINTAIN_LENGTH, ANGLE_BOUNCE = 4 };

/// One of its two points.
struct CAMERA_POINT_SETTINGS {
    int32_t kind;  ///< CAMERA_KIND
    int32_t isOffsetSpherical;
    float offset[3];  ///< x, y, z, or azimuth and polar in degrees and the radius.
    float position[3];
    float positionSpring, positionDamper, offsetSpring, offsetDamper;
    ENTITY_TEXT object, type, spline;
};

struct CAMERA_SETTINGS {
    ENTITY_TEXT name, viewport;
    int32_t isEnabled, usesDefaultSprings, isSniperCamera;
    CAMERA_STRATEGY strategy;
    int32_t controlMode;
    CAMERA_POINT_SETTINGS source, destination;
    float roll;  ///< Degrees.
    float forEditor[3];
};

/// Reads both files. Each camera is made as its line "enable" is read.
class CAMERA_READER : public INIFILE_READER
{
public:
    ~CAMERA_READER() override { CheckEnd(); }
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    enum class PART { OTHER, GLOBALS, CAMERA, MADE };
    void CheckEnd() const;

    PART m_part = PART::OTHER;
    CAMERA_SETTINGS m_settings;
};

void CAMERA_runCommand(INIFILE_LINE_DATA* line);  ///< camera ?
