#include <cstdlib>
#include <utility>

#include "developer/dbg.h"
#include "display/textnames.h"
#include "hud/hud_local.h"
#include "render/textures/textures.h"
#include "session/settings.h"

namespace {

consteval HASHNAME name(std::string_view object)
{
    return UI_findName("HUD", object);
}

/// A text that names a key, and the one that names the pad's button.
int32_t choose(int32_t withKeyboard, int32_t withPad)
{
    return g_settings.keyboard ? withKeyboard : withPad;
}

}  // namespace

HUD_PROMPTS::HUD_PROMPTS(HUD_OBJECTS& objects)
    : m_objects(objects),
      m_plain{objects.FindText(name("prompt0")), objects.FindText(name("prompt1"))},
      m_main(objects.FindText(name("promptmain"))),
      m_lines{objects.FindText(name("promptline0")), objects.FindText(name("promptline1"))},
      m_pictures{objects.FindShape(name("promptwide")), objects.FindShape(name("prompthigh"))}
{
}

void HUD_PROMPTS::HideAll()
{
    for (UI_TEXT* text : {m_plain[0], m_plain[1], m_main, m_lines[0], m_lines[1]})
        text->Show(false);
    for (UI_SHAPE* picture : m_pictures)
        picture->Show(false);
}

void HUD_PROMPTS::Show(const HUD_PROMPT& prompt)
{
    const auto show = [](UI_TEXT* text, int32_t identifier) {
        if (identifier)
            text->SetTextId(identifier);
        text->Show(identifier != 0);
    };
    HideAll();
    UI_TEXT** lines = prompt.main ? m_lines : m_plain;
    show(m_main, prompt.main);
    show(lines[0], prompt.first);
    show(lines[1], prompt.second);
    m_time = prompt.time;
    m_picture = ShowPicture(prompt.icon);
}

/// In the place whose last picture differs least in size.
UI_SHAPE* HUD_PROMPTS::ShowPicture(HASHNAME icon)
{
    VQ_Texture* picture = icon ? m_objects.FindPicture(icon) : nullptr;
    if (!picture)
        return nullptr;
    const auto getDifference = [picture](const UI_SHAPE* place) {
        const VQ_Texture* last = place->GetTexture();
        return last ? std::abs(last->imageWidth - picture->imageWidth) + std::abs(last->imageHeight - picture->imageHeight)
                    : INT32_MAX;
    };
    UI_SHAPE* place = m_pictures[getDifference(m_pictures[1]) < getDifference(m_pictures[0])];
    place->SetTexture(picture);
    place->Show(true);
    return place;
}

void HUD_PROMPTS::Update(HUD_VIEW& view, float seconds)
{
    constexpr float SECONDS_LEFT = 1;  // a message is not pushed away at once
    if (m_time < SECONDS_LEFT) {
        if (view.weaponInReach.name)
            ShowWeaponInReach(view);
        ShowFirst(view);
    }
    if (m_time <= 0)
        HideAll();
    else
        m_time -= seconds;
}

void HUD_PROMPTS::ShowWeaponInReach(HUD_VIEW& view)
{
    const HUD_WEAPON& weapon = view.weaponInReach;
    if (!m_objects.FindPicture(weapon.name))
        DBG_printAt(240, 380, "Weapon icon not in 'Hud.slf'");
    if (view.areSlotsFull)
        return Show({HUD_PROMPT::RENEWED, choose(TEXTS::SWAP_KEY, TEXTS::SWAP_PAD), TEXTS::IN_EXCHANGE, weapon.nameText,
                     weapon.name});
    const int32_t news = view.tookRounds   ? TEXTS::TOOK_ROUNDS
                         : view.tookWeapon ? TEXTS::TAKEN
                         : view.isGunFull  ? TEXTS::GUN_FULL
                                           : 0;
    view.tookRounds = view.tookWeapon = false;
    Show({HUD_PROMPT::MESSAGE, news, 0, weapon.nameText, weapon.name});
}

/// The first one that applies takes the place of the weapon.
void HUD_PROMPTS::ShowFirst(HUD_VIEW& view)
{
    /// By their kinds: what the player can do, and what he has then.
    constexpr struct { int32_t deed, thing; } PICKUP_TEXTS[] = {
        {}, {}, {}, {}, {TEXTS::TAKE_HEALTH, TEXTS::HEALTH}, {TEXTS::ARMOUR, TEXTS::ARMOUR}, {},
        {TEXTS::SLOW_MOTION, TEXTS::SLOW_MOTION}};
    constexpr int32_t AMMUNITION = 6, SLOW_MOTION = 7;
    if (std::exchange(view.isCheckpointReached, false))
        return Show({.time = HUD_PROMPT::MESSAGE, .main = TEXTS::CHECKPOINT});
    if (view.isDoorLocked)
        return Show({.time = HUD_PROMPT::RENEWED, .main = TEXTS::DOOR_LOCKED});
    if (view.canHeadbutt)
        return Show({HUD_PROMPT::RENEWED, TEXTS::FINISH_KEY, TEXTS::BELOW_DEED, TEXTS::FINISH_WOUNDED});
    if (view.canMount)
        return Show({HUD_PROMPT::RENEWED, TEXTS::MOUNT_KEY, TEXTS::BELOW_GUN, TEXTS::MOUNT_GUN});
    if (std::exchange(view.tookSecondGun, false))
        return Show({.time = HUD_PROMPT::MESSAGE, .main = TEXTS::TOOK_SECOND_GUN});
    if (view.isDoorOpenable)
        return Show({HUD_PROMPT::RENEWED, choose(TEXTS::ACTION_KEY, TEXTS::ACTION_PAD_DOOR), TEXTS::BELOW_DEED,
                     TEXTS::OPEN_DOOR});
    if (view.pickupKind == AMMUNITION && !view.weaponInReach.nameText)
        return;
    if (view.pickupKind == AMMUNITION)
        return Show({HUD_PROMPT::MESSAGE, TEXTS::TOOK_ROUNDS, 0, view.weaponInReach.nameText, view.weaponInReach.name});
    if (view.pickupKind <= 0 || view.pickupKind > SLOW_MOTION)
        return;
    const auto& [deed, thing] = PICKUP_TEXTS[view.pickupKind];
    if (view.hasPickedUp)
        return Show({HUD_PROMPT::MESSAGE, TEXTS::TAKEN, 0, thing});
    const int32_t press = choose(TEXTS::ACTION_KEY, TEXTS::ACTION_PAD_THING);
    Show({HUD_PROMPT::RENEWED, view.pickupKind == SLOW_MOTION ? TEXTS::HOLD_ACTION : press, TEXTS::BELOW_DEED, deed});
}
