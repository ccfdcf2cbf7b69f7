#include "movie.h"

#include "../files/findpath.h"

#include <string>
#include <utility>
#include <windows.h>

namespace {

constexpr int MAX_SIDE = 4096;
constexpr AVRational SLOWEST = {1, 60};  ///< A picture a minute. Damaged files stand still for years.

}  // namespace

bool MOVIE::Open(const char* fileName)
{
    av_log_set_level(AV_LOG_QUIET);
    // The file may come from anywhere: it must not make us open others.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "format_whitelist", "bink,avi,matroska", 0);
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    AVFormatContext* file = nullptr;
    const std::string url = "file:" + FILES_findPath(fileName);
    const int result = avformat_open_input(&file, url.c_str(), nullptr, &options);
    av_dict_free(&options);
    m_file.reset(file);
    if (result < 0 || avformat_find_stream_info(file, nullptr) < 0 || !OpenStream(AVMEDIA_TYPE_VIDEO, m_video))
        return false;
    OpenStream(AVMEDIA_TYPE_AUDIO, m_audio);

    const AVCodecContext& video = *m_video.decoder;
    const AVRational rate = av_guess_frame_rate(file, file->streams[m_video.index], nullptr);
    if (video.width < 1 || video.height < 1 || video.width > MAX_SIDE || video.height > MAX_SIDE ||
        av_cmp_q(rate, SLOWEST) < 0)
        return false;
    m_frameTime = av_q2d(av_inv_q(rate));
    Width = static_cast<uint32_t>(video.width);
    Height = static_cast<uint32_t>(video.height);
    CountFrames();
    return Frames > 0;
}

bool MOVIE::OpenStream(AVMediaType type, STREAM& stream)
{
    const AVCodec* codec = nullptr;
    const int index = av_find_best_stream(m_file.get(), type, -1, -1, &codec, 0);
    if (index < 0)
        return false;
    DECODER_PTR decoder(avcodec_alloc_context3(codec));
    // Pictures take all processors of the machine. Sound would come so many packets late, and its last ones never.
    decoder->thread_count = type == AVMEDIA_TYPE_VIDEO ? 0 : 1;
    if (avcodec_parameters_to_context(decoder.get(), m_file->streams[index]->codecpar) < 0 ||
        avcodec_open2(decoder.get(), codec, nullptr) < 0)
        return false;
    stream = {index, std::move(decoder)};
    return true;
}

void MOVIE::CountFrames()
{
    Frames = static_cast<uint32_t>(m_file->streams[m_video.index]->nb_frames);
    if (Frames)
        return;
    const PACKET_PTR packet(av_packet_alloc());
    for (; av_read_frame(m_file.get(), packet.get()) >= 0; av_packet_unref(packet.get()))
        Frames += packet->stream_index == m_video.index;
    Restart();
}

void MOVIE::Restart()
{
    av_seek_frame(m_file.get(), -1, 0, AVSEEK_FLAG_BACKWARD);
    for (const STREAM* stream : {&m_video, &m_audio}) {
        if (stream->decoder)
            avcodec_flush_buffers(stream->decoder.get());
    }
    m_pictures.clear();
    m_sound.Restart();
    FrameNum = 0;
}

void MOVIE::Pause(bool isPaused)
{
    if (isPaused)
        m_sound.Pause();
    else if (m_isStarted)
        m_sound.Play();
}

// ---- Reading --------------------------------------------------------------------------------------------------------

bool MOVIE::ReadPacket()
{
    PACKET_PTR packet(av_packet_alloc());
    if (av_read_frame(m_file.get(), packet.get()) < 0)
        return false;
    if (packet->stream_index == m_video.index)
        m_pictures.push_back(std::move(packet));
    else if (packet->stream_index == m_audio.index)
        DecodeSound(*packet);
    return true;
}

void MOVIE::FeedSound()
{
    constexpr double AHEAD = 0.5;
    constexpr size_t MAX_PICTURES = 100;  // The sound may end before them.
    while (m_audio.decoder && m_sound.GetTimeLeft() < AHEAD && m_pictures.size() < MAX_PICTURES) {
        if (!ReadPacket())
            return;
    }
}

