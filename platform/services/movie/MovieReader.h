#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/overlay/Canvas.h"

struct AVFormatContext;
struct AVFrame;
struct AVPacket;
struct SwrContext;
struct SwsContext;

namespace vexil {

inline constexpr int kMovieSampleRate = 44100;

/// Times are in seconds from the start of the movie.
struct MovieFrame {
    double time;
    double endTime;
    Vector2f naturalSize;  ///< As the movie means it to be shown; the picture may be smaller.
    Canvas picture;
};

struct MovieSound {
    double time;
    double endTime;
    std::vector<float> samples;  ///< Left and right in turn.
};

/// Takes a movie file or stream apart and decodes it. Every call may wait for the network, and throws
/// `std::runtime_error` if the movie is missing, cut or wholly unreadable.
class MovieReader {
public:
    struct Sink {
        std::function<void(MovieFrame)> addFrame;
        std::function<void(MovieSound)> addSound;
        /// Until there is, pictures are kept as they are in the file.
        std::function<bool()> hasRoomForFrames;
    };

    static bool IsRemote(const std::string& url);

    /// Setting `isCancelled` makes a waiting call give up.
    MovieReader(const std::string& url, const std::atomic<bool>& isCancelled, Sink sink);
    ~MovieReader();

    /// Decodes one packet into the sink, or keeps it. False at the end.
    bool ReadPacket();
    /// Whether it pays to read on without room for frames. Many files store a second of pictures before its sound.
    bool MayBringSound() const;

private:
    struct Track;
    template <class T>
    using Handle = std::unique_ptr<T, void (*)(T*)>;

    void Open(const std::string& url, const std::atomic<bool>& isCancelled);
    std::unique_ptr<Track> OpenTrack(int mediaType) const;
    void DecodePacket(const AVPacket& packet);
    void NoteTimes(const AVPacket& packet);
    /// A null packet drains the decoder.
    void Decode(Track& track, const AVPacket* packet);
    bool HasDecoded() const;
    /// In seconds; 0 if the file does not say, or only by its size.
    double GetStatedLength() const;
    /// libav takes a cut file for a shorter one, and so do its newer versions if a server does not give the rest.
    void CheckLength() const;
    void DeliverFrame(AVFrame& frame);
    void DeliverSound(AVFrame& frame);

    Sink m_Sink;
    Handle<AVFormatContext> m_File{nullptr, nullptr};
    std::unique_ptr<Track> m_Video;
    std::unique_ptr<Track> m_Audio;
    std::deque<Handle<AVPacket>> m_KeptPictures;
    /// In bytes; below 0 if the server does not say, and libav then takes the end for an error. As it was at the start:
    /// libav forgets it when a server that has hung up does not give the rest.
    int64_t m_Size = 0;
    bool m_IsAtEnd = false;  ///< Of the file.
    /// Only its first picture counts. Phones store a copy of a photo, or a map of its lights, behind it.
    bool m_IsPhoto = false;
    Handle<SwsContext> m_Scaler{nullptr, nullptr};
    Handle<SwrContext> m_Resampler{nullptr, nullptr};
    double m_LatestStamp = 0;  ///< In seconds, where the packets of all tracks have reached.
    int m_LatestDamage = 0;    ///< libav's error; 0 while there is none.
};

}  // namespace vexil
