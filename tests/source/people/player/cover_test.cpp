/*
 * Plays the cover moves through simulated keys and mouse, and measures what comes of them: his
 * place, his clips, his bones, his gun and the camera. A test usually sets him before a wall whose
 * place is known, turns the orbit the same way and lets some frames pass, then taps COVER and
 * waits until he has arrived. COVER and ZOOM both work as switches, so a loop has to tap them
 * again before its next case, or that case would begin in the wrong state. Times are generous
 * where only the end counts, and frames are stepped singly where a short slip in between must be
 * caught.
 */
#include <cmath>

#include "animation/clips.h"
#include "base/maths/angles.h"
#include "base/memory/pools.h"
#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "tests/support/player_test.h"
#include "weapons/arsenal.h"

namespace {

using enum CONTROL_ACTION;

/// Before the well, which is 0.8 m high: its wall stands at y = 4.
class CoverTest : public PlayerTest
{
protected:
    // Sets him the given distance before the well, facing it: 0.6 puts him at y = 3.4. He is not
    // yet in cover afterwards; the tests tap COVER themselves.
    void Begin(float distance)
    {
        GetPlayer().SetPosition({-4.3f, 4 - distance, 1}, 180);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        Step(0.3f);
        for (int i = 0; i < 40; ++i) {  // he looks at the foot of the wall
            const CAMERA& camera = *CAMERAS::GetPlayerCamera();
            const VEC3 way = VEC3{-4.3f, 4, 0.4f} - camera.GetPosition();
            // Rows 0 and 1 of the camera's matrix are its side and up axes, so the products tell
            // how far the target lies off the line of sight. The view closes in over the frames as
            // this error shrinks. The cast cuts off fractions, so an error below 1/40 = 0.025 m
            // moves the mouse no more.
            MoveMouse(static_cast<int32_t>(-dot(way, MTX_getRow(camera.GetMatrix(), 0)) * 40),
                      static_cast<int32_t>(-dot(way, MTX_getRow(camera.GetMatrix(), 1)) * 40));
            StepFrame();
        }
    }
    // Holds only for the well, whose wall is at y = 4. At the wall he stands about 0.4 from it.
    static float GetGap() { return 4 - GetPlayer().GetPosition().y; }
};

TEST_F(CoverTest, HisBackIsAtTheWallWithinTwoSeconds)
{
    // From near and far alike he gets the same two seconds, so the longest way sets the pace he
    // must keep.
    for (const float distance : {0.6f, 1.2f, 2.5f, 3.8f}) {
        Begin(distance);
        Tap(COVER);
        EXPECT_TRUE(GetPlayer().IsBehindCover()) << distance;
        Step(2);
        EXPECT_NEAR(GetGap(), 0.4f, 0.1f) << distance;
        // He came with heading 180, so 0 means that he has turned his back to the wall.
        EXPECT_LT(ANGLE_difference(GetPlayer().GetHeading(), 0), 2) << "he looks away from the wall";
        Tap(COVER);
        EXPECT_FALSE(GetPlayer().IsBehindCover());
    }
}

/// By the key, in the open, and when he dies.
TEST_F(CoverTest, LeavesTheWall)
{
    const auto hide = [this] {
        Begin(0.6f);
        Tap(COVER);
        Step(1);
        EXPECT_TRUE(GetPlayer().IsBehindCover());
    };
    hide();
    Tap(COVER);
    EXPECT_FALSE(GetPlayer().IsBehindCover());
    hide();
    // No frame passes between this move and the checks, so being set elsewhere must itself end the
    // cover and the crouch.
    GetPlayer().SetPosition({5.5f, 1.5f, 1});
    EXPECT_FALSE(GetPlayer().IsBehindCover());
    EXPECT_FALSE(GetPlayer().IsCrouched());
    hide();
    Step(5.1f);  // who has just come takes no damage
    GetPlayer().TakeDamage(1000);
    Step(0.1f);
    // Called directly, without the key, since entering must be refused to one who is down whoever
    // asks for it.
    EXPECT_FALSE(GetPlayer().EnterCover()) << "a script's";
    EXPECT_EQ(GetPlayer().GetMode(), PLAYER_MODE::DOWN);
}

/// With a long gun he leans and slides in another way, also when he changes to it there.
TEST_F(CoverTest, ALongGunHasItsOwnClips)
{
    const ANIM_LAYERED& figure = *GetPlayer().GetAnimation();
    GetPlayer().GetArsenal()->AddWeapon("mossberg"_name, {.spare = 8, .rounds = AMMUNITION::FULL_CLIP});
    Tap(WEAPON_1);
    GetPlayer().SetPosition({-16, 8, 1}, 90);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(90);
    Step(0.7f);
    Tap(COVER);
    Step(2);
    // Either clip will do, because two seconds may end while he still turns or when he already
    // settles.
    EXPECT_TRUE(figure.IsPlayingAnim(CLIP::COVER_ARRIVAL_TURN) || figure.IsPlayingAnim(CLIP::COVER_SETTLE)) << "he waits";
    Hold(LEFT);
    // A short slide is enough to make him face left, and he must keep to that side when the key is
    // up.
    Step(0.3f);
    Release(LEFT);
    Step(0.5f);
    EXPECT_TRUE(figure.IsPlayingAnim(CLIP::COVER_IDLE_LEFT));
    Tap(WEAPON_2);
    Step(0.3f);
    EXPECT_TRUE(figure.IsPlayingAnim(CLIP::COVER_IDLE_LEFT_LONG));
    Hold(LEFT);
    Step(0.2f);
    EXPECT_TRUE(figure.IsPlayingAnim(CLIP::COVER_MOVE_LEFT_LONG));
    // Remembered because the change of gun swaps the clip in the middle of a slide. The new clip
    // has to go on from this frame; one begun anew would show a lower number.
    const float frame = figure.GetFrame();
    Tap(WEAPON_1);
    EXPECT_TRUE(figure.IsPlayingAnim(CLIP::COVER_MOVE_LEFT));
    EXPECT_GE(figure.GetFrame(), frame) << "he misses no step";
}

/// At the wall's end the eye goes far aside, but not so far that he leaves the picture.
TEST_F(CoverTest, StaysInThePictureAtTheEnd)
{
    for (const CONTROL_ACTION key : {LEFT, RIGHT}) {
        GetPlayer().SetPosition({-16, 8, 1}, 90);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(90);
        Step(0.7f);
        Tap(COVER);
        Step(2);
        Hold(key);
        Step(5);
        Release(key);
        Step(2);
        const MTX& view = CAMERAS::GetPlayerCamera()->GetMatrix();
        const VEC3 way = GetPlayer().GetPosition() - CAMERAS::GetPlayerCamera()->GetPosition();
        // How far he is from the middle of the picture, measured along the camera's side axis. The
        // sign is dropped, as the two ends of the wall put him on opposite sides.
        const float aside = std::abs(dot(way, MTX_getRow(view, 0)));
        EXPECT_NEAR(aside, 1.5f, 0.1f);
        // Row 2 is the line of sight, so this compares his angle off the middle with half the
        // field of view. At 1.5 m aside and 3 m deep, for example, it would be about 27 degrees.
        EXPECT_LT(std::atan2(aside, dot(way, MTX_getRow(view, 2))), CAMERA_getFovRadians() / 2);
        Tap(COVER);
        Step(1);
    }
}

/// Who aims no longer is soon where he was.
TEST_F(CoverTest, ComesBackAtOnce)
{
    GetPlayer().SetPosition({-27.5f, 7, 1}, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    Step(0.7f);
    Tap(COVER);
    Step(2);
    Hold(RIGHT);
    Step(5);
    Release(RIGHT);
    // The place at the wall's end, taken before he aims. With heading 180 his right is toward +x,
    // so leaning out must raise x and coming back must lower it again.
    const VEC3 home = GetPlayer().GetPosition();
    Tap(ZOOM);
    Step(1);
    EXPECT_GT(GetPlayer().GetPosition().x - home.x, 0.4f);
    Tap(ZOOM);
    Step(0.7f);
    EXPECT_LT(GetPlayer().GetPosition().x - home.x, 0.15f);
}

/// However short it is. Those that come before he is up are one.
TEST_F(CoverTest, AClickIsAShot)
{
    const auto getRounds = [] { return GetPlayer().GetArsenal()->GetCurrentRounds(Arsenal::RIGHT); };
    Begin(1.2f);
    Tap(COVER);
    Step(2);
    for (const int32_t clicks : {1, 3}) {
        const int32_t rounds = getRounds();
        // The clicks are 0.1 s apart, so three of them fall within 0.3 s, while he is still
        // rising, and must cost one round, not three.
        for (int32_t i = 0; i < clicks; ++i, Step(0.1f))
            Tap(ATTACK);
        // Long enough to rise, fire and sink, so that the next count starts from a man who is
        // down.
        Step(3);
        EXPECT_EQ(rounds - getRounds(), 1) << clicks;
        EXPECT_FALSE(GetPlayer().IsAiming()) << "and he is down again";
    }
}

/// Nor does the hand with the gun leap about meanwhile.
TEST_F(CoverTest, AShotDoesNotFlingHisArm)
{
    // The farthest the hand may go in one frame, in metres. Quick moves pass; a jump from one pose
    // to another does not.
    constexpr float FARTHEST = 0.4f;
    Begin(1.2f);
    Tap(COVER);
    Step(2);
    const auto findHand = [] { return GetPlayer().GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_HAND); };
    VEC3 last = findHand();
    Hold(ATTACK);
    // The key is down for 60 frames and up for 60, so both the rising with the shots and the
    // sinking afterwards are watched.
    for (int frame = 0; frame < 120; ++frame) {
        if (frame == 60)
            Release(ATTACK);
        StepFrame();
        const VEC3 now = findHand(), way = now - last;
        EXPECT_LT(VEC3_length(&way), FARTHEST) << "frame " << frame;
        last = now;
    }
}

/// What he began to load on his way to the wall is in the gun there; and while he slides he takes the gun up and lets it sink.
TEST_F(CoverTest, DoesTwoThingsAtOnce)
{
    // Numbers of the clips on the figure's base layer, for sliding with the gun down and with the
    // gun up.
    constexpr int32_t SLIDES = 80, SLIDES_AIMING = 76;
    const ANIM_LAYERED& figure = *GetPlayer().GetAnimation();
    const Arsenal& arsenal = *GetPlayer().GetArsenal();
    const int32_t rounds = arsenal.GetCurrentRounds(Arsenal::RIGHT);
    GetPlayer().SetPosition({-16, 8, 1}, 90);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(90);
    Step(0.3f);
    // One shot first, or there would be nothing to load and the count below would prove nothing.
    Tap(ATTACK);
    Step(1);
    EXPECT_LT(arsenal.GetCurrentRounds(Arsenal::RIGHT), rounds);
    Tap(RELOAD);
    Step(0.2f);
    // Only 0.2 s after he began to load, so that the walk to the wall falls into the loading and
    // must not break it off.
    Tap(COVER);
    Step(2.5f);
    EXPECT_EQ(arsenal.GetCurrentRounds(Arsenal::RIGHT), rounds);
    Hold(LEFT);
    Step(0.1f);
    // The tap at the end of a pass prepares the next: he slides, takes aim, slides aiming, lets
    // the gun sink and slides as before. LEFT stays down throughout.
    for (const int32_t clip : {SLIDES, SLIDES_AIMING, SLIDES}) {
        const VEC3 place = GetPlayer().GetPosition();
        Step(0.2f);
        EXPECT_EQ(figure.base.GetCurrent(), clip);
        const VEC3 way = GetPlayer().GetPosition() - place;
        // At least 0.04 m in 0.2 s shows that he goes on moving while the gun goes up or down, and
        // that not only the clip has changed.
        EXPECT_GT(VEC3_length(&way), 0.04f) << clip;
        Tap(ZOOM);
    }
}

// The same player with a pad as his input device.
class PadCoverTest : public PlayerTest
{
protected:
    PadCoverTest() : PlayerTest("places/test", Device::PAD) {}
};

/// Who crouches under fire doesn't stand up on his way to a low wall, nor when he leaves it.
TEST_F(PadCoverTest, StaysLow)
{
    constexpr float HIGHEST = 1.45f;
    // Tapped once, before the loop: the second distance relies on his still being crouched when he
    // has left the wall the first time.
    Tap(CROUCH);
    for (const float distance : {1.2f, 3.0f}) {
        GetPlayer().SetPosition({-4.3f, 4 - distance, 1}, 180);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
        LookAt({-4.3f, 4, 0.4f});
        float highest = 0;
        // Keeps the highest place of his head over all the frames it steps, so that standing up
        // for a moment is noticed even if he is low again at the end.
        const auto watch = [&](float seconds) {
            for (; seconds > 0; seconds -= frameTime) {
                StepFrame();
                highest = std::max(highest, GetPlayer().GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD).z);
            }
        };
        Tap(COVER);
        ASSERT_TRUE(GetPlayer().IsBehindCover());
        watch(2);
        EXPECT_NEAR(4 - GetPlayer().GetPosition().y, 0.4f, 0.1f);
        Tap(COVER);
        watch(1);
        EXPECT_TRUE(GetPlayer().IsCrouched());
        EXPECT_LT(highest, HIGHEST) << distance;
    }
}