void MOVIE::DecodeSound(const AVPacket& packet)
{
    avcodec_send_packet(m_audio.decoder.get(), &packet);
    while (avcodec_receive_frame(m_audio.decoder.get(), m_samples.get()) >= 0) {
        // A second of very few samples would become thousands of times as many, and the way from very many takes as
        // much memory.
        constexpr int LOWEST_RATE = 4000, HIGHEST_RATE = 192'000;
        if (m_samples->sample_rate < LOWEST_RATE || m_samples->sample_rate > HIGHEST_RATE) {
            OutputDebugStringA((std::string(m_file->url) + " is damaged: its sound has an impossible rate\n").c_str());
            m_audio = {};
            return;
        }
        // The resampler wants to know where each channel belongs. Many files only tell their number.
        if (m_samples->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
            av_channel_layout_default(&m_samples->ch_layout, m_samples->ch_layout.nb_channels);
        const FRAME_PTR stereo(av_frame_alloc());
        av_channel_layout_default(&stereo->ch_layout, MOVIE_SOUND::CHANNELS);
        stereo->sample_rate = MIXER_RATE;
        stereo->format = AV_SAMPLE_FMT_S16;
        if (!m_resampler)
            m_resampler.reset(swr_alloc());
        if (swr_convert_frame(m_resampler.get(), stereo.get(), m_samples.get()) >= 0)
            m_sound.Write(reinterpret_cast<int16_t*>(stereo->data[0]), static_cast<uint32_t>(stereo->nb_samples));
    }
}

// ---- Pictures -------------------------------------------------------------------------------------------------------

bool MOVIE::DecodePicture()
{
    AVCodecContext* decoder = m_video.decoder.get();
    for (;;) {
        const int result = avcodec_receive_frame(decoder, m_picture.get());
        if (result != AVERROR(EAGAIN))
            return result >= 0;
        while (m_pictures.empty() && ReadPacket()) {
        }
        // No more packets: the decoder gives out what it still holds. It gets over damaged ones by itself.
        avcodec_send_packet(decoder, m_pictures.empty() ? nullptr : m_pictures.front().get());
        if (!m_pictures.empty())
            m_pictures.pop_front();
    }
}

bool MOVIE::IsDue()
{
    FeedSound();
    return !m_isStarted || m_sound.GetTime() >= GetTimeOf(FrameNum);
}

void MOVIE::DecodeFrame()
{
    if (FrameNum >= Frames)
        Restart();
    bool isDecoded = DecodePicture();
    while (isDecoded && FrameNum + 1 < Frames && m_sound.GetTime() >= GetTimeOf(FrameNum + 2)) {
        isDecoded = DecodePicture();
        ++FrameNum;
    }
    if (!isDecoded && FrameNum + 1 < Frames)
        OutputDebugStringA((std::string(m_file->url) + " is damaged: it is shorter than it says\n").c_str());
    if (!isDecoded)
        FrameNum = Frames - 1;
    FeedSound();
    if (!std::exchange(m_isStarted, true))
        m_sound.Play();
}

namespace {

/// The quick conversions write many pixels of two rows at a time, and so past the end of other pictures.
int chooseConversion(int width, int height)
{
    return width % 32 == 0 && height % 2 == 0 ? SWS_BILINEAR : SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT;
}

void makeOpaque(uint8_t* row, int pitch, int width, int height)
{
    for (; height > 0; --height, row += pitch) {
        for (int x = 0; x < width; ++x)
            row[x * 4 + 3] = 255;
    }
}

}  // namespace

bool MOVIE::CopyPicture(void* pixels, int pitch)
{
    if (!m_picture->data[0])
        return false;
    const auto& picture = *m_picture;
    const auto format = static_cast<AVPixelFormat>(picture.format);
    const int width = static_cast<int>(Width), height = static_cast<int>(Height);
    m_converter.reset(sws_getCachedContext(m_converter.release(), picture.width, picture.height, format, width, height,
                                           AV_PIX_FMT_BGRA, chooseConversion(width, height), nullptr, nullptr,
                                           nullptr));
    if (!m_converter)
        return false;
    const int* colours = sws_getCoefficients(picture.colorspace);
    const bool isFullRange = picture.color_range == AVCOL_RANGE_JPEG;
    sws_setColorspaceDetails(m_converter.get(), colours, isFullRange, colours, 1, 0, 1 << 16, 1 << 16);
    uint8_t* const rows[] = {static_cast<uint8_t*>(pixels)};
    if (sws_scale(m_converter.get(), picture.data, picture.linesize, 0, picture.height, rows, &pitch) <= 0)
        return false;
    // Movies have no holes, whatever the file says.
    if (av_pix_fmt_desc_get(format)->flags & AV_PIX_FMT_FLAG_ALPHA)
        makeOpaque(rows[0], pitch, width, height);
    return true;
}
