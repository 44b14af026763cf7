#include "engine/network/ping/EchoSocket.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <utility>

namespace vexil {
namespace {

class IcmpSocket final : public EchoSocket {
public:
    explicit IcmpSocket(int descriptor) : m_Descriptor(descriptor) {}
    ~IcmpSocket() override { Close(); }

    bool SetReceiveTimeout(int seconds) override {
        const timeval timeout{.tv_sec = seconds};
        return setsockopt(m_Descriptor, SOL_SOCKET, SO_RCVTIMEO, &timeout, sizeof timeout) == 0;
    }

    bool Connect(const std::string& ip) override {
        const sockaddr_in target{.sin_family = AF_INET, .sin_addr = {inet_addr(ip.c_str())}};
        return connect(m_Descriptor, reinterpret_cast<const sockaddr*>(&target), sizeof target) == 0;
    }

    ssize_t Send(std::span<const uint8_t> datagram) override {
        return send(m_Descriptor, datagram.data(), datagram.size(), 0);
    }

    ssize_t Receive(std::span<uint8_t> buffer) override { return recv(m_Descriptor, buffer.data(), buffer.size(), 0); }

    bool Close() override { return m_Descriptor < 0 || close(std::exchange(m_Descriptor, -1)) == 0; }

private:
    int m_Descriptor;
};

}  // namespace

std::unique_ptr<EchoSocket> OpenIcmpSocket() {
    const int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_ICMP);
    return descriptor >= 0 ? std::make_unique<IcmpSocket>(descriptor) : nullptr;
}

}  // namespace vexil
