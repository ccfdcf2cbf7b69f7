// A frame of a movie, 1280 x 720: what the game's thread spends on it until it is drawn, beside a plain decoder. The
// movie's decoder has threads of its own.
#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "bench/support/comparison.h"
#include "bench/support/render_stage.h"
#include "movies/movies.h"
#include "platform/dsound/mixer.h"
#include "render/immediate/immediate.h"
#include "tests/support/contexts.h"

namespace {

// At 25 frames a second, 100 frames make a clip of 4 seconds.
constexpr int WIDTH = 1280, HEIGHT = 720, FRAME_RATE = 25, FRAMES = 100;
constexpr const char* FILE_NAME = "clip.BIK";

/// Soft shapes that move, with some noise.
void paint(AVFrame& picture, int frame)
{
    for (int plane = 0; plane < 3; ++plane) {
        // The two colour planes of YUV 4:2:0 have half the width and height, here 640 x 360.
        const int shift = plane > 0;
        // A row in memory may be longer than the picture, so rows are found by linesize and not by
        // the width. Values above 255 wrap around in the cast to a byte.
        for (int y = 0; y < HEIGHT >> shift; ++y)
            for (int x = 0; x < WIDTH >> shift; ++x)
                picture.data[plane][y * picture.linesize[plane] + x] =
                    static_cast<uint8_t>((x + 3 * frame) / 4 * (y + plane * frame) / 64 + (x * y * 7 + frame) % 13);
    }
}

void writeClip()
{
    AVFormatContext* file = nullptr;
    // The format is named outright, because the ending of the file name does not stand for AVI.
    avformat_alloc_output_context2(&file, nullptr, "avi", FILE_NAME);
    AVCodecContext* encoder = avcodec_alloc_context3(avcodec_find_encoder(AV_CODEC_ID_MPEG4));
    encoder->width = WIDTH;
    encoder->height = HEIGHT;
    encoder->pix_fmt = AV_PIX_FMT_YUV420P;
    encoder->time_base = {1, FRAME_RATE};
    encoder->bit_rate = 8'000'000;
    avcodec_open2(encoder, nullptr, nullptr);
    AVStream* stream = avformat_new_stream(file, nullptr);
    avcodec_parameters_from_context(stream->codecpar, encoder);
    stream->time_base = encoder->time_base;
    avio_open(&file->pb, FILE_NAME, AVIO_FLAG_WRITE);
    if (avformat_write_header(file, nullptr) < 0)
        return;

    AVFrame* picture = av_frame_alloc();
    picture->format = encoder->pix_fmt;
    picture->width = WIDTH;
    picture->height = HEIGHT;
    av_frame_get_buffer(picture, 0);
    AVPacket* packet = av_packet_alloc();
    // Makes one pass more than there are frames. In the last one the encoder gets null, which
    // tells it to give out what it still holds; without it the final frames could be missing.
    for (int frame = 0; frame <= FRAMES; ++frame) {
        paint(*picture, frame);
        picture->pts = frame;
        avcodec_send_frame(encoder, frame < FRAMES ? picture : nullptr);
        // One picture may yield no packet or several, so packets are taken until the encoder has
        // no more for now.
        while (avcodec_receive_packet(encoder, packet) >= 0) {
            // Writing the header may have changed the time base of the stream, so times are
            // converted from the encoder's units.
            av_packet_rescale_ts(packet, encoder->time_base, stream->time_base);
            // Takes over the data of the packet and leaves it blank, so the same packet can be
            // used again.
            av_interleaved_write_frame(file, packet);
        }
    }
    // Completes the file and needs it open, so it comes before avio_closep.
    av_write_trailer(file);
    avio_closep(&file->pb);
    av_packet_free(&packet);
    av_frame_free(&picture);
    avcodec_free_context(&encoder);
    avformat_free_context(file);
}

bool showFrame(VIDEO_PC& movie)
{
    constexpr uint32_t FRAME_TIME = MIXER_RATE / FRAME_RATE + 1;  // The next frame is surely due then.
    // Two floats for each moment, for left and right.
    float samples[2 * FRAME_TIME];
    // Time moves on by the sound rendered and not by a clock, so the benchmark need not wait for
    // the next frame. This has to come before DecodeFrame, or no frame would be due.
    MIXER_render(samples, FRAME_TIME);
    const bool wasDue = movie.DecodeFrame();
    VQ_IMMEDIATE_newFrame();
    movie.Draw(0);
    VQ_CONTEXT_renderById(0);
    return wasDue;
}

void playMovie(benchmark::State& state)
{
    // Declared first and so destroyed last, after the movie and the contexts that draw on it are
    // gone.
    const RENDER_STAGE stage;
    writeClip();
    VQ_IMMEDIATE_open({.handles = 10, .temporaryBytes = 4000, .persistentBytes = 0}, {}, 10);
    openInterfaceContext();
    auto movie = std::make_unique<VIDEO_PC>("clip");
    // The benchmark may run for more than the 100 frames of the clip, so the movie has to start
    // over at its end.
    movie->flags = VIDEO_REPEATS;
    if (!movie->Open())
        return state.SkipWithError("the clip does not open");
    for (int i = 0; i < 5; ++i)
        showFrame(*movie);  // the driver prepares its programs
    for (auto _ : state) {
        if (!showFrame(*movie))
            state.SkipWithError("no frame was due");
    }
    // The movie goes first, then the contexts, then immediate drawing, the reverse of the order in
    // which they were made.
    movie.reset();
    VQ_CONTEXT_closeAll();
    VQ_IMMEDIATE_close();
}

void decodeAlone(benchmark::State& state)
{
    writeClip();
    AVFormatContext* file = nullptr;
    avformat_open_input(&file, FILE_NAME, nullptr, nullptr);
    avformat_find_stream_info(file, nullptr);
    const AVCodecParameters* parameters = file->streams[0]->codecpar;
    AVCodecContext* decoder = avcodec_alloc_context3(nullptr);
    avcodec_parameters_to_context(decoder, parameters);
    // Set before avcodec_open2, where the decoder decides on its threads. One thread makes the
    // measured time that of the whole work.
    decoder->thread_count = 1;
    avcodec_open2(decoder, avcodec_find_decoder(parameters->codec_id), nullptr);
    AVPacket* packet = av_packet_alloc();
    AVFrame* picture = av_frame_alloc();
    for (auto _ : state) {
        // One iteration is one decoded frame. The decoder reports an error while it needs more
        // data, so packets are fed until a picture comes out.
        while (avcodec_receive_frame(decoder, picture) < 0) {
            if (av_read_frame(file, packet) < 0) {
                // Back to the start at the end of the clip, since there may be more iterations
                // than frames.
                av_seek_frame(file, 0, 0, AVSEEK_FLAG_BACKWARD);
                continue;
            }
            avcodec_send_packet(decoder, packet);
            // The packet read belongs to the caller, and the decoder has a reference of its own,
            // so this one must be let go before the next read.
            av_packet_unref(packet);
        }
    }
    av_frame_free(&picture);
    av_packet_free(&packet);
    avcodec_free_context(&decoder);
    avformat_close_input(&file);
}

const COMPARISON s_playing("play a frame of 1280 x 720", {{"VIDEO_PC", playMovie}, {"libavcodec", decodeAlone}});

}  // namespace
