#include "transport/address/SystemAddress.h"

#include <arpa/inet.h>

#include <charconv>

#include "base/text/Strings.h"
#include "transport/socket/SocketLayer.h"
#include "transport/text/Itoa.h"

namespace vexil::net {
namespace {

constexpr std::string_view kLocalHost = "localhost";
constexpr std::string_view kBroadcast = "255.255.255.255";

bool BeginsWithDigit(std::string_view text) {
    return !text.empty() && text[0] >= '0' && text[0] <= '9';
}

/// A host name may begin with a digit too.
bool IsNumeric(std::string_view text) {
    return !text.empty() && text.substr(0, text.find(':')).find_first_not_of("-.0123456789") == text.npos;
}

uint16_t ParsePort(std::string_view text) {
    constexpr size_t kMaxDigits = 10;
    text = text.substr(0, kMaxDigits);
    uint64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return static_cast<uint16_t>(number);
}

uint32_t ParseDottedQuad(std::string_view text) {
    constexpr size_t kMaxLength = 22;
    return inet_addr(std::string(text.substr(0, std::min(text.find(':'), kMaxLength))).c_str());
}

}  // namespace

std::optional<SystemAddress> SystemAddress::Resolve(std::string_view host, uint16_t port) {
    const std::optional<std::string> quad = IsNumeric(host) ? std::string(host) : SocketLayer::DomainNameToIP(host);
    if (!quad) return std::nullopt;
    // A typing error must not become a call to everyone on the local network.
    const uint32_t ip = ParseDottedQuad(*quad);
    return ip != INADDR_NONE || host == kBroadcast ? std::optional(SystemAddress{ip, port}) : std::nullopt;
}

void SystemAddress::SetBinaryAddress(std::string_view text) {
    if (EqualsIgnoreCase(text.substr(0, kLocalHost.size()), kLocalHost)) {
        ip = kLoopbackIp;
        const std::string_view rest = text.substr(kLocalHost.size());
        if (rest.starts_with(':') && BeginsWithDigit(rest.substr(1))) port = ParsePort(rest.substr(1));
        return;
    }

    if (!IsNumeric(text)) {
        if (const std::optional<SystemAddress> found = Resolve(text, port)) ip = found->ip;
        return;
    }
    ip = ParseDottedQuad(text);
    const size_t colon = text.find(':');
    if (colon < text.size() - 1) port = ParsePort(text.substr(colon + 1));
}

std::string SystemAddress::ToString(bool withPort) const {
    if (!IsAssigned()) return "UNASSIGNED_SYSTEM_ADDRESS";

    char quad[INET_ADDRSTRLEN];
    inet_ntop(AF_INET, &ip, quad, sizeof quad);
    return withPort ? quad + (':' + Itoa(port, 10)) : quad;
}

}  // namespace vexil::net
