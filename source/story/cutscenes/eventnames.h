/// Every event that a cut scene's file can name; those that no table of events has do nothing. The builder finds
/// misspelt ones with this list.
#pragma once

constexpr const char* CUT_SCENE_EVENT_NAMES[] = {
    "GamePause", "GameResume", "GameResumeByButtons", "WaitForButtons", "StopAllSounds", "DebugText", "HolsterWeapons",
    "PSystemCreate", "UICreate", "ScreenFade", "PlayScaryPip", "PlayerPosition", "PlayerMoveTo", "PlayerFacePoint",
    "PlayerFaceCharacter", "PlayerPause", "PlayerResume", "PlayerDisableCombat", "PlayerAllowCombat", "PlayerMortal",
    "PlayerImmortal", "PlayerHealthReplenish", "PlayerInfiniteAmmo", "PlayerFiniteAmmo", "PlayerCover", "PlayerAnim",
    "PlayerDive", "PlayerCollisionOn", "PlayerCollisionOff", "playergunsreadyon", "playergunsreadyoff", "NPCPosition",
    "NPCMoveTo", "NPCFacePoint", "NPCFaceCharacter", "MoveToWayPoint", "TurnToWayPoint", "PositionAtWayPoint",
    "PlayVoiceOver", "PlayNPCSpeech", "PlaySound", "ActivateNPCGroup", "DisplayText", "CameraCutTo", "GameOver",
    "CameraTrack", "CameraMove", "CameraLookAt", "CameraZoom", "CameraSpline", "CameraSetState", "LightTrack",
    "LightMove", "LightSpline", "LightSetColour", "LightSetDirection", "LightFade", "LightSetState", "PlayerSetState",
    "PlayerHide", "PlayerShow", "NPCPause", "NPCResume", "NPCSetState", "NPCHide", "NPCShow", "ObjectCreate",
    "ObjectDestroy", "ObjectMove", "ObjectSetState", "ObjectHide", "ObjectShow", "VoiceOverPlay", "VoiceOverStop",
    "SubtitleShow", "SubtitleStop", "PlayerSetAnim", "NPCSetAnim", "PlayerMoveToPointRelative",
    "NPCMoveToPointRelative", "KillPlayer", "SectionReset",
};