// Both things he does at a low wall, one after the other: he must get a shot off within 0.7 s of
// the key and be back at the wall later, then slide right and stop at the end without losing his
// cover.
TEST_F(CoverTest, RisesToFireAndSlidesToTheEnd)
{
    Begin(2);
    Tap(COVER);
    Step(2);
    const Arsenal& arsenal = *GetPlayer().GetArsenal();
    const int32_t rounds = arsenal.GetCurrentRounds(Arsenal::RIGHT);
    Hold(ATTACK);
    EXPECT_TRUE(StepUntil(0.7f, [&] { return arsenal.GetCurrentRounds(Arsenal::RIGHT) < rounds; }));
    Release(ATTACK);
    Step(2);
    EXPECT_TRUE(GetPlayer().IsBehindCover());
    EXPECT_NEAR(GetGap(), 0.4f, 0.12f);

    Hold(RIGHT);
    Step(4);
    Release(RIGHT);
    EXPECT_TRUE(GetPlayer().IsBehindCover());
    // He began at -4.3, so this shows that he has moved at all; the next line allows him 0.2 m
    // past the end.
    EXPECT_GT(GetPlayer().GetPosition().x, -4.2f);
    EXPECT_LT(GetPlayer().GetPosition().x, -3.4f) << "the wall ends at -3.6";
}

