/*
 * Runs a test in a forked child that first moves into its own user and network namespaces. The
 * parent keeps its network and learns the result from the exit status.
 */
#include "tests/transport/support/PrivateNetwork.h"

#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <string>

#include "transport/socket/NetSocket.h"

namespace vexil::net {
namespace {

void Write(const char* file, const std::string& text) {
    std::ofstream(file) << text;
}

bool EnterPrivateNetwork(int mtu) {
    // Read before unshare, after which the group is unmapped and its real number is hidden.
    const std::string group = std::to_string(getegid());
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
    const NetSocket socket(SocketLayer::CreateBoundSocket(0));
    ifreq device{.ifr_ifrn = {"lo"}};
    device.ifr_mtu = mtu;
    if (ioctl(socket.descriptor, SIOCSIFMTU, &device) != 0) return false;
    // The flags share a union with the MTU, so they may be set only after the MTU's ioctl.
    device.ifr_flags = IFF_UP;
    if (ioctl(socket.descriptor, SIOCSIFFLAGS, &device) != 0) return false;

    // The kernel refuses an unprivileged gid_map until setgroups is denied.
    Write("/proc/self/setgroups", "deny");
    Write("/proc/self/gid_map", "0 " + group + " 1");
    Write("/proc/sys/net/ipv4/ping_group_range", "0 0");
    return true;
}

}  // namespace

int RunInPrivateNetwork(const std::function<int()>& test, int mtu) {
    constexpr int kNotAllowed = 255;
    const pid_t child = fork();
    if (child == 0) _exit(EnterPrivateNetwork(mtu) ? test() : kNotAllowed);

    int status;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status) == kNotAllowed ? -1 : WEXITSTATUS(status);
}

}  // namespace vexil::net
