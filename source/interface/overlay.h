/// A question over everything else. While it is there, all screens stand still. Three lines: the last one holds the
/// answers, each behind a character from U+E000 to U+E7FF. With a keyboard they are boxes to be clicked; on a pad they
/// name its buttons.
///
///     auto* question = new OVERLAY(answer);   // deletes itself when `answer` returns false
///     question->SetLine(0, LANGUAGE_getString(20));
///     question->SetOptions(LANGUAGE_getString(500));
#pragma once
#include <cstdint>

#include "interface/view.h"

class OVERLAY
{
public:
    static constexpr int32_t LINES = 3, OPTIONS = 3;
    enum ANSWER : int32_t { None = -1, First, Second, Third };
    /// Once a frame, but not in the first: what opened it is still pressed. False ends it. Without one it stays.
    using CALLBACK = bool (*)(OVERLAY& overlay);

    explicit OVERLAY(CALLBACK callback);
    ~OVERLAY();
    OVERLAY(const OVERLAY&) = delete;
    OVERLAY& operator=(const OVERLAY&) = delete;

    void SetLine(int32_t line, const char16_t* text);
    void SetOptions(const char16_t* text);
    ANSWER GetClickedOption() const;  ///< In this frame.
    ANSWER GetAnswer() const;         ///< The same; without boxes, accept, back and remove answer.

    static OVERLAY* GetActive();  ///< The latest; null: there is none.
    static void UpdateActive();   ///< Once a frame.
    static void DestroyAll();

private:
    static constexpr int32_t TEXT_LENGTH = 256;

    void Draw();
    int32_t FindPointed() const;

    OVERLAY* m_next;
    CALLBACK m_callback;
    char16_t m_lines[LINES][TEXT_LENGTH] = {};
    float m_clock = 0;
    bool m_isSeen = false;
    VQ_RECTANGLE m_options[OPTIONS];
    int32_t m_optionCount = 0;
};