/// Soon after he aims nothing stands between his muzzle and what he aims at: over a low wall, and round the ends of
/// all. The view shows it before he leans out, and goes on following him.
TEST_F(CoverTest, AimsPastTheWall)
{
    enum WHERE { OVER, LEFT_END, RIGHT_END };
    const struct { const char* name; VEC3 start; float heading; WHERE where; } cases[] = {
        {"a well of 0.8 m", {-4.3f, 2.5f, 1}, 180, OVER},
        {"a wall of 1.2 m", {-16, 8, 1}, 90, OVER},
        {"a wall of 1.2 m", {-16, 8, 1}, 90, LEFT_END},
        {"a wall of 1.2 m", {-16, 8, 1}, 90, RIGHT_END},
        {"a plate of 2.4 m", {-27.5f, 7, 1}, 180, LEFT_END},
        {"a plate of 2.4 m", {-27.5f, 7, 1}, 180, RIGHT_END},
    };
    // The line stops 2 % short, or the surface he aims at would itself count as an obstacle. With
    // a target 10 m away the last 0.2 m are not looked at.
    const auto isOpen = [this](const VEC3& from, const VEC3& to) {
        return COLLIS_isClear(from, from + (to - from) * 0.98f, GetPlayer().cell, SEEN_BY_ALL);
    };
    for (const auto& [name, start, heading, where] : cases) {
        SCOPED_TRACE(std::string(name) + (where == OVER ? "" : where == LEFT_END ? ", left end" : ", right end"));
        GetPlayer().SetPosition(start, heading);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
        Step(0.7f);
        Tap(COVER);
        Step(2);
        ASSERT_TRUE(GetPlayer().IsBehindCover());
        // For OVER this value is not used, as he stays where he arrived.
        const CONTROL_ACTION way = where == LEFT_END ? LEFT : RIGHT;
        if (where != OVER) {
            Hold(way);
            Step(5);
            Release(way);
            Step(0.3f);
        }
        // Taken after the slide, so the way back is measured from the place where he began to aim.
        const VEC3 home = GetPlayer().GetPosition();
        Tap(ZOOM);
        Step(0.8f);
        VEC3 target;
        TARGET_getAimPoint(&target, 0, 0);
        const VEC3 muzzle = GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT)->GetFirePoint();
        EXPECT_TRUE(isOpen(muzzle, target));
        const VEC3 reach = target - muzzle;
        // A clear line alone is not enough: if the aim point lay on his own wall, the short way to
        // it would be clear as well. The distance rules that out.
        EXPECT_GT(VEC3_length(&reach), 1.4f) << "he aims at the wall";
        Tap(ZOOM);
        Step(0.7f);
        const VEC3 back = GetPlayer().GetPosition() - home;
        // Height is left out; only where he stands on the ground matters.
        EXPECT_LT(std::hypot(back.x, back.y), 0.1f) << "where he stood before";
        Tap(COVER);
        Step(0.5f);
    }
}

