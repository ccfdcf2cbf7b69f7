#include "tests/source/interface/interface_test.h"

#include "interface/hud_local.h"
#include "render/textures/textures.h"
#include "tests/tech/text/database_file.h"

namespace {

/// Nobody plays: the tests say what the HUD shall show.
class HudTest : public InterfaceTest
{
protected:
    HudTest()
    {
        std::string text;
        for (const UI_LAYOUT_NAMES& names : UI_LAYOUTS) {
            std::istringstream words{std::string(names.objects)};
            for (std::string name; std::string_view(names.layout) == "HUD" && words >> name;)
                text += "[object 1]\nobjectname = " + name +
                        "\nwidth = 100\nheight = 20\nobjecttype = " + (IsText(name) ? "TEXT_EX" : "RECTANGLE") + "\n";
        }
        layout = Load(text);
        hud = std::make_unique<HUD_SCREEN>(*MAIN_getGameUI(), *layout);
        hud->HandleEvent(UI_EVENT::Enter);
        view.health = view.armour = view.slowMotion = {50, 100};
    }

    static bool IsText(const std::string& name)
    {
        constexpr std::string_view TEXTS =
            " count0 count1 count2 rounds weaponname thrownname throwncount prompt0 prompt1 "
            "promptmain promptline0 promptline1 checkpoint hint largehint trackerlabel ";
        return TEXTS.find(" " + name + " ") != TEXTS.npos;
    }

    void Show(float seconds = 0.1f) { hud->Show(view, seconds); }
    template<class OBJECT = UI_SHAPE>
    OBJECT& Get(const char* name)
    {
        return *layout->Find<OBJECT>(name);
    }
    std::string ListShown(std::initializer_list<const char*> names)
    {
        std::string shown;
        for (const char* name : names)
            if (layout->FindObject(name)->IsShown())
                shown += std::string(name) + " ";
        return shown;
    }

    std::unique_ptr<UI_LAYFILE> layout;
    std::unique_ptr<HUD_SCREEN> hud;
    HUD_VIEW view;
};

}  // namespace

TEST_F(HudTest, BarsShowWhatIsLeft)
{
    const struct { HUD_BAR bar; float fill; } cases[] = {
        {{50, 100}, 0.5f}, {{0, 100}, 0}, {{130, 100}, 1}, {{5, 0}, 0}, {{0, 0}, 0}};
    for (const auto& [bar, fill] : cases) {
        view.health = view.armour = view.slowMotion = bar;
        Show();
        for (const char* name : {"health", "armour", "slowmotion"})
            EXPECT_EQ(Get(name).fill.x, fill) << name;
        EXPECT_EQ(Get("armour").IsShown(), bar.value > 0);
    }
    view.isProtected = true;
    Show();
    EXPECT_GT(Get("health").fill.x, 0) << "it pulses while nothing can hurt him";
}

TEST_F(HudTest, ClipsShowTheLoadedRounds)
{
    const struct { int32_t rounds; bool isPaired; float clips[3]; } cases[] = {
        {45, false, {1, 1, 1}}, {15, false, {1, 0.5f, 0}}, {14, true, {0.7f, 0, 0}}, {0, false, {0, 0, 0}}};
    for (const auto& [rounds, isPaired, clips] : cases) {
        view.weapons[0] = {.name = "gun"_name, .nameText = 1, .rounds = rounds, .spare = 5, .isPaired = isPaired};
        view.current = 0;
        for (int i = 0; i < 12; ++i)
            Show();
        for (const int i : {0, 1, 2}) {
            const UI_SHAPE& clip = Get(("clip" + std::to_string(i)).c_str());
            EXPECT_EQ(clip.IsShown(), clips[i] > 0);
            EXPECT_FLOAT_EQ(std::max(clip.fill.x, 0.0f), clips[i]);
        }
        EXPECT_EQ(Get<UI_TEXT>("rounds").arguments[0], rounds + 5);
    }
}

TEST_F(HudTest, AfterAChangeItsNeighboursAreSeen)
{
    const std::initializer_list<const char*> COUNTS = {"count0", "count1", "count2", "rounds"};
    for (const int32_t slot : {0, 1, 2})
        view.weapons[slot] = {.name = HASHNAME(100u + slot), .isMelee = slot == 2};
    const struct { int32_t current; const char* shown; } cases[] = {
        {0, "count1 count2 "}, {1, "count0 count1 "}, {2, "count0 "}};  // the knife needs no number
    for (const auto& [current, shown] : cases) {
        view.current = current;
        Show();
        EXPECT_EQ(ListShown(COUNTS), shown);
    }
    view.current = 0;
    for (int i = 0; i < 12; ++i)
        Show();
    EXPECT_EQ(ListShown(COUNTS), "rounds ");
    view.isGunMounted = true;
    Show();
    EXPECT_EQ(ListShown(COUNTS), "");
}

