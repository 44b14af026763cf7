#pragma once

#include "tests/transport/support/TestNetwork.h"

namespace vexil::net {

/// Makes a test peer a NAT facilitator. On a request it asks both sides for their ports and, once both have answered,
/// tells them to begin. It knows no internal addresses, so only external ports are probed.
class FacilitatorDouble {
public:
    explicit FacilitatorDouble(TestPeer& peer);
    ~FacilitatorDouble() { m_Peer.onPacket = nullptr; }

    /// ID_NAT_BEGIN_AT_TIME, with its time stamp.
    static BitStream MakeOrder(TimeMS time, uint16_t attemptId, const SystemAddress& target, const NetGUID& targetGuid,
                               bool isRequester);

private:
    struct Attempt {
        NetGUID requester;
        NetGUID target;
        int answers = 0;
    };

    void OnRequest(const NetGUID& requester, const NetGUID& target);
    void OnAnswer(uint16_t attemptId);

    TestPeer& m_Peer;
    std::vector<Attempt> m_Attempts;  ///< By id.
};

}  // namespace vexil::net