/// Nothing of his own cover stops a shot: no edge, nothing that lies on it, and no corner beside him.
TEST_F(CoverTest, HitsWhomTheCrosshairIsOn)
{
    // COVER in place of a direction means that he does not slide and fires over the top. The last
    // word is where the man stands, at 10 in y behind the well or at -23 in x behind the wall.
    const struct { const char* name; VEC3 start; float heading; CONTROL_ACTION way; const char* man; } cases[] = {
        {"over an hourglass on a well", {-4.3f, 2.5f, 1}, 180, COVER, "-4.3 10 0"},
        {"over a wall of 1.2 m", {-16, 8, 1}, 90, COVER, "-23 8 0"},
        {"past its left end", {-16, 8, 1}, 90, LEFT, "-23 6 0"},
        {"past its left end, at who is behind it", {-16, 8, 1}, 90, LEFT, "-23 8 0"},
        {"past its right end", {-16, 8, 1}, 90, RIGHT, "-23 9 0"},
    };
    for (const char* weapon : {"Beretta", "mossberg", "sniper"}) {
        // Taken away before it is given, so that he has it with a full clip, whatever he carried
        // before.
        GetPlayer().GetArsenal()->Remove(HASHNAME(weapon));
        GetPlayer().GetArsenal()->AddWeapon(HASHNAME(weapon), {.rounds = AMMUNITION::FULL_CLIP});
    }
    for (const CONTROL_ACTION weapon : {WEAPON_1, WEAPON_2, WEAPON_3})
        for (const auto& [name, start, heading, way, place] : cases) {
            SCOPED_TRACE(testing::Message() << name << ", weapon " << static_cast<int32_t>(weapon) - static_cast<int32_t>(WEAPON_1));
            // A new man for each case, with 100 health, so that any loss shows a hit. He stands
            // still in a looping clip, and the shot has no moving target to miss.
            NPC_INIT::CreateFromIni(std::string("[npc man]\nmodel = guard\nvisible = on\ntake_damage = on\nhealth = 100\n"
                                                "affiliation = enemy\nstate = state_anim loop STAND\npos = ") + place + "\n");
            GetPlayer().SetPosition(start, heading);
            CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
            Tap(weapon);
            Step(0.7f);
            Tap(COVER);
            Step(2);
            ASSERT_TRUE(GetPlayer().IsBehindCover());
            if (way != COVER) {
                Hold(way);
                Step(5);
                Release(way);
            }
            Tap(ZOOM);
            Step(1);
            // The sight is set only now, after he has leaned out, because his place and the
            // camera's have changed by then.
            LookAt(NPC::Find("man"_name)->GetPosition() + VEC3{0, 0, 0.3f});
            Tap(ATTACK);
            Step(0.5f);
            // Looked up again, since the shot may have killed him and he may be gone. No man at
            // all counts as a hit.
            NPC* const man = NPC::Find("man"_name);
            EXPECT_TRUE(!man || man->health < 100);
            // A survivor must go as well, or the next case would have two men of the same name and
            // might look at the wrong one.
            if (man)
                man->ApplyDamage(1000);
            Step(1);
            Tap(ZOOM);
            Step(0.7f);
            Tap(COVER);
            Step(0.5f);
        }
}

