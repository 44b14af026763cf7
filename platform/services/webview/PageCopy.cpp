/*
 * Lays out and paints a page in a forked process, which inherits the page's memory and so need not
 * be sent it. Orders go there as packets over a socket pair, and one byte comes back when the
 * layout or an order is done. The picture travels through a file in memory: it is written before
 * the byte is sent, so ReadAnswer must wait until IsBusy has returned false. Each answer
 * overwrites the last, which allows only one order at a time.
 */
#include "platform/services/webview/PageCopy.h"

#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "base/Clock.h"

namespace vexil {
namespace {

/// In seconds. Enough for many megabytes of text.
constexpr double kMostPatience = 10;
constexpr size_t kLongestAnchor = 1024;

/// An order as it is sent, before its anchor.
struct Message {
    float scrollOffset;
    float distance;
    bool hasTap;
    Vector2f tap;
};

/// Closes what the copy has of the game's files and connections. Else a server would not notice that the game hangs up.
void KeepOnly(int a, int b) {
    const auto [first, second] = std::minmax(a, b);
    close_range(STDERR_FILENO + 1, first - 1, 0);
    close_range(first + 1, second - 1, 0);
    close_range(second + 1, ~0u, 0);
}

}  // namespace

/// Precedes the pixels of an answer. After these come the link and the resources, with zeros between them.
struct PageCopy::Header {
    int width;  ///< In points, as the next one.
    int height;
    int sharpness;
    float scrollOffset;
    bool isAtAnchor;
    size_t textLength;
};

PageCopy::PageCopy(WebPage& page, const View& view) : m_StartTime(TimeSinceLaunch()) {
    int sockets[2];
    // If this or fork fails, the constructor still returns, and the first IsBusy finds no living
    // peer and throws.
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, sockets) != 0) return;
    m_Socket = sockets[0];
    m_AnswerFile = memfd_create("page", MFD_CLOEXEC);
    const pid_t game = getpid();
    m_Process = fork();
    if (m_Process == 0) Work(page, view, sockets[1], game);
    // While the game held the copy's end too, the socket would stay open after the copy's death,
    // and IsBusy would notice only by the time limit.
    close(sockets[1]);
}

PageCopy::~PageCopy() {
    // A failed fork leaves -1, and kill would take that for every process that the game may
    // signal.
    if (m_Process > 0) {
        kill(m_Process, SIGKILL);
        while (waitpid(m_Process, nullptr, 0) < 0 && errno == EINTR) continue;
    }
    for (const int file : {m_Socket, m_AnswerFile}) {
        if (file >= 0) close(file);
    }
}

bool PageCopy::IsBusy() {
    if (!m_IsBusy) return false;
    char signal;
    const ssize_t received = recv(m_Socket, &signal, 1, MSG_DONTWAIT);
    const bool isAlive = received > 0 || (received < 0 && errno == EAGAIN);
    // A byte that has come is accepted however late it is. Only silence for more than ten seconds
    // counts as a hang.
    if (!isAlive || (received < 0 && TimeSinceLaunch() > m_StartTime + kMostPatience))
        throw std::runtime_error("The page cannot be shown.");
    return m_IsBusy = received < 0;
}

void PageCopy::Send(const Order& order) {
    const Message message{order.place.scrollOffset, order.distance, order.tap.has_value(),
                          order.tap.value_or(Vector2f())};
    // The anchor needs no length of its own, because this kind of socket keeps the bounds of each
    // packet. It is cut to what the buffer in Work can hold.
    const std::string bytes = std::string(reinterpret_cast<const char*>(&message), sizeof(message)) +
                              order.place.anchor.substr(0, kLongestAnchor);
    send(m_Socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    m_IsBusy = true;
    m_StartTime = TimeSinceLaunch();
}

void PageCopy::Work(WebPage& page, const View& view, int socket, pid_t game) noexcept {
    // Its death is an answer, and no matter for a crash handler or a core file.
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) std::signal(signal, SIG_DFL);
    prctl(PR_SET_DUMPABLE, 0);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != game) _exit(0);  // It died before that.
    // This also closes the copy's duplicate of the game's end of the socket. With that open, recv
    // below would not return 0 once the game has gone.
    KeepOnly(socket, m_AnswerFile);

    page.GetPicture(view.size, view.sharpness);
    // Sends the zero that ends the string. A packet without any bytes would look like a closed
    // socket to IsBusy.
    send(socket, "", 1, MSG_NOSIGNAL);
    char bytes[sizeof(Message) + kLongestAnchor];
    // Until the game has gone.
    for (ssize_t length; (length = recv(socket, bytes, sizeof(bytes), 0)) > 0;) {
        Message message;
        std::memcpy(&message, bytes, sizeof(message));
        // Sought before SetPlace moves the page, since the point belongs to the picture painted
        // last.
        const std::string link = message.hasTap ? page.FindLink(message.tap) : "";
        page.SetPlace({message.scrollOffset, std::string(bytes + sizeof(message), bytes + length)});
        if (message.distance != 0) page.Scroll(message.distance);
        WriteAnswer(page, view, link);
        send(socket, "", 1, MSG_NOSIGNAL);
    }
    _exit(0);
}

void PageCopy::WriteAnswer(WebPage& page, const View& view, std::string text) const {
    Canvas picture = page.GetPicture(view.size, view.sharpness);
    // With the link "a" and the resources "b" and "c", the text is a, zero, b, zero, c. Without a
    // link it begins with a zero, so the first part that ReadAnswer takes is still the link.
    for (const std::string& address : page.GetResources().GetAddresses()) text += '\0' + address;
    const Vector2f size = picture.GetSize();
    const WebPage::Place& place = page.GetPlace();
    Header header{static_cast<int>(size.x), static_cast<int>(size.y), picture.GetSharpness(),
                  place.scrollOffset,       !place.anchor.empty(),    text.size()};
    const size_t pixels = picture.GetPixels().size() * sizeof(ColorRGBA32);
    const iovec parts[] = {{&header, sizeof(header)}, {picture.GetRow(0), pixels}, {text.data(), text.size()}};
    // Written from the start of the file over the last answer; textLength tells where a shorter
    // one ends. A partial write kills the copy, and the game gets an error instead of a torn
    // picture.
    const ssize_t written = pwritev(m_AnswerFile, parts, std::size(parts), 0);
    if (written != static_cast<ssize_t>(sizeof(header) + pixels + text.size())) std::abort();
}

PageCopy::Answer PageCopy::ReadAnswer() const {
    off_t place = 0;
    const auto read = [&](void* bytes, size_t size) { place += pread(m_AnswerFile, bytes, size, place); };
    Header header{};
    read(&header, sizeof(header));
    Answer answer{.picture = Canvas(header.width, header.height, header.sharpness),
                  .scrollOffset = header.scrollOffset,
                  .isAtAnchor = header.isAtAnchor,
                  .link = {},
                  .resources = {}};
    read(answer.picture.GetRow(0), answer.picture.GetPixels().size() * sizeof(ColorRGBA32));
    std::string text(header.textLength, '\0');
    read(text.data(), text.size());

    std::istringstream parts(text);
    std::getline(parts, answer.link, '\0');
    for (std::string address; std::getline(parts, address, '\0');) answer.resources.push_back(address);
    return answer;
}

}  // namespace vexil
