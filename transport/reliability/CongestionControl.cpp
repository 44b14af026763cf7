#include "transport/reliability/CongestionControl.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/math/Scalar.h"

namespace vexil::net {
namespace {

constexpr double kMinWindow = 2;
constexpr double kMaxWindow = 512;
/// 2,000 bytes a second.
constexpr double kMaxSendPeriod = 500;
constexpr uint32_t kBlockDatagrams = 33;
/// Round trips count as steady while they drift by no more than this share of their mean over a block.
constexpr double kSteadyDrift = 0.1;

double CapSendPeriod(double sendPeriod) {
    return std::min(sendPeriod, kMaxSendPeriod);
}

/// Near 0 on a fast link and 1 on the slowest, which backs off more gently and recovers faster.
double Slowness(double sendPeriod) {
    return (sendPeriod + 1) * (sendPeriod + 1) / ((kMaxSendPeriod + 1) * (kMaxSendPeriod + 1));
}

}  // namespace

uint64_t CongestionControl::GetBytesPerSecondLimit() const {
    return m_IsInSlowStart ? 0 : SaturatingCast<uint64_t>(1'000'000 / m_SendPeriod);
}

size_t CongestionControl::GetTransmissionBandwidth(TimeUS elapsed, size_t unacknowledgedBytes) {
    return m_IsInSlowStart ? GetWindowBytes() - std::min(GetWindowBytes(), unacknowledgedBytes) : EarnBudget(elapsed);
}

size_t CongestionControl::GetRetransmissionBandwidth(TimeUS elapsed) {
    return m_IsInSlowStart ? GetWindowBytes() : EarnBudget(elapsed);
}

size_t CongestionControl::EarnBudget(TimeUS elapsed) {
    const auto owed = static_cast<double>(std::min<int64_t>(m_Budget, 0));
    m_Budget = SaturatingCast<int32_t>(owed + static_cast<double>(std::min(elapsed, kMaxElapsed)) / m_SendPeriod);
    return static_cast<size_t>(std::max<int64_t>(m_Budget, 0));
}

std::optional<TimeUS> CongestionControl::GetTimeUntilBandwidth(size_t unacknowledgedBytes) const {
    if (m_IsInSlowStart) return GetWindowBytes() > unacknowledgedBytes ? std::optional<TimeUS>(0) : std::nullopt;
    const auto needed = static_cast<double>(1 - std::min<int64_t>(m_Budget, 0));
    return SaturatingCast<TimeUS>(std::ceil(needed * m_SendPeriod));
}

void CongestionControl::OnSendBytes(size_t bytes) {
    if (!m_IsInSlowStart) m_Budget -= static_cast<int64_t>(bytes);
}

void CongestionControl::OnAck(const Ack& ack) {
    if (std::isfinite(ack.arrivalRate) && ack.arrivalRate > 0) m_PeerArrivalRate = ack.arrivalRate;
    if (!m_IsInSlowStart) return UpdateSendPeriodPerBlock(ack);

    m_BlockStart = m_NextNumber;
    m_Window = std::clamp(ack.acknowledgedBytesTotal / static_cast<double>(m_MTU), kMinWindow, kMaxWindow);
    if (m_Window == kMaxWindow) EndSlowStart();
}

void CongestionControl::OnLoss() {
    if (m_IsInSlowStart) return EndSlowStart();
    if (!m_HadLossInBlock) IncreaseSendPeriod();
    m_HadLossInBlock = true;
}

void CongestionControl::EndSlowStart() {
    // Without a rate to go by, the window is all there is.
    if (m_PeerArrivalRate == 0) return;
    m_IsInSlowStart = false;
    m_SendPeriod = CapSendPeriod(1 / m_PeerArrivalRate);
}

void CongestionControl::UpdateSendPeriodPerBlock(const Ack& ack) {
    // A link that was not kept busy says nothing of how much it could take.
    if (!ack.isContinuousSend) return BeginBlock();

    m_RoundTrips.push_back(ack.roundTrip);
    if (m_RoundTrips.size() > kBlockDatagrams) m_RoundTrips.pop_front();
    const bool isPastBlock =
        ack.datagramNumber.IsNewerThan(m_BlockStart) && ack.datagramNumber.StepsFrom(m_BlockStart) >= kBlockDatagrams;
    if (!isPastBlock || m_RoundTrips.size() < kBlockDatagrams) return;

    if (!m_HadLossInBlock) {
        const double mean = std::accumulate(m_RoundTrips.begin(), m_RoundTrips.end(), 0.0) / kBlockDatagrams;
        const double drift = static_cast<double>(m_RoundTrips.back()) - static_cast<double>(m_RoundTrips.front());
        if (drift > kSteadyDrift * mean) {
            IncreaseSendPeriod();
        } else if (drift >= -kSteadyDrift * mean) {
            DecreaseSendPeriod();
        }
    }
    m_HadLossInBlock = false;
    BeginBlock();
}

void CongestionControl::BeginBlock() {
    m_BlockStart = m_NextNumber;
    m_RoundTrips.clear();
}

void CongestionControl::IncreaseSendPeriod() {
    m_SendPeriod = CapSendPeriod(m_SendPeriod * (1.04 - 0.02 * Slowness(m_SendPeriod)));
}

void CongestionControl::DecreaseSendPeriod() {
    m_SendPeriod *= 0.99 - 0.01 * Slowness(m_SendPeriod);
}

}  // namespace vexil::net
