#include "platform/services/movie/MovieReader.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <charconv>
#include <stdexcept>
#include <utility>

#include "base/FileSystem.h"
#include "platform/Device.h"

namespace vexil {
namespace {

/// Larger pictures are scaled down as they are decoded: no window shows more of an overlay.
constexpr float kLongestPictureSide = 960;
/// For those larger pictures: a core alone may take longer than they are shown. Each thread holds one of them back.
constexpr int kThreadsForLargePictures = 4;
/// In seconds. A damaged time stamp must not hold a picture for hours. A longer gap must fit the length of the movie,
/// which may be damaged too.
constexpr double kLongestGap = 10;
constexpr double kLongestStatedGap = 120;
constexpr double kLengthTolerance = 0.5;
/// Where a movie was joined from pieces, there are hidden pictures that those of the next piece build on. They are all
/// due at once, a little before the former piece ends, and must not put off what follows.
constexpr double kLongestStepBack = 0.5;
constexpr double kUsualFrameTime = 1.0 / 25;
/// More than a second, at any rate.
constexpr size_t kMostKeptPictures = 250;
constexpr const char* kStallTimeoutMicroseconds = "60000000";
/// In bytes, for one plane of a picture. A tiny file can claim to hold a picture of gigabytes.
constexpr size_t kLargestPlane = 128 * 1024 * 1024;

int Check(int result) {
    if (result >= 0) return result;
    char description[AV_ERROR_MAX_STRING_SIZE];
    av_strerror(result, description, sizeof description);
    throw std::runtime_error(description);
}

/// Owns what libav frees through the address of its pointer.
template <auto release, class T>
std::unique_ptr<T, void (*)(T*)> Own(T* object) {
    if (!object) Check(AVERROR(ENOMEM));
    return {object, [](T* owned) { release(&owned); }};
}

/// By such a name, libav may take a picture for one of a series, and wants its server to say how large it is.
bool IsNamedLikePicture(const std::string& url) {
    return av_match_ext(url.c_str(), "jpg,jpeg,png,bmp,webp") != 0;
}

/// libav reads a file's address as a path, with its "%20" and the like left in, and starts a path where the game was
/// started.
std::string ToLocation(std::string url) {
    // The mark hides the name from libav, and is not sent.
    if (MovieReader::IsRemote(url)) return IsNamedLikePicture(url) ? url + "#" : url;
    if (!url.starts_with("file:")) return PathToAbsolutePath(url);
    for (size_t at = 0; (at = url.find('%', at)) != std::string::npos && at + 2 < url.size(); ++at) {
        uint8_t byte = 0;
        const char* end = url.data() + at + 3;
        if (std::from_chars(end - 2, end, byte, 16).ptr == end) url.replace(at, 3, 1, static_cast<char>(byte));
    }
    return url;
}

/// The host's proxy for https, which libav knows only by its full address; empty if there is none.
std::string GetSecureProxy() {
    const std::string proxy = GetHostSetting("https_proxy", GetHostSetting("HTTPS_PROXY"));
    return proxy.empty() || proxy.find("://") != std::string::npos ? proxy : "http://" + proxy;
}

/// Opens the movie, and whatever it consists of if it is a play list. libav hands on to those neither whom to trust nor
/// the proxy for their kind of address.
int OpenAsRequestsDo(AVFormatContext* file, AVIOContext** stream, const char* url, int flags, AVDictionary** options) {
    AVDictionary* ownOptions = nullptr;
    if (!options) options = &ownOptions;
    av_dict_set(options, "tls_verify", "1", 0);
    if (const std::string trusted = GetHostSetting("SSL_CERT_FILE"); !trusted.empty())
        av_dict_set(options, "ca_file", trusted.c_str(), 0);
    // Left to itself, libav takes the proxy for http.
    if (std::string_view(url).starts_with("https:")) av_dict_set(options, "http_proxy", GetSecureProxy().c_str(), 0);
    // While a movie is paused, its server may hang up. It is asked once, without delay, for the rest.
    av_dict_set(options, "reconnect", "1", 0);
    av_dict_set(options, "reconnect_delay_max", "0", 0);
    const int result = reinterpret_cast<decltype(file->io_open)>(file->opaque)(file, stream, url, flags, options);
    av_dict_free(&ownOptions);
    // Some servers offer parts of a file without saying how large it is. libav would ask for thousands past its end.
    if (result >= 0 && avio_size(*stream) < 0) (*stream)->seekable = 0;
    return result;
}

/// Left to itself, the scaler reads every picture with the colours of standard-definition television.
void SetColorSpace(SwsContext& scaler, const AVFrame& frame) {
    int *source, *target, isFullRange, isTargetFullRange, brightness, contrast, saturation;
    if (sws_getColorspaceDetails(&scaler, &source, &isFullRange, &target, &isTargetFullRange, &brightness, &contrast,
                                 &saturation) < 0) {
        return;
    }
    sws_setColorspaceDetails(&scaler, sws_getCoefficients(frame.colorspace),
                             isFullRange || frame.color_range == AVCOL_RANGE_JPEG, target, isTargetFullRange,
                             brightness, contrast, saturation);
}

/// `scaler` is kept for the next picture.
Canvas ConvertPicture(const AVFrame& frame, std::unique_ptr<SwsContext, void (*)(SwsContext*)>& scaler) {
    const float scale = std::min(kLongestPictureSide / std::max(frame.width, frame.height), 1.0f);
    const int width = std::max(RoundToInt(frame.width * scale), 1);
    const int height = std::max(RoundToInt(frame.height * scale), 1);

    scaler = {
        sws_getCachedContext(scaler.release(), frame.width, frame.height, static_cast<AVPixelFormat>(frame.format),
                             width, height, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr),
        sws_freeContext};
    if (!scaler) Check(AVERROR_INVALIDDATA);
    SetColorSpace(*scaler, frame);
    // The scaler writes past the end of a row, so it gets a frame with libav's own padding.
    const auto converted = Own<av_frame_free>(av_frame_alloc());
    Check(sws_scale_frame(scaler.get(), converted.get(), &frame));

    Canvas picture(width, height);
    for (int y = 0; y < height; ++y) {
        const auto* row = reinterpret_cast<const ColorRGBA32*>(converted->data[0] + y * converted->linesize[0]);
        std::copy_n(row, width, picture.GetRow(y));
    }
    return picture;
}

}  // namespace

struct MovieReader::Track {
    /// When a decoded frame is due. One without a believable time stamp follows the frame before it.
    double Place(const AVFrame& frame) {
        double stamped = frame.best_effort_timestamp * av_q2d(stream.time_base) - origin;
        const bool isPicture = decoder->codec_type == AVMEDIA_TYPE_VIDEO;
        if (isPicture && stamped < sureTime && stamped > sureTime - kLongestStepBack) stamped = sureTime;
        const bool isBelievable =
            frame.best_effort_timestamp != AV_NOPTS_VALUE && stamped >= sureTime && stamped <= GetLatestTime();
        const double former = std::exchange(time, isBelievable ? stamped : endTime);
        // If the former stamp was too high, this one is lower.
        sureTime = std::min(former, time);
        return time;
    }