// The height of the muzzle while he first aims is the measure. Over four shots, 12 frames apart,
// it may drop by no more than 0.1 m, so he must not sink behind the wall between them.
TEST_F(CoverTest, TheGunStaysUpBetweenShots)
{
    const auto getHeight = [] { return GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT)->GetFirePoint().z; };
    Begin(0.6f);
    Tap(COVER);
    Step(2);
    Tap(ZOOM);
    Step(1);
    const float aimed = getHeight();
    for (int shot = 0; shot < 4; ++shot) {
        Tap(ATTACK);
        for (int frame = 0; frame < 12; ++frame) {
            StepFrame();
            EXPECT_GT(getHeight(), aimed - 0.1f) << "shot " << shot << ", frame " << frame;
        }
    }
}

/// Though his figure looks away from the wall.
TEST_F(CoverTest, ThePistolRisesAndSinksWithHisAim)
{
    // Degrees above the horizon: a way of 1 m along and 1 m up gives 45, one that goes down a
    // negative number.
    const auto getPitch = [](const VEC3& way) { return std::atan2(way.z, std::hypot(way.x, way.y)) * TO_DEGREES; };
    Begin(0.6f);
    Tap(COVER);
    Step(2);
    Tap(ZOOM);
    Step(1);
    for (const float height : {0.0f, 1.5f, 4.0f}) {
        const VEC3 target = {-4.3f, 10, height};
        LookAt(target);
        Step(0.5f);
        const FURNITURE& pistol = *GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT);
        // The barrel points against row 1 of the model's matrix, hence the change of sign.
        const VEC3 barrel = MTX_getRow(pistol.GetMatrix(), 1) * -1;
        // The wanted pitch is reckoned from the muzzle and not from the eye, since the two stand
        // at different heights. Four degrees are allowed.
        EXPECT_NEAR(getPitch(barrel), getPitch(target - pistol.GetFirePoint()), 4) << height;
    }
}

