#pragma once

#include <functional>

namespace vexil::net {

/// Runs `test` in a child process that has a network of its own, with nothing in it but a loopback device of that MTU.
/// It may also ping there, if that can be had. Answers the test's result, from 0 to 254, or -1 where the system does
/// not allow such networks.
int RunInPrivateNetwork(const std::function<int()>& test, int mtu = 65536);

}  // namespace vexil::net
