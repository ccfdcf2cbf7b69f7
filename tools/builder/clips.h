/// Clips: motions of people that run through key poses (pose.h), at 30 frames a second.
///
///     clip walk 30 frames loops travels 1.5   ; metres in the whole clip; straight ahead, or "1.5 90": to the left
///     0  contact                              ; a pose at a frame
///     8  passing
///     15 mirrored                             ; from here on all again, with left and right exchanged
///     stands left_foot 0 17                   ; it stays where it stepped, whatever the hips do
///     stands both                             ; all the time
///     steps left_foot 40 52  0.2 -0.1 30      ; but it is set anew from one key to the next: place, turn
///     breathes 2                              ; so often in the clip
///     event 9 hits                            ; steps make their own: left_step, right_step, hits, hits_end, headbutt
///     blow                                    ; joints may turn by more than 42 degrees in a frame
///
///     clip walk_pistol from walk              ; the same, and what the lines below change
///     arms pistol_low                         ; of this pose, all the time; "left_arm" and "right_arm" take one
///     add hips 0 0 -0.03  5                   ; these numbers, on top of all its poses
///     keep_chest 3 0 -30                      ; against the ground, however the hips swing
///     frames 40                               ; slower
///     stride 0.7                              ; shorter steps
///     aims -90                                ; what the right hand holds level is aimed to the right
///     turned 180                              ; all of it, and the way, too
///     heads 90 60                             ; goes to the left, with the hips turned 60 degrees, and looks ahead
///     clip back_from_left from look_left backwards
///     clip look_right from look_left exchanged
///
/// "file other.clips" reads the poses and clips of another text. The builder refuses what a body cannot do.
#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/builder/animation.h"
#include "tools/builder/lines.h"
#include "tools/builder/pose.h"

struct BUILD_CLIP {
    struct KEY {
        float frame;
        PERSON_POSE pose;
    };
    struct STAND {
        size_t side;  ///< 0: left.
        float from, to;
    };
    std::string name;
    float frames;
    bool loops = false, isBlow = false;
    VEC3 travel = {};
    float breaths = 0;
    std::vector<KEY> keys;
    std::vector<STAND> stands;
    std::vector<ANIMATION_EVENT> events;
};

class CLIP_LIBRARY
{
public:
    bool ReadBones(const std::filesystem::path& file) { return bones.Read(file); }
    bool ReadClips(const std::filesystem::path& file);
    const BUILD_CLIP* Find(const std::string& name) const;  ///< Null: there is none.

    PERSON_BONES bones;
    std::map<std::string, BUILD_CLIP> clips;

private:
    const char* ReadLine(const std::string& keyword, std::istringstream& values);
    const char* ReadPose(std::istringstream& values);
    const char* ReadClip(std::istringstream& values);
    const char* ReadCopy(std::istringstream& values);
    const char* ReadKey(float frame, std::istringstream& values);
    const char* ReadStand(std::istringstream& values);
    const char* ReadStep(std::istringstream& values);
    const char* ReadEvent(std::istringstream& values);
    const char* ReadChange(const std::string& keyword, std::istringstream& values);
    const char* ReadAddition(std::istringstream& values);
    const char* ReadArms(const std::string& keyword, std::istringstream& values);
    void FinishPose();

    std::map<std::string, PERSON_POSE> m_poses;
    PERSON_POSE* m_pose = nullptr;  ///< That the lines are about, or the clip.
    BUILD_CLIP* m_clip = nullptr;
};

/// A frame of a clip.
struct CLIP_MOMENT {
    PERSON_POSE pose;  ///< With hips and feet where they are in the world.
    PERSON_STANCE stance;
    POSE_MISS miss;
};
std::vector<CLIP_MOMENT> CLIP_getMoments(const PERSON_BONES& bones, const BUILD_CLIP& clip);  ///< A loop's end, too.
/// False, with a sentence that says why: no body moves like this.
bool CLIP_build(const PERSON_BONES& bones, const BUILD_CLIP& clip, BUILD_ANIMATION& animation);