/// Behind a long gun his trunk bends, but no longer when he sinks back after a shot.
TEST_F(CoverTest, ALongGunAimedHighDoesNotBendHimOverTheWall)
{
    Begin(0.6f);
    Tap(WEAPON_2);
    Step(0.7f);
    Tap(COVER);
    Step(2);
    Tap(ZOOM);
    Step(1);
    // High above him, so that his trunk has to bend far for the long gun.
    LookAt({-4.3f, 10, 8});
    Step(0.5f);
    Tap(ATTACK);
    // Right after the shot, with no pause, so that he begins to sink while the bend may still be
    // there.
    Tap(ZOOM);
    const ANIM& figure = *GetPlayer().GetAnimation();
    for (int frame = 0; frame < 90; ++frame) {
        StepFrame();
        // From the hips to the neck. Its height falls toward 0 as he bends to the level and below
        // it when he hangs over the wall, so 0.3 m means he is still fairly upright.
        const VEC3 trunk = figure.GetBoneWorldPosition(ANIM_BONE_SKEL_NECK) - figure.GetBoneWorldPosition(ANIM_BONE_SKEL_HIPS);
        ASSERT_GT(trunk.z, 0.3f) << frame;
    }
}

/// Also who has only stepped back to the wall, or changes his weapon there.
TEST_F(CoverTest, LongGunsStayOffTheFloor)
{
    const auto getHeight = [] { return GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT)->GetFirePoint().z; };
    // With WEAPON_2 first he comes to the wall with the long gun, and the tap there asks for what
    // he already holds. With WEAPON_1 first he changes to it at the wall.
    for (const CONTROL_ACTION first : {WEAPON_2, WEAPON_1}) {
        Begin(0.6f);
        Tap(first);
        Step(0.7f);
        Tap(COVER);
        Step(2);
        Tap(WEAPON_2);
        Step(0.7f);
        EXPECT_GT(getHeight(), 0.5f) << static_cast<int32_t>(first);
        Tap(COVER);
        Step(1);
    }
}