    /// How far the next time stamp may lie ahead.
    double GetLatestTime() const { return std::clamp(length, time + kLongestGap, time + kLongestStatedGap); }

    AVStream& stream;
    Handle<AVCodecContext> decoder;
    double origin;  ///< The time stamp at which the movie starts.
    double length;  ///< Of the movie; 0 if the file does not say.
    double time = 0;
    double sureTime = 0;  ///< No later frame is due before it.
    double endTime = 0;
    double packetDuration = 0;  ///< Of the latest picture, which may be a still; 0 if the file does not say.
};

MovieReader::MovieReader(const std::string& url, const std::atomic<bool>& isCancelled, Sink sink)
    : m_Sink(std::move(sink)) {
    av_log_set_level(AV_LOG_QUIET);
    av_max_alloc(kLargestPlane);
    Open(url, isCancelled);
    m_Video = OpenTrack(AVMEDIA_TYPE_VIDEO);
    m_Audio = OpenTrack(AVMEDIA_TYPE_AUDIO);
    if (!m_Video && !m_Audio) Check(AVERROR_STREAM_NOT_FOUND);
}

MovieReader::~MovieReader() = default;

bool MovieReader::IsRemote(const std::string& url) {
    return url.starts_with("http://") || url.starts_with("https://");
}

void MovieReader::Open(const std::string& url, const std::atomic<bool>& isCancelled) {
    AVFormatContext* file = avformat_alloc_context();
    if (!file) Check(AVERROR(ENOMEM));
    file->interrupt_callback = {[](void* flag) -> int { return *static_cast<const std::atomic<bool>*>(flag); },
                                const_cast<std::atomic<bool>*>(&isCancelled)};
    file->opaque = reinterpret_cast<void*>(std::exchange(file->io_open, OpenAsRequestsDo));

    // A play list from the web must not name files on the disk, nor one on the disk reach out to the web.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", IsRemote(url) ? "http,https,httpproxy,tcp,tls,crypto" : "file,crypto",
                0);
    // A "%" in the name of a picture is no place for a number.
    av_dict_set(&options, "pattern_type", "none", 0);
    av_dict_set(&options, "rw_timeout", kStallTimeoutMicroseconds, 0);
    // If libav also sees the start of a second picture, it takes a photo for a film, or for nothing.
    if (IsNamedLikePicture(url)) av_dict_set(&options, "formatprobesize", "2048", 0);
    const int result = avformat_open_input(&file, ToLocation(url).c_str(), nullptr, &options);
    av_dict_free(&options);
    Check(result);

