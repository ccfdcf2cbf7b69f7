#include <algorithm>
#include <cmath>
#include <utility>

#include "base/debug/debug.h"
#include "hud/hud_local.h"

namespace {

consteval HASHNAME name(std::string_view object)
{
    return UI_findName("HUD", object);
}

constexpr HASHNAME ICON_NAMES[] = {name("icon0"), name("icon1"), name("icon2"), name("thrownicon")};
constexpr HASHNAME COUNT_NAMES[] = {name("count0"), name("count1"), name("count2")};
constexpr HASHNAME CLIP_NAMES[] = {name("clip0"), name("clip1"), name("clip2")};
constexpr int32_t CURRENT_ICON = 1, THROWN_ICON = 3;

/// What was just taken grows a little, and back.
float getSwell(float time)
{
    return 1 + 0.25f * (time > 0.5f ? 1 - time : time);
}

}  // namespace

HUD_WEAPONS::HUD_WEAPONS(HUD_OBJECTS& objects)
    : m_objects(objects),
      m_second(objects.FindShape(name("secondgun"))),
      m_pairHint(objects.FindShape(name("pairhint"))),
      m_frame(objects.FindShape(name("weaponframe"))),
      m_rounds(objects.FindText(name("rounds"))),
      m_name(objects.FindText(name("weaponname"))),
      m_thrownName(objects.FindText(name("thrownname"))),
      m_thrownCount(objects.FindText(name("throwncount")))
{
    for (size_t i = 0; i < std::size(m_icons); ++i)
        m_icons[i] = objects.FindShape(ICON_NAMES[i]);
    for (int32_t i = 0; i < ICONS; ++i) {
        m_counts[i] = objects.FindText(COUNT_NAMES[i]);
        m_clips[i] = objects.FindShape(CLIP_NAMES[i]);
    }
}

void HUD_WEAPONS::HideAll()
{
    for (UI_SHAPE* icon : m_icons)
        icon->Show(false);
    for (int32_t i = 0; i < ICONS; ++i) {
        m_counts[i]->Show(false);
        m_clips[i]->Show(false);
    }
    for (UI_SHAPE* shape : {m_second, m_pairHint, m_frame})
        shape->Show(false);
    for (UI_TEXT* text : {m_rounds, m_name, m_thrownName, m_thrownCount})
        text->Show(false);
}

void HUD_WEAPONS::Update(const HUD_VIEW& view, float seconds)
{
    const UI_SHAPE* const lastSign = std::exchange(m_pairSign, nullptr);
    HideAll();
    if (view.isSlowMotion || view.isGunMounted)
        return;
    if (view.weapons[HUD_VIEW::THROWN_SLOT].name)
        ShowThrown(view.weapons[HUD_VIEW::THROWN_SLOT], view.thrownTime);
    if (view.current == HUD_VIEW::NO_SLOT) {
        m_current = {};
        return;
    }
    const HUD_WEAPON& weapon = view.weapons[view.current];
    if (weapon.name != m_current)
        m_switchTime = 1;
    m_current = weapon.name;
    m_name->SetTextId(weapon.nameText);
    m_name->Show(true);
    m_frame->Show(true);
    m_icons[CURRENT_ICON]->scale = {1, 1};
    ShowIcon(CURRENT_ICON, weapon);
    if (m_switchTime > 0)
        return ShowNeighbours(view, seconds);
    if (weapon.isMelee)
        return;
    ShowRounds(view, weapon, seconds);
    if (weapon.hasPair)
        m_pairSign = ShowPair(weapon, lastSign);
}

/// An icon keeps its picture until it shows another weapon.
void HUD_WEAPONS::ShowIcon(int32_t icon, const HUD_WEAPON& weapon)
{
    if (m_pictures[icon] != weapon.name) {
        VQ_Texture* picture = m_objects.FindPicture(weapon.name);
        if (!picture)
            DEBUG_printf("Weapon icon not in 'Hud.slf': %s\n", weapon.plainName);
        m_icons[icon]->SetTexture(picture);
    }
    m_pictures[icon] = weapon.name;
    m_icons[icon]->Show(m_icons[icon]->GetTexture());
}

/// The three guns lie side by side; the current one moves a little.
void HUD_WEAPONS::ShowNeighbours(const HUD_VIEW& view, float seconds)
{
    for (int32_t icon = 0; icon < ICONS; ++icon) {
        const int32_t slot = view.current + icon - CURRENT_ICON;
        if (slot < 0 || slot >= ICONS || !view.weapons[slot].name)
            continue;
        const HUD_WEAPON& weapon = view.weapons[slot];
        ShowIcon(icon, weapon);
        m_counts[icon]->arguments[0] = weapon.rounds + weapon.spare;
        m_counts[icon]->Show(!weapon.isMelee);
    }
    const float size = 1 + 0.15f * m_switchTime * std::abs(m_swell.Advance(seconds, 0.75f) - 0.5f);
    m_icons[CURRENT_ICON]->scale = {size, size};
    m_switchTime -= seconds;
}

void HUD_WEAPONS::ShowRounds(const HUD_VIEW& view, const HUD_WEAPON& weapon, float seconds)
{
    constexpr float ROUNDS_OF_CLIP = 10;
    const float brightness = view.isAmmunitionLow ? 1 - std::abs(m_blink.Advance(seconds, 1.5f) - 0.5f) : 1;
    const int32_t rounds = weapon.isPaired ? weapon.rounds / 2 : weapon.rounds;
    for (int32_t i = 0; i < CLIPS; ++i) {
        const float share = (static_cast<float>(rounds) - ROUNDS_OF_CLIP * static_cast<float>(i)) / ROUNDS_OF_CLIP;
        m_clips[i]->fill.x = std::min(share, 1.0f);
        m_clips[i]->colour = {brightness, brightness, brightness, brightness};
        m_clips[i]->Show(share > 0);
    }
    m_rounds->arguments[0] = weapon.rounds + weapon.spare;
    m_rounds->size = getSwell(view.ammunitionTime);
    m_rounds->Show(true);
}

/// Both guns, or a sign that there is a second one. Its track begins when it comes.
UI_SHAPE* HUD_WEAPONS::ShowPair(const HUD_WEAPON& weapon, const UI_SHAPE* lastSign)
{
    constexpr float GAP = 2;
    const UI_SHAPE& icon = *m_icons[CURRENT_ICON];
    UI_SHAPE* const sign = weapon.isPaired ? m_second : m_pairHint;
    if (sign != lastSign)
        sign->Rewind();
    if (weapon.isPaired)
        m_second->SetTexture(icon.GetTexture());
    else
        m_pairHint->x = icon.x - GAP;
    sign->Show(!weapon.isPaired || icon.GetTexture());
    return sign;
}

void HUD_WEAPONS::ShowThrown(const HUD_WEAPON& thrown, float time)
{
    ShowIcon(THROWN_ICON, thrown);
    m_thrownName->SetTextId(thrown.nameText);
    m_thrownCount->arguments[0] = thrown.rounds;
    m_thrownCount->size = getSwell(time);
    m_thrownName->Show(true);
    m_thrownCount->Show(true);
}
