#include "hud/hud.h"

#include <algorithm>
#include <cmath>

#include "cameras/camera.h"
#include "hud/hud_local.h"

namespace {

constinit HUD_SCREEN* s_hud = nullptr;

consteval HASHNAME name(std::string_view object)
{
    return UI_findName("HUD", object);
}

constexpr HASHNAME DIRECTION_NAMES[] = {name("damage0"), name("damage1"), name("damage2"), name("damage3")};
constexpr HASHNAME SCOPE_NAMES[] = {name("scope0"), name("scope1"), name("scope2"),  name("scope3"),
                                    name("scope4"), name("scope5"), name("scope6"),  name("scope7"),
                                    name("scope8"), name("scope9"), name("scope10"), name("scope11")};
constexpr HASHNAME SMALL_HINT[] = {name("hint"), name("hintground")};
constexpr HASHNAME LARGE_HINT[] = {name("largehint"), name("largehintground"), name("largehintframe")};

}  // namespace

// ---- What its parts share -------------------------------------------------------------------------------------------

float HUD_PHASE::Advance(float seconds, float speed, float end)
{
    value = std::fmod(value + seconds * speed, end);
    return value;
}

float HUD_BAR::GetFill() const
{
    return maximum > 0 ? std::clamp(value / maximum, 0.0f, 1.0f) : 0;
}

UI_SHAPE* HUD_OBJECTS::FindShape(HASHNAME objectName)
{
    auto* shape = layout.Find<UI_SHAPE>(objectName);
    return shape ? shape : &m_shape;
}

UI_TEXT* HUD_OBJECTS::FindText(HASHNAME objectName)
{
    auto* text = layout.Find<UI_TEXT>(objectName);
    return text ? text : &m_text;
}

VQ_Texture* HUD_OBJECTS::FindPicture(HASHNAME objectName) const
{
    const auto* shape = dynamic_cast<const UI_SHAPE*>(layout.FindObject(objectName));
    return shape ? shape->GetTexture() : nullptr;
}

// ---- The screen -----------------------------------------------------------------------------------------------------

HUD_SCREEN::HUD_SCREEN(UI& ui, UI_LAYFILE& layout)
    : UI_SCREEN_CONTROLLER(ui, layout),
      m_objects(layout),
      m_weapons(m_objects),
      m_prompts(m_objects),
      m_health(m_objects.FindShape(name("health"))),
      m_healthFrame(m_objects.FindShape(name("healthframe"))),
      m_armour(m_objects.FindShape(name("armour"))),
      m_armourFrame(m_objects.FindShape(name("armourframe"))),
      m_slowMotion(m_objects.FindShape(name("slowmotion"))),
      m_slowMotionOff(m_objects.FindShape(name("slowmotionoff"))),
      m_slowMotionOn(m_objects.FindShape(name("slowmotionon"))),
      m_tracker(m_objects.FindShape(name("tracker"))),
      m_trackerLabel(m_objects.FindText(name("trackerlabel"))),
      m_trackerParts{m_tracker, m_trackerLabel, m_objects.FindShape(name("trackerframe"))}
{
    for (int32_t i = 0; i < DIRECTIONS; ++i)
        m_directions[i] = m_objects.FindShape(DIRECTION_NAMES[i]);
    for (int32_t i = 0; i < SCOPE_PARTS; ++i)
        m_scope[i] = m_objects.FindShape(SCOPE_NAMES[i]);
    s_hud = this;
}

HUD_SCREEN::~HUD_SCREEN()
{
    if (s_hud == this)
        s_hud = nullptr;
}

void HUD_SCREEN::HandleEvent(UI_EVENT event)
{
    UI_SCREEN_CONTROLLER::HandleEvent(event);
    for (const std::unique_ptr<UI_OBJECT>& object : m_layout.GetObjects())
        object->Show(false);
    for (UI_SHAPE* shape : {m_health, m_healthFrame, m_slowMotion, m_slowMotionOff})
        shape->Show(true);
    for (int32_t i = 0; i < DIRECTIONS; ++i) {
        m_directions[i]->colour = {1, 0, 0, 0};
        m_directionTimes[i] = 0;
    }
    if (m_trackerFade <= 0)  // else the screen only makes way for a while, as for the pause
        m_tracker->colour.a = 0;
    m_isLargeHintShown = false;
    PlaceHint(m_hint);  // It was there before the pause.
}

void HUD_SCREEN::Update(float seconds)
{
    UpdateDirections(seconds);
}

void HUD_SCREEN::Show(HUD_VIEW& view, float seconds)
{
    UpdateDirections(seconds);
    m_weapons.Update(view, seconds);
    m_prompts.Update(view, seconds);
    for (UI_SHAPE* part : m_scope)
        part->Show(view.isScopeShown && view.isControllable);
    UpdateBars(view, seconds);
    UpdateTracker(seconds);
    ShowParts(SMALL_HINT, m_hint != 0);  // each frame: a key in the layout, such as that of a colour, shows its object
    ShowParts(LARGE_HINT, false);
}

// ---- Bars -----------------------------------------------------------------------------------------------------------

