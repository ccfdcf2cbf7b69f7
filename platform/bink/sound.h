/// A movie's sound, which is also its clock: pictures are shown by what has been heard. Without sound it is silent, and
/// the clock runs all the same.
#pragma once
#include "../dsound/mixer.h"

class MOVIE_SOUND
{
public:
    static constexpr uint32_t CHANNELS = 2;  ///< Of 16 bits, at the mixer's rate.

    MOVIE_SOUND();
    ~MOVIE_SOUND() { MIXER_close(); }

    void Play();
    void Pause() { m_voice.Stop(); }
    void Restart();                                       ///< Forgets what was written and not heard yet.
    double GetTime();                                     ///< Seconds since the start.
    double GetTimeLeft();                                 ///< Until all that was written has been heard.
    void Write(const int16_t* samples, uint32_t frames);  ///< What comes too late is left out.

private:
    static constexpr uint32_t FRAMES = 2 * MIXER_RATE;

    int16_t* GetFrame(int64_t number) { return m_samples + number % FRAMES * CHANNELS; }
    void Update();
    void Skip(int64_t frames);

    VOICE m_voice;
    int16_t* const m_samples;
    int64_t m_heard = 0, m_written = 0;  ///< Frames since the voice was made,
    int64_t m_start = 0;                 ///< as at the start.
    double m_time = 0, m_systemTime = 0;
};
