/// Reads and decodes a movie's file, picture by picture, and keeps its sound playing.
#pragma once
#include "sound.h"

#include <bink.h>

#include <deque>
#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/pixdesc.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

/// FFmpeg frees its objects through a pointer to the pointer.
template<auto FREE>
struct LIBAV_DELETER {
    template<class T>
    void operator()(T* object) const
    {
        FREE(&object);
    }
};
using PACKET_PTR = std::unique_ptr<AVPacket, LIBAV_DELETER<av_packet_free>>;
using FRAME_PTR = std::unique_ptr<AVFrame, LIBAV_DELETER<av_frame_free>>;
using DECODER_PTR = std::unique_ptr<AVCodecContext, LIBAV_DELETER<avcodec_free_context>>;

class MOVIE : public BINK
{
public:
    bool Open(const char* fileName);
    bool IsDue();
    void DecodeFrame();
    bool CopyPicture(void* pixels, int pitch);
    void Restart();
    void Pause(bool isPaused);

private:
    struct STREAM {
        int index = -1;
        DECODER_PTR decoder;
    };
    bool OpenStream(AVMediaType type, STREAM& stream);
    void CountFrames();
    bool ReadPacket();  ///< False at the file's end.
    void FeedSound();
    void DecodeSound(const AVPacket& packet);
    bool DecodePicture();
    double GetTimeOf(uint32_t frame) const { return frame * m_frameTime; }

    std::unique_ptr<AVFormatContext, LIBAV_DELETER<avformat_close_input>> m_file;
    STREAM m_video, m_audio;
    double m_frameTime = 0;             ///< Seconds.
    std::deque<PACKET_PTR> m_pictures;  ///< Read, because sound lay behind them, and not decoded yet.
    FRAME_PTR m_picture{av_frame_alloc()}, m_samples{av_frame_alloc()};
    std::unique_ptr<SwrContext, LIBAV_DELETER<swr_free>> m_resampler;
    std::unique_ptr<SwsContext, void (*)(SwsContext*)> m_converter{nullptr, sws_freeContext};
    MOVIE_SOUND m_sound;
    bool m_isStarted = false;
};