TEST_F(HudTest, TheFirstThingThatCanBeDoneIsSaid)
{
    const std::initializer_list<const char*> PARTS = {"prompt0", "prompt1", "promptmain", "promptline0", "promptline1"};
    view.isDoorOpenable = view.canMount = true;
    Show(0.01f);
    EXPECT_EQ(Get<UI_TEXT>("promptmain").GetTextId(), 427);
    EXPECT_EQ(ListShown(PARTS), "promptmain promptline0 promptline1 ");
    view.canMount = view.isDoorOpenable = false;
    Show(0.1f);
    Show(0.1f);
    EXPECT_EQ(ListShown(PARTS), "") << "nothing can be done here";

    view.isCheckpointReached = view.isDoorLocked = true;
    Show();
    EXPECT_FALSE(view.isCheckpointReached) << "it has been told";
    Show();
    EXPECT_EQ(Get<UI_TEXT>("promptmain").GetTextId(), 386) << "beside the message";
    EXPECT_EQ(ListShown({"checkpoint"}), "checkpoint ");
    for (int i = 0; i < 20; ++i)
        Show();
    EXPECT_EQ(ListShown({"checkpoint"}), "");
}

TEST_F(HudTest, AWeaponThatStaysThereIsNamedWhenHeWantsIt)
{
    view.weaponInReach = {.name = "gun"_name, .nameText = 1};
    Show();
    EXPECT_EQ(ListShown({"promptmain", "promptline0"}), "");
    view.isGunFull = true;
    Show();
    view.isGunFull = false;
    Show();
    EXPECT_EQ(ListShown({"promptmain", "promptline0"}), "promptmain promptline0 ");
    for (int i = 0; i < 30; ++i)
        Show();
    EXPECT_EQ(ListShown({"promptmain", "promptline0"}), "");
}

TEST_F(HudTest, WhoTakesASecondGunLearnsHowToUseIt)
{
    const struct { bool hasPair; const char* shown; } cases[] = {{false, ""}, {true, "promptline1 "}};
    for (const auto& [hasPair, shown] : cases) {
        view.weapons[1] = {.name = "gun"_name, .nameText = 1, .hasPair = hasPair};
        view.weaponInReach = {.name = "gun"_name, .nameText = 1};
        view.tookWeapon = true;
        for (int i = 0; i < 12; ++i)
            Show();
        EXPECT_EQ(ListShown({"promptline1"}), shown);
    }
}

TEST_F(HudTest, AHintStaysUntilItCanHaveBeenRead)
{
    for (const uint32_t hint : {5, 7, 6, 0, 0, 0})  // 7 is out of date before it can be shown
        hud->ShowHint(hint);
    const struct { float seconds; const char* shown; int32_t text; } steps[] = {
        {2, "hint hintground ", 5}, {1, "hint hintground ", 6}, {3, "hint hintground ", 6}, {1, "", 6}};
    for (const auto& [seconds, shown, text] : steps) {
        hud->Update(seconds);
        hud->HandleEvent(UI_EVENT::Enter);  // after a pause
        EXPECT_EQ(ListShown({"hint", "hintground", "largehint"}), shown);
        EXPECT_EQ(Get<UI_TEXT>("hint").GetTextId(), text);
    }
    hud->ShowHint(5);
    hud->ShowHint(0);  // He has done it.
    EXPECT_EQ(ListShown({"hint", "hintground"}), "");
}

TEST_F(HudTest, HintsHaveTheSameRoomWithEachDevice)
{
    LANGUAGE_loadDatabase(writeFile("hints.tdb", makeDatabase({{5, u"A long hint, which needs two lines in any case."}})),
                          true);
    layout = Load("[object 1]\nobjectname = hintground\nobjecttype = RECTANGLE\nwidth = 300\nheight = 50\n"
                  "[object 2]\nobjectname = hint\nobjecttype = TEXT_EX\nfontpath = \\FONTS\\\nfname = impact.wff\n"
                  "width = 280\nheight = 40\n");
    int32_t width = 0;
    for (int devices = 0; devices < 3; ++devices) {  // the layout stays, the screen is made anew
        hud = std::make_unique<HUD_SCREEN>(*MAIN_getGameUI(), *layout);
        hud->HandleEvent(UI_EVENT::Enter);
        hud->ShowHint(5);
        const int32_t now = Get<UI_TEXT>("hint").width;
        EXPECT_LT(now, 280);
        EXPECT_EQ(now, devices ? width : now);
        width = now;
    }
}

TEST_F(HudTest, TheTrackerAndAFailureComeAndGo)
{
    hud->ShowTracker(u"TENCH");
    hud->SetTrackerHealth(40);
    Show(0.5f);
    EXPECT_EQ(Get("tracker").colour.a, 0.5f);
    EXPECT_FLOAT_EQ(Get("tracker").fill.x, 0.4f);
    hud->HandleEvent(UI_EVENT::Leave);  // a pause
    hud->HandleEvent(UI_EVENT::Enter);
    Show(0);
    EXPECT_EQ(ListShown({"tracker", "trackerframe", "trackerlabel"}), "tracker trackerframe trackerlabel ");
    hud->HideTracker();
    Show(0.6f);
    EXPECT_EQ(ListShown({"tracker", "trackerframe", "trackerlabel"}), "");
    hud->ShowHint(5 | HUD_HINT_FAILURE);
    EXPECT_EQ(ListShown({"health", "largehint", "largehintground"}), "largehint largehintground ");
}