    m_File = Own<avformat_close_input>(file);
    if (file->pb) m_Size = avio_size(file->pb);
    m_IsPhoto = std::string_view(file->iformat->name) == "jpeg_pipe" && !av_match_ext(url.c_str(), "mjpeg,mjpg");
    Check(avformat_find_stream_info(file, nullptr));
}

std::unique_ptr<MovieReader::Track> MovieReader::OpenTrack(int mediaType) const {
    const AVCodec* codec = nullptr;
    const int index = av_find_best_stream(m_File.get(), static_cast<AVMediaType>(mediaType), -1, -1, &codec, 0);
    if (index == AVERROR_STREAM_NOT_FOUND) return nullptr;

    AVStream& stream = *m_File->streams[Check(index)];
    auto decoder = Own<avcodec_free_context>(avcodec_alloc_context3(codec));
    Check(avcodec_parameters_to_context(decoder.get(), stream.codecpar));
    if (std::max(decoder->width, decoder->height) > kLongestPictureSide)
        decoder->thread_count = kThreadsForLargePictures;
    Check(avcodec_open2(decoder.get(), codec, nullptr));
    const double origin = m_File->start_time == AV_NOPTS_VALUE ? 0 : m_File->start_time / double{AV_TIME_BASE};
    return std::unique_ptr<Track>(new Track{stream, std::move(decoder), origin, GetStatedLength()});
}

bool MovieReader::MayBringSound() const {
    return m_Audio && !m_IsAtEnd && m_KeptPictures.size() < kMostKeptPictures;
}

bool MovieReader::ReadPacket() {
    const bool hasRoom = m_Sink.hasRoomForFrames();
    if (hasRoom && !m_KeptPictures.empty()) {
        const Handle<AVPacket> picture = std::move(m_KeptPictures.front());
        m_KeptPictures.pop_front();
        DecodePacket(*picture);
        return true;
    }
    if (!m_IsAtEnd) {
        Handle<AVPacket> packet = Own<av_packet_free>(av_packet_alloc());
        const int result = av_read_frame(m_File.get(), packet.get());
        m_IsAtEnd = result == AVERROR_EOF || (result == AVERROR(EIO) && m_Size < 0);
        if (!m_IsAtEnd) {
            Check(result);
            const bool isPicture = m_Video && packet->stream_index == m_Video->stream.index;
            isPicture && !hasRoom ? m_KeptPictures.push_back(std::move(packet)) : DecodePacket(*packet);
            return true;
        }
    }
    if (!m_KeptPictures.empty()) return true;

    for (Track* track : {m_Video.get(), m_Audio.get()}) {
        if (track) Decode(*track, nullptr);
    }
    if (!HasDecoded()) Check(m_LatestDamage);
    CheckLength();
    return false;
}

void MovieReader::DecodePacket(const AVPacket& packet) {
    NoteTimes(packet);
    for (Track* track : {m_Video.get(), m_Audio.get()}) {
        if (track && packet.stream_index == track->stream.index) Decode(*track, &packet);
    }
}

