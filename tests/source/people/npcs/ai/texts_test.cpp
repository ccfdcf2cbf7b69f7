#include "npcs/ai/aifile.h"

#include <algorithm>

#include "base/ini/ini.h"
#include "npcs/ai/brain.h"
#include "npcs/ai/speech.h"
#include "sounds/gameaudio.h"
#include "tests/support/platform_test.h"

using testing::HasSubstr;

namespace {

// ---- AI files -------------------------------------------------------------------------------------------------------

class AiFileTest : public PlatformTest
{
protected:
    AiFileTest() { AI_FILE::LevelOpen(); }
    ~AiFileTest() override { AI_FILE::LevelClose(); }

    const AI_FILE& Load(const char* settings, const char* logic, const char* logicOverride)
    {
        const auto write = [this](const char* name, const char* text) { return text ? writeFile(name, text) : nullptr; };
        return *AI_FILE::FindOrLoad(write("settings.ini", settings), write("logic.ini", logic),
                                    write("override.ini", logicOverride));
    }
};

TEST_F(AiFileTest, LaterFilesOverrideEarlierOnes)
{
    const AI_FILE& file =
        Load("[init]\nhealth 100\naffiliation rogue\nsight 25 120\nspeed 9\n"
             "[state_patrol]\nstate event_see_enemy state_attack\n",
             "[init]\nhealth 7\n"
             "[state_patrol]\nstate event_see_enemy state_patrol boats\nSTATE event_arrived state_cower\n"
             "walk event_force state_die\nstate event_see_corpse state_die\n[other]\nstate event_force state_die\n",
             "[init]\nhearing 8\n"
             "[State_Patrol]\nstate event_see_enemy state_attack wharf\nstate event_see_corpse none\n");
    EXPECT_EQ(file.init.health, 100);
    EXPECT_EQ(file.init.affiliation, 5);
    EXPECT_EQ(file.init.sightAngle, 120);
    EXPECT_EQ(file.init.hearing, 8);
    ASSERT_EQ(file.transitions.size(), 2);
    EXPECT_EQ(file.transitions[0].newState, AI_STATE_ID::ATTACK);
    EXPECT_EQ(file.transitions[0].event, AI_EVENT_ID::SEE_ENEMY);
    EXPECT_EQ(file.transitions[1].newState, AI_STATE_ID::COWER);
    EXPECT_EQ(file.transitions[1].config, AI_FILE::NO_CONFIG);
}

TEST_F(AiFileTest, BadLinesAreReportedAndLeftOut)
{
    const AI_FILE& file = Load("[init]\nsight 20\nhealth\nhearing 5\n",
                               "[state_anim]\nstate event_x state_die\nstate event_force state_y\nstate event_force\n"
                               "state event_force state_patrol r moveanim\nstate event_arrived state_patrol r anim 9\n"
                               "stat event_force state_die\n",
                               nullptr);
    EXPECT_EQ(file.init.sightDistance, 0);
    EXPECT_EQ(file.init.hearing, 5);
    EXPECT_EQ(file.transitions.size(), 2);
    for (const char* text : {"Unknown event 'event_x'", "Unknown state 'state_y'", "settings.ini (2)", "logic.ini (4)",
                             "moveanim needs a value", "anim takes a number from 1 to 5", "logic.ini (7)"})
        EXPECT_THAT(log(), HasSubstr(text));
}

TEST_F(AiFileTest, MenWithTheSameFilesShareThem)
{
    const char* const file = writeFile("shared.ini", "[init]\nhealth 5\n");
    const AI_FILE* const first = AI_FILE::FindOrLoad(file, nullptr, "m_none.ini");
    EXPECT_EQ(first->init.health, 5);
    EXPECT_EQ(AI_FILE::FindOrLoad(file, nullptr, "M_NONE.INI"), first);
    EXPECT_NE(AI_FILE::FindOrLoad(file, nullptr, nullptr), first);
}

TEST_F(AiFileTest, EqualWordsShareANumber)
{
    const auto pool = [](AI_STATE_ID state, const char* words) {
        INIFILE_LINE_DATA line;
        line.Read(words, words + std::strlen(words));
        return AI_FILE::PoolConfig(AI_STATE::CreateConfig(state, &line));
    };
    const int32_t wharf = pool(AI_STATE_ID::ATTACK, "wharf");
    EXPECT_EQ(pool(AI_STATE_ID::ATTACK, "Wharf"), wharf);
    EXPECT_NE(pool(AI_STATE_ID::ATTACK, "wharf lock"), wharf);
    EXPECT_EQ(pool(AI_STATE_ID::CUTSCENE, "wharf"), AI_FILE::NO_CONFIG);
    EXPECT_EQ(pool(AI_STATE_ID::ATTACK, ""), AI_FILE::NO_CONFIG);
    EXPECT_NE(pool(AI_STATE_ID::ANIM, ""), AI_FILE::NO_CONFIG);
    EXPECT_EQ(AI_FILE::GetConfig(AI_FILE::NO_CONFIG).size, 0);
    EXPECT_GE(AI_FILE::GetConfig(wharf).size, 16);
}

TEST(AiNamesTest, StatesAndEventsHaveNumbers)
{
    EXPECT_EQ(AI_STATE::GetStateId("STATE_attack"), AI_STATE_ID{8});
    EXPECT_EQ(AI_STATE::GetStateId("state_attacks"), AI_STATE_ID::NONE);
    EXPECT_STREQ(AI_STATE::GetStateName(AI_STATE_ID{13}), "UNKNOWN");
    const struct { const char* name; int id; } events[] = {{"event_see_enemy", 7},  {"event_see_armed", 6},
                                                           {"event_hear_noise", 10}, {"event_hear_warning", 9},
                                                           {"event_group_10_remaining", 22}, {"event_group_boss_dead", 23},
                                                           {"event", -1}};
    for (const auto& [name, id] : events)
        EXPECT_EQ(static_cast<int>(AI::GetEventId(name)), id) << name;
}

// ---- Speech ---------------------------------------------------------------------------------------------------------

class SpeechTest : public PlatformTest
{
protected:
    SpeechTest() { AUDIO_open(); }
    ~SpeechTest() override
    {
        SPEECH_MANAGER::LevelClose();
        AUDIO_close();
    }
    /// Which of the sounds the group says now; "-": it is silent.
    static std::string Say(const char* group, SPEECH_LOGIC logic = SPEECH_LOGIC::SEEENEMY)
    {
        const AUDIO_PARAMS* const line = SPEECH_MANAGER::GetLine(group, logic, false);
        for (const char* name : {"CLICK", "COUGH1", "COUGH2"}) {
            AUDIO_PARAMS sound;
            sound.Set("GLOBAL_EFFECTS", name);
            if (line && line->index == sound.index)
                return name;
        }
        return "-";
    }
};

TEST_F(SpeechTest, LinesComeInTurnAndWithPauses)
{
    SPEECH_MANAGER::Load(writeFile("speech.ini", "[event seeenemy]\nwatch global_effects click\n"
                                                 "watch global_effects cough1\ncrew GLOBAL_EFFECTS COUGH2\n"
                                                 "[group death]\nwatch GLOBAL_EFFECTS LOST\n"));
    const std::string first = Say("watch");
    EXPECT_NE(first, "-");
    EXPECT_EQ(Say("crew"), "-");
    SPEECH_MANAGER::Update(3.1f);
    // Who goes on speaking waits for 3 seconds, then for 6, then for 9.
    const std::string second = Say("watch");
    EXPECT_THAT((std::vector{first, second}), testing::UnorderedElementsAre("CLICK", "COUGH1"));
    SPEECH_MANAGER::Update(3.1f);
    EXPECT_EQ(Say("watch"), "-");
    SPEECH_MANAGER::Update(3.1f);
    EXPECT_EQ(Say("watch"), first);
    SPEECH_MANAGER::Update(3.1f);
    SPEECH_MANAGER::Update(3.1f);
    EXPECT_EQ(Say("watch"), "-");
    EXPECT_EQ(Say("watch", SPEECH_LOGIC::GROUP_DEATH), "-");
    EXPECT_EQ(Say("crew"), "COUGH2");
}

TEST_F(SpeechTest, BadLinesKeepTheirPlaces)
{
    std::string text = "[event nothing]\nwatch GLOBAL_EFFECTS CLICK\n[logic whimper]\nwatch GLOBAL_EFFECTS\n"
                       "watch NOBANK CLICK\nwatch GLOBAL_EFFECTS CLICK\n[event seeenemy]\n";
    for (int i = 1; i < 9; ++i)
        text += "group" + std::to_string(i) + " GLOBAL_EFFECTS COUGH1\n";
    text += "group1 GLOBAL_EFFECTS COUGH1\n";
    SPEECH_MANAGER::Load(writeFile("speech.ini", text));
    for (const char* fault :
         {"speech.ini (1): nobody speaks then", "Malformed SPEECH.INI line (name=watch)", "Warning entry is not valid -> watch = NOBANK, CLICK",
          "speech.ini (15): ERROR: Too many groups in SPEECH.INI (current limit=8)",
          "speech.ini (16): what this group says then stands in two places"})
        EXPECT_THAT(log(), HasSubstr(fault));
    EXPECT_EQ(Say("group8"), "-");
    std::vector<std::string> said(3);
    for (std::string& line : said)
        line = Say("watch", SPEECH_LOGIC::WHIMPER);
    EXPECT_EQ(std::ranges::count(said, "CLICK"), 1);
}

}  // namespace
