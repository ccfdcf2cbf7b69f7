/// The sounds of the game. A sound is a cue of a bank, played at a place in the room or plain stereo; its handle steers
/// it while it lasts. A thread of its own keeps the sounds going.
/// Life cycle: SOUND_SetEnabled, SOUND_Initialise, then banks and sounds, then SOUND_ShutDown.
/// While sound is off, every call returns at once with its "nothing".
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

struct SOUND_BANK;

constexpr uint32_t SOUND_NONE = 0xFFFFFFFF, SOUND_ALL = 0xFFFFFFFE;  ///< In place of a handle.

void SOUND_SetEnabled(bool on);
int32_t SOUND_Initialise(uint32_t poolSize);  ///< Below 0 when there is no sound.
void SOUND_ShutDown();

/// Paths have no extension: "NAME.wsb" and "NAME.wwb" belong together. Null when either is missing or damaged; a bank
/// that is loaded already is returned again.
SOUND_BANK* SOUND_LoadBank(const char* path);
SOUND_BANK* SOUND_LoadStreamedBank(const char* path);  ///< The waves stay in the file until they are played.
void SOUND_UnloadBank(SOUND_BANK* bank);
SOUND_BANK* SOUND_FindBankByName(const char* name);  ///< Names are in exact case.
SOUND_BANK* SOUND_FindBank(const char* name);        ///< Does not complain about a missing one.
int32_t SOUND_GetIndexFromName(const SOUND_BANK* bank, const char* cueName);  ///< -1: not in the bank.

/// With `follow` the sound moves with the position, which must then outlive it.
uint32_t SOUND_Play3DSound(SOUND_BANK* bank, int32_t cue, const VEC3* position, bool follow);
uint32_t SOUND_PlayStereoSound(SOUND_BANK* bank, int32_t cue);
uint32_t SOUND_SetPosition(uint32_t handle, const VEC3* position);  ///< The handle, or SOUND_NONE.
void SOUND_StopSound(uint32_t handle);                              ///< With the sound's fade.
void SOUND_StopSoundImmediate(uint32_t handle);
void SOUND_PauseIndividualSound(uint32_t handle);
void SOUND_ResumeIndividualSound(uint32_t handle);
void SOUND_PauseAllSound();
void SOUND_ResumeAllSound();  ///< Not those that were paused singly.
void SOUND_RandomizePitch(uint32_t handle);
uint32_t SOUND_GetCurrentSample(uint32_t handle);  ///< 0 when the sound has ended, else the sample heard now, plus 1.
bool SOUND_IsCategoryPlaying(uint32_t category);

int32_t SOUND_SetCategoryVolume(uint32_t category,
                                int32_t percent);  ///< 255: all categories. Returns the percent used.
void SOUND_SetFrequencyScale(float scale);         ///< Of all sounds that play now.
void SOUND_SetListener(const VEC3* position, const VEC3* top, const VEC3* front);
void SOUND_SetListenerFromCamera(const MTX* camera);
int32_t SOUND_GetReverbIndexFromName(const char* name);
void SOUND_SetReverb(int32_t index);  ///< Only remembered.