void MovieReader::NoteTimes(const AVPacket& packet) {
    const double unit = av_q2d(m_File->streams[packet.stream_index]->time_base);
    const double duration = packet.duration * unit;
    if (packet.pts != AV_NOPTS_VALUE) m_LatestStamp = std::max(m_LatestStamp, packet.pts * unit + duration);
    if (m_Video && packet.stream_index == m_Video->stream.index) m_Video->packetDuration = duration;
}

bool MovieReader::HasDecoded() const {
    return (m_Video && m_Video->endTime > 0) || (m_Audio && m_Audio->endTime > 0);
}

double MovieReader::GetStatedLength() const {
    const bool isStated =
        m_File->duration != AV_NOPTS_VALUE && m_File->duration_estimation_method != AVFMT_DURATION_FROM_BITRATE;
    return isStated ? m_File->duration / double{AV_TIME_BASE} : 0;
}

void MovieReader::CheckLength() const {
    // Some formats count their duration from the first time stamp, and others from 0.
    const double length = std::max({m_Video ? m_Video->endTime : 0, m_Audio ? m_Audio->endTime : 0, m_LatestStamp});
    const AVIOContext* stream = m_File->pb;
    const bool isCutOff = stream && stream->eof_reached && stream->pos < m_Size;
    if (isCutOff || length + kLengthTolerance < GetStatedLength()) throw std::runtime_error("It ends too early");
}

void MovieReader::Decode(Track& track, const AVPacket* packet) {
    // Damage costs the pictures or the sound that it touches, and the movie plays on.
    const int sent = avcodec_send_packet(track.decoder.get(), packet);
    if (sent < 0) m_LatestDamage = sent;
    const auto frame = Own<av_frame_free>(av_frame_alloc());
    for (;;) {
        const int result = avcodec_receive_frame(track.decoder.get(), frame.get());
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
        if (result < 0) {
            m_LatestDamage = result;
            continue;
        }
        &track == m_Video.get() ? DeliverFrame(*frame) : DeliverSound(*frame);
    }
}

void MovieReader::DeliverFrame(AVFrame& frame) {
    if (m_IsPhoto && m_Video->endTime > 0) return;

    const AVRational aspect = av_guess_sample_aspect_ratio(m_File.get(), &m_Video->stream, &frame);
    const double pixelAspect = aspect.num > 0 ? av_q2d(aspect) : 1;
    const Vector2f naturalSize{static_cast<float>(frame.width * pixelAspect), static_cast<float>(frame.height)};

    const AVRational rate = av_guess_frame_rate(m_File.get(), &m_Video->stream, nullptr);
    const double frameTime = rate.num > 0 && rate.den > 0 ? 1 / av_q2d(rate) : kUsualFrameTime;
    const double time = m_Video->Place(frame);
    m_Video->endTime = std::min(time + std::max(frameTime, m_Video->packetDuration), m_Video->GetLatestTime());
    m_Sink.addFrame({time, m_Video->endTime, naturalSize, ConvertPicture(frame, m_Scaler)});
}

void MovieReader::DeliverSound(AVFrame& frame) {
    if (frame.ch_layout.order == AV_CHANNEL_ORDER_UNSPEC) {
        av_channel_layout_default(&frame.ch_layout, frame.ch_layout.nb_channels);
    }
    const auto converted = Own<av_frame_free>(av_frame_alloc());
    av_channel_layout_default(&converted->ch_layout, 2);
    converted->sample_rate = kMovieSampleRate;
    converted->format = AV_SAMPLE_FMT_FLT;

    // It sets itself up from the first frame, and has to start anew when the format changes.
    if (!m_Resampler || swr_convert_frame(m_Resampler.get(), converted.get(), &frame) < 0) {
        m_Resampler = Own<swr_free>(swr_alloc());
        Check(swr_convert_frame(m_Resampler.get(), converted.get(), &frame));
    }

    const double time = m_Audio->Place(frame);
    m_Audio->endTime = time + converted->nb_samples / double{kMovieSampleRate};
    const auto* samples = reinterpret_cast<const float*>(converted->data[0]);
    m_Sink.addSound({time, m_Audio->endTime, {samples, samples + 2 * converted->nb_samples}});
}

}  // namespace vexil
