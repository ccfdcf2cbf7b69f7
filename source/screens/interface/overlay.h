/// A question over everything else. While it is there, all screens stand still. Three lines: the last one holds the
/// answers in boxes, each behind a character from U+E000 to U+E7FF. With a keyboard they are clicked; on a pad "accept",
/// "back" and "remove" choose them in their order.
///
///     auto* question = new OVERLAY(answer);   // deletes itself when `answer` returns false
///     question->SetLine1(20);
///     question->SetOptions(500);
#pragma once
#include <cstdint>

#include "display/view.h"

class OVERLAY
{
public:
    static constexpr int32_t LINES = 3, OPTIONS = 3;
    enum ANSWER : int32_t { None = -1, First, Second, Third };
    /// Once a frame while the screens stand still: not in the first, as what opened it is still pressed. False ends it.
    /// Without one it stays.
    using CALLBACK = bool (*)(OVERLAY& overlay);

    explicit OVERLAY(CALLBACK callback);
    ~OVERLAY();
    OVERLAY(const OVERLAY&) = delete;
    OVERLAY& operator=(const OVERLAY&) = delete;

    // Texts by their numbers, with what they show in place of "%d".
    void SetLine1(int32_t text, int32_t first = 0, int32_t second = 0) { Format(0, text, {first, second}); }
    void SetLine2(int32_t text, int32_t first = 0, int32_t second = 0) { Format(1, text, {first, second}); }
    void SetOptions(int32_t text, int32_t first = 0, int32_t second = 0);
    void SetLine(int32_t line, const char16_t* text);  ///< As it is, without boxes.
    ANSWER GetClickedOption() const;                   ///< In this frame, with a keyboard.
    ANSWER GetAnswer() const;                          ///< Also by buttons: on a pad, and without boxes.

    void Update(float seconds);  ///< Once a frame. It may delete itself.
    static void DestroyAll();

private:
    static constexpr int32_t TEXT_LENGTH = 256;

    void Format(int32_t line, int32_t text, const int32_t (&arguments)[2]);
    void Draw();
    int32_t FindPointed() const;

    OVERLAY* m_next;  ///< Which was asked before.
    CALLBACK m_callback;
    char16_t m_lines[LINES][TEXT_LENGTH] = {};
    float m_clock = 0;
    VQ_RECTANGLE m_options[OPTIONS];
    int32_t m_optionCount = 0;
};