/// Behind a wall that is long enough.
TEST_F(CoverTest, TheGunStaysUpWhileHeSlides)
{
    GetPlayer().SetPosition({7, -14.9f, 1.15f}, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    Step(0.5f);
    Tap(COVER);
    Step(2);
    Tap(ZOOM);
    Step(1);
    for (const CONTROL_ACTION way : {LEFT, RIGHT}) {
        Hold(way);
        for (int frame = 0; frame < 70; ++frame) {
            // 40 frames of sliding, then 30 in which he comes to rest, because the gun could dip
            // in either.
            if (frame == 40)
                Release(way);
            StepFrame();
            const VEC3 barrel = MTX_getRow(GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT)->GetMatrix(), 1) * -1;
            // With a barrel axis of length 1, a height of 0.3 is a tilt of about 17 degrees, up or
            // down.
            EXPECT_LT(std::abs(barrel.z), 0.3f) << static_cast<int32_t>(way) << " " << frame;
        }
    }
}

/// He looks over the wall, and goes on doing so.
TEST_F(CoverTest, DoesNotTurnRoundWhenHeStopsAiming)
{
    Begin(0.6f);
    Tap(COVER);
    Step(2);
    Tap(ZOOM);
    Step(1);
    const ANIM& figure = *GetPlayer().GetAnimation();
    const auto getShoulders = [&] {
        // From the right shoulder to the left. It turns with his trunk, so its product with the
        // first one stays positive as long as he has turned by less than 90 degrees.
        return figure.GetBoneWorldPosition(ANIM_BONE_SKEL_LEFT_ARM) - figure.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_ARM);
    };
    const VEC3 before = getShoulders();
    Tap(COVER);
    for (int frame = 0; frame < 20; ++frame) {
        // Checked at every frame, because one who turned round and back again would look right at
        // the end.
        EXPECT_GT(dot(getShoulders(), before), 0) << frame;
        StepFrame();
    }
}

// The way the camera looks over the ground, in degrees: 0 toward +y and 90 toward +x. This zero is
// not that of SetOrbitFromHeading, where 180 looks toward +y, so use it for differences only.
static float getHeading()
{
    const VEC3 way = MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 2);
    return ANGLE_wrap(std::atan2(way.x, way.y) * TO_DEGREES);
}

