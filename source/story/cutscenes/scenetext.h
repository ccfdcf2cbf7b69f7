/// Text of a cut scene, which lies in a file of its own beside the scene's:
///
///     [TeleType]                       ; letter by letter; [Text] shows it at once
///     Font        ui/fonts/impact
///     StartPos    120 380
///     Size        400 60
///     Colour      1 1 1 1              ; from 0 to 1
///     String      "The docks, shortly before dark."
///     LetterDelay 0.04
#pragma once
#include <string>

#include "cutscenes/events.h"
#include "text/text.h"

struct FONT;

class CutSceneText
{
public:
    CutSceneText() = default;
    virtual ~CutSceneText();
    CutSceneText(const CutSceneText&) = delete;
    CutSceneText& operator=(const CutSceneText&) = delete;

    virtual void Reset() {}
    virtual void Update(float /*seconds*/) {}
    void Draw(float alpha) const;

    void SetFont(const char* name);
    void SetString(const char* text);
    bool IsComplete() const { return m_font && !m_text.empty(); }

    TEXT_COLOUR colour = {};
    float x = 0, y = 0, width = 0, height = 0;
    float letterDelay = -1;  ///< Below 0: a letter in each update.

protected:
    std::u16string m_text;
    size_t m_shown = std::u16string::npos;  ///< So many of its letters.
    FONT* m_font = nullptr;
};

class CutSceneTeleType : public CutSceneText
{
public:
    void Reset() override;
    void Update(float seconds) override;

private:
    float m_clock = 0, m_lastLetter = 0;
};

/// DisplayText SECONDS FILE FADE-IN FADE-OUT
class CutSceneEventText : public CutSceneEventTimed
{
public:
    explicit CutSceneEventText(CUT_SCENE_LINE& line);

private:
    bool Begin(CutScene&) override;
    void Run(float seconds) override;
    float GetAlpha() const;

    std::unique_ptr<CutSceneText> m_text;
    float m_fadeIn, m_fadeOut;
};
