/// Pictures in picture: layouts with windows through which one sees what cameras of the level see. They lie in a set of
/// screens of their own, and one of them is shown at a time. The calls for others are those of UIManager (screens.h).
#pragma once
#include "interface/controller.h"
#include "interface/objects.h"

class UI;
class VIEWPORT;

/// The window. While it is hidden nothing is drawn in it.
class UI_PIP : public UI_OBJECT
{
public:
    UI_PIP(UI_LAYFILE& layout, const UI_DESCRIPTION& description);
    ~UI_PIP() override;
    void Update(int32_t index) override;
    void Rewind() override;  ///< Also looks for its camera anew.
    void Leave() override { CloseViewport(); }
    void Draw() override;    ///< A colour over the window.
    bool AddKey(const UI_DESCRIPTION& description) override;

private:
    bool OpenViewport();
    void CloseViewport();
    void FollowCamera();
    void PlaceViewport();

    VIEWPORT* m_viewport = nullptr;  ///< Of the player's camera it is the player's own.
    std::unique_ptr<VIEWPORT> m_ownViewport;
    const HASHNAME m_firstCamera;
    HASHNAME m_camera;  ///< That it shows.
    HASHNAME m_wanted;  ///< Of the last key that names one.
    uint32_t m_viewportMode;
    bool m_isBroken = false;  ///< Its camera is missing.
};

/// The screen of such a layout. Without a key that closes it, it stays until it is stopped.
class UI_PIP_SCREEN : public UI_SCREEN_CONTROLLER
{
public:
    using UI_SCREEN_CONTROLLER::UI_SCREEN_CONTROLLER;
    void HandleEvent(UI_EVENT event) override;
    void Update(float seconds) override;
};

void UI_PIP_forget(const UI* ui);  ///< A set of screens is deleted; perhaps it is that of the pictures.