/// At a high wall, where there is no place for the eye.
TEST_F(CoverTest, AFastHandDoesNotTurnTheViewRound)
{
    GetPlayer().SetPosition({-27.5f, 7, 1}, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    Step(0.3f);
    Tap(COVER);
    Step(1.5f);
    for (const int32_t way : {-1, 1}) {
        // Ten moves of 150 first bring the view far to one side. The leap of 1000 that follows in
        // one go must then turn it by less than 5 degrees.
        for (int i = 0; i < 10; ++i) {
            MoveMouse(way * 150, 0);
            StepFrame();
        }
        const float before = getHeading();
        MoveMouse(way * 1000, 0);
        Step(0.3f);
        EXPECT_LT(ANGLE_difference(getHeading(), before), 5) << way;
    }
}

/// Who was hidden, as behind a scope, comes back whole.
TEST_F(CoverTest, HisHeadStaysOnHisNeck)
{
    // The body is hidden at frames 7, 14, 21 and so on, so that he is shown again many times
    // during the moves.
    constexpr int HIDDEN_EACH = 7;
    MODEL_CHAR& model = GetPlayer().GetAnimation()->model;
    int frame = 0, shown = 0;
    const auto watch = [&](float seconds, int32_t turn) {
        for (; seconds > 0; seconds -= frameTime) {
            MoveMouse(turn, 0);
            model.SetVisible(++frame % HIDDEN_EACH != 0);
            StepFrame();
            if (model.flags & MODEL_HIDDEN || frame % HIDDEN_EACH == 0)
                continue;  // his parts are placed while his body shows
            ++shown;
            // Row 3 of a matrix is its place. Part 0 must be within 1 cm of the head bone, also in
            // the first frame after he was hidden.
            const VEC3 way = MTX_getRow(*model.GetSubModelMatrix(0), 3) -
                             GetPlayer().GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD);
            ASSERT_LT(VEC3_length(&way), 0.01f) << "frame " << frame;
        }
    };
    GetPlayer().SetPosition({-27.5f, 7, 1}, 180);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180);
    Step(0.7f);
    // Four taps take him to the wall and away twice. After each he is watched with the view at
    // rest, turning one way, and turning back for twice as long.
    for (int press = 0; press < 4; ++press) {
        Tap(COVER);
        watch(1, 0);
        watch(1, 40);
        watch(2, -40);
    }
    // Guards against a test that passes because nearly all frames were skipped: more than half
    // must really have been compared.
    EXPECT_GT(shown, frame / 2);
}

TEST_F(CoverTest, AllocatesNothing)
{
    constexpr uint32_t SIZE = 0x10000;
    constexpr char NAME[MEM_NAME_SIZE] = "watched";
    // He is brought to the wall before the pool is watched, so that only staying there is measured
    // and not the way in.
    Begin(2);
    Tap(COVER);
    Step(2);
    ASSERT_TRUE(GetPlayer().IsBehindCover());
    ASSERT_TRUE(MEM_poolCreate(MEM_doAlloc(SIZE, 0), SIZE, 0, NAME));
    {
        // Makes the watched pool the current one for this block alone. It must have ended before
        // the pool is asked about and freed.
        const MEM_POOL_SCOPE scope(NAME);
        for (int frame = 0; frame < 60; ++frame) {
            // The updates are called one by one instead of by StepFrame, so that nothing else in a
            // frame can take memory from the pool.
            CONTROL_update();
            GetPlayer().Update(frameTime);
            CAMERAS::Update(frameTime);
            PLAYER_updateLook(frameTime);
        }
    }
    MEM_POOL_INFO info;
    EXPECT_TRUE(MEM_availPool(NAME, &info));
    // The peak and not what is in use at the end, so that memory taken and given back within a
    // frame is seen too.
    EXPECT_EQ(info.peak, 0u);
    EXPECT_TRUE(MEM_freePool(NAME));
}

}  // namespace