void HUD_SCREEN::UpdateBars(const HUD_VIEW& view, float seconds)
{
    constexpr float LOW_FILL = 0.3f;
    float fill = view.health.GetFill();
    if (view.isImmortal)
        fill = 1 - std::abs(m_protected.Advance(seconds, 3, 2) - 1);
    m_health->fill.x = fill;
    // Above 1 a colour begins again at 0, and so it pulses.
    m_health->colour = {fill < LOW_FILL ? 2 - 1.13f * std::abs(m_low.Advance(seconds, 2) - 0.5f) : 0.87f, 0, 0, 1};

    m_armour->fill.x = view.armour.GetFill();
    m_armour->colour = {0.25f, 0.43f, 0.63f, 1};
    m_armour->Show(view.armour.value > 0);
    m_armourFrame->Show(view.armour.value > 0);

    fill = view.slowMotion.GetFill();
    m_slowMotion->fill.x = fill;
    m_slowMotion->colour = {0.95f * fill + 0.03f, 0.32f * fill + 0.07f, 0.98f - 0.95f * fill, 1};
    m_slowMotionOff->Show(!view.isSlowMotion);
    m_slowMotionOn->Show(view.isSlowMotion);
}

// ---- Where blows come from ------------------------------------------------------------------------------------------

void HUD_SCREEN::ShowHitDirection(const VEC3& direction)
{
    enum MARK { Front, Back, Right, Left };
    constexpr float TO_THE_SIDE = 0.7853982f;
    const CAMERA* camera = CAMERAS::GetPlayerCamera();
    if (!camera)
        return;
    const float left = dot(MTX_getRow(camera->GetMatrix(), 0), direction);
    const float forward = dot(MTX_getRow(camera->GetMatrix(), 2), direction);
    const MARK mark = std::abs(left) > TO_THE_SIDE ? (left > 0 ? Right : Left) : forward >= 0 ? Back : Front;
    m_directionTimes[mark] = 1;
}

void HUD_SCREEN::UpdateDirections(float seconds)
{
    constexpr float FADE_PER_SECOND = 2.5f;
    for (int32_t i = 0; i < DIRECTIONS; ++i) {
        float& time = m_directionTimes[i];
        time = std::max(0.0f, time - FADE_PER_SECOND * seconds);
        m_directions[i]->colour.a = time;
        m_directions[i]->Show(time > 0);
    }
}

// ---- Hints and the tracker ------------------------------------------------------------------------------------------

void HUD_SCREEN::ShowHint(uint32_t hint)
{
    m_hint = hint == HUD_HINT_FAILURE ? 0 : hint;
    PlaceHint(hint);
}

void HUD_SCREEN::PlaceHint(uint32_t hint)
{
    const bool isLarge = hint & HUD_HINT_FAILURE;
    const auto text = static_cast<int32_t>(hint & ~HUD_HINT_FAILURE);
    const std::span<const HASHNAME> parts = isLarge ? std::span<const HASHNAME>(LARGE_HINT) : SMALL_HINT;
    if (isLarge) {
        m_isLargeHintShown = text != 0;
        for (const std::unique_ptr<UI_OBJECT>& object : m_layout.GetObjects())
            object->Show(false);
    }
    if (text)
        m_objects.FindText(parts.front())->SetTextId(text);
    ShowParts(parts, text != 0);
}

void HUD_SCREEN::ShowParts(std::span<const HASHNAME> parts, bool isShown)
{
    for (const HASHNAME part : parts)
        if (UI_OBJECT* object = m_layout.FindObject(part))
            object->Show(isShown);
}

void HUD_SCREEN::ShowTracker(const char16_t* label)
{
    m_trackerLabel->SetText(label);
    m_trackerFade = 1;
}

void HUD_SCREEN::UpdateTracker(float seconds)
{
    const float alpha = std::clamp(m_tracker->colour.a + m_trackerFade * seconds, 0.0f, 1.0f);
    for (UI_OBJECT* part : m_trackerParts) {
        part->colour.a = alpha;
        part->Show(alpha > 0);
    }
}

// ---- For others -----------------------------------------------------------------------------------------------------

UI_SHAPE* HUD::ShowPrompt(const HUD_PROMPT& prompt)
{
    return s_hud ? s_hud->ShowPrompt(prompt) : nullptr;
}

void HUD::ShowHint(uint32_t text)
{
    if (s_hud)
        s_hud->ShowHint(text);
}

void HUD::ShowHitDirection(const VEC3& direction)
{
    if (s_hud)
        s_hud->ShowHitDirection(direction);
}

void HUD::ShowTracker(const char16_t* label)
{
    if (s_hud)
        s_hud->ShowTracker(label);
}

void HUD::HideTracker()
{
    if (s_hud)
        s_hud->HideTracker();
}

void HUD::SetTrackerHealth(float percent)
{
    if (s_hud)
        s_hud->SetTrackerHealth(percent);
}

void HUD::SetFadeAlpha(float alpha)
{
    if (s_hud)
        s_hud->SetAlpha(alpha);
}

void HUD::LevelClose()
{
    HideTracker();
    ShowHint(HUD_HINT_FAILURE);  // Without a text: none waits for the screen to come back.
}
