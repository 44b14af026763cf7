#include "tests/app/services/TestMovie.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

namespace vexil {
namespace {

constexpr int kSide = 64;
constexpr int kFrameRate = 25;
constexpr int kSampleRate = 22050;
constexpr int kSamplesPerFrame = kSampleRate / kFrameRate;

/// A frame may be stored before it is due.
void Write(AVFormatContext* file, const AVStream* stream, AVPacket* packet, int dueFrame, int lead = 0) {
    packet->stream_index = stream->index;
    packet->dts = av_rescale_q(dueFrame - lead, {1, kFrameRate}, stream->time_base);
    packet->pts = av_rescale_q(dueFrame, {1, kFrameRate}, stream->time_base);
    ASSERT_EQ(av_write_frame(file, packet), 0);
    av_packet_unref(packet);
}

void EncodePicture(AVCodecContext* encoder, int frame, AVPacket* packet) {
    constexpr uint8_t kRed[] = {81, 90, 240}, kBlue[] = {41, 240, 110};
    constexpr uint8_t kHDRed[] = {63, 102, 240}, kHDBlue[] = {32, 240, 118};
    const bool isHD = encoder->colorspace == AVCOL_SPC_BT709;
    const uint8_t* color = frame < kFrameRate ? (isHD ? kHDRed : kRed) : (isHD ? kHDBlue : kBlue);
    AVFrame* picture = av_frame_alloc();
    picture->format = encoder->pix_fmt;
    picture->width = encoder->width;
    picture->height = encoder->height;
    picture->pts = frame;
    av_frame_get_buffer(picture, 0);
    for (int plane = 0; plane < 3; ++plane) {
        std::memset(picture->data[plane], color[plane], picture->linesize[plane] * (plane ? kSide / 2 : kSide));
    }
    avcodec_send_frame(encoder, picture);
    av_frame_free(&picture);
    ASSERT_EQ(avcodec_receive_packet(encoder, packet), 0);
}

void EncodeSound(int frame, AVPacket* packet) {
    av_new_packet(packet, kSamplesPerFrame * sizeof(int16_t));
    for (int i = 0; i < kSamplesPerFrame; ++i) {
        const double time = static_cast<double>(frame * kSamplesPerFrame + i) / kSampleRate;
        reinterpret_cast<int16_t*>(packet->data)[i] = static_cast<int16_t>(16000 * std::sin(2 * M_PI * 441 * time));
    }
}

}  // namespace

void WriteTestMovie(const std::string& path, const TestMovieOptions& options) {
    AVCodecContext* encoder = avcodec_alloc_context3(avcodec_find_encoder(AV_CODEC_ID_MPEG4));
    encoder->width = options.width;
    encoder->height = kSide;
    encoder->pix_fmt = AV_PIX_FMT_YUV420P;
    if (options.hasHighDefinitionColors) {
        encoder->colorspace = AVCOL_SPC_BT709;
        // The file names them all or none.
        encoder->color_primaries = AVCOL_PRI_BT709;
        encoder->color_trc = AVCOL_TRC_BT709;
    }
    encoder->time_base = {1, kFrameRate};
    encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    ASSERT_EQ(avcodec_open2(encoder, nullptr, nullptr), 0);

    AVFormatContext* file = nullptr;
    avformat_alloc_output_context2(&file, nullptr, nullptr, path.c_str());
    AVStream* video = avformat_new_stream(file, nullptr);
    avcodec_parameters_from_context(video->codecpar, encoder);
    video->sample_aspect_ratio = video->codecpar->sample_aspect_ratio = {options.pixelAspect, 1};
    AVStream* audio = avformat_new_stream(file, nullptr);
    audio->codecpar->codec_type = AVMEDIA_TYPE_AUDIO;
    audio->codecpar->codec_id = AV_CODEC_ID_PCM_S16LE;
    audio->codecpar->sample_rate = kSampleRate;
    av_channel_layout_default(&audio->codecpar->ch_layout, 1);
    ASSERT_GE(avio_open(&file->pb, path.c_str(), AVIO_FLAG_WRITE), 0);
    // With its index first, a MOV plays while it arrives.
    AVDictionary* order = nullptr;
    av_dict_set(&order, "movflags", "faststart", 0);
    ASSERT_GE(avformat_write_header(file, &order), 0);
    av_dict_free(&order);

    AVPacket* packet = av_packet_alloc();
    const auto getStart = [&](int frame) {
        return options.firstFrame + frame + (frame < kFrameRate ? 0 : options.framesToHoldRed - 1);
    };
    const auto writeSound = [&](int frame) {
        EncodeSound(frame, packet);
        Write(file, audio, packet, getStart(frame) + options.framesBeforeSound);
    };
    for (int frame = 0; frame < 2 * kFrameRate; ++frame) {
        EncodePicture(encoder, frame, packet);
        const int frames = frame == 2 * kFrameRate - 1 ? options.framesToHoldLast : 1;
        packet->duration = av_rescale_q(frames, encoder->time_base, video->time_base);
        constexpr int kFirstHidden = kFrameRate - 3;
        const int hidden = std::clamp(frame - kFrameRate + 1, 0, options.hiddenFrames);
        if (frame == options.strayFrame) {
            Write(file, video, packet, getStart(frame) + kFrameRate, kFrameRate);
        } else if (options.hiddenFrames > 0 && frame >= kFirstHidden && frame < kFrameRate + options.hiddenFrames) {
            const int dueFrame = hidden > 0 ? kFirstHidden : frame;
            Write(file, video, packet, dueFrame, dueFrame - kFirstHidden);
        } else {
            Write(file, video, packet, getStart(frame) - hidden);
        }
        if (!options.storesSoundLast) writeSound(frame);
    }
    for (int frame = 0; options.storesSoundLast && frame < 2 * kFrameRate; ++frame) writeSound(frame);
    av_write_trailer(file);
    av_packet_free(&packet);
    avio_closep(&file->pb);
    avformat_free_context(file);
    avcodec_free_context(&encoder);
}

std::string MakeTestStation() {
    constexpr int kRate = 2 * kSampleRate;
    std::string bytes;
    AVPacket* packet = av_packet_alloc();
    for (const int channelCount : {2, 1}) {
        AVCodecContext* encoder = avcodec_alloc_context3(avcodec_find_encoder(AV_CODEC_ID_MP2));
        encoder->sample_fmt = AV_SAMPLE_FMT_S16;
        encoder->sample_rate = kRate;
        av_channel_layout_default(&encoder->ch_layout, channelCount);
        avcodec_open2(encoder, nullptr, nullptr);
        AVFrame* sound = av_frame_alloc();
        sound->format = encoder->sample_fmt;
        sound->nb_samples = encoder->frame_size;
        av_channel_layout_default(&sound->ch_layout, channelCount);
        av_frame_get_buffer(sound, 0);
        for (int start = 0; start < kRate; start += sound->nb_samples) {
            for (int i = 0; i < sound->nb_samples * channelCount; ++i) {
                const double time = (start + i / channelCount) / double{kRate};
                reinterpret_cast<int16_t*>(sound->data[0])[i] =
                    static_cast<int16_t>(16000 * std::sin(2 * M_PI * 441 * time));
            }
            avcodec_send_frame(encoder, sound);
            for (; avcodec_receive_packet(encoder, packet) == 0; av_packet_unref(packet)) {
                bytes.append(reinterpret_cast<const char*>(packet->data), packet->size);
            }
        }
        av_frame_free(&sound);
        avcodec_free_context(&encoder);
    }
    av_packet_free(&packet);
    return bytes;
}

std::string MakeTestPhoto(bool hasHead) {
    std::string bytes;
    AVPacket* packet = av_packet_alloc();
    for (const int frame : {0, kFrameRate}) {
        AVCodecContext* encoder = avcodec_alloc_context3(avcodec_find_encoder(AV_CODEC_ID_MJPEG));
        encoder->width = encoder->height = kSide;
        encoder->pix_fmt = AV_PIX_FMT_YUVJ420P;
        encoder->time_base = {1, kFrameRate};
        encoder->sample_aspect_ratio = {hasHead, 1};
        avcodec_open2(encoder, nullptr, nullptr);
        EncodePicture(encoder, frame, packet);
        bytes.append(reinterpret_cast<const char*>(packet->data), packet->size);
        // The end of a real one lies far behind the few bytes by which libav tells its kind.
        constexpr size_t kEndMark = 2;
        bytes.insert(bytes.size() - kEndMark, 4096, '\0');
        av_packet_unref(packet);
        avcodec_free_context(&encoder);
    }
    av_packet_free(&packet);
    return bytes;
}

}  // namespace vexil
