/*
 * Keeps a page on the screen while other processes lay it out and paint it. Update drives up to
 * two of them: m_Copy answers orders for what is shown, and m_Next lays out the page for a newer
 * view or more resources and then replaces it. Scroll, GoTo and Tap only gather what the user did
 * in m_Order, because one order is under way at a time. An exception from either copy ends both
 * and leaves an error page for good.
 */
#include "platform/services/webview/BackgroundPage.h"

#include <stdexcept>

#include "base/Clock.h"

namespace vexil {

/// Resources that arrive one by one wait for each other so long, in seconds, or until none is missing.
constexpr double kPause = 0.5;

bool BackgroundPage::Update() {
    if (m_ErrorPage) return false;
    bool hasAnswer = false;
    try {
        if (m_IsWaiting && !m_Copy->IsBusy()) {
            TakeAnswer();
            hasAnswer = true;
        }
        // The link is to be found where the user saw it.
        if (m_Order.tap && !m_IsWaiting) SendOrder();
        // The swap waits for an open answer, since that is still to be read from m_Copy. Moving
        // the new copy in ends the old one, and m_HasOrder makes the new one paint even if the
        // user did nothing.
        if (m_Next && !m_IsWaiting && !m_Next->IsBusy()) {
            m_Copy = std::move(m_Next);
            m_HasOrder = true;
            m_PauseEnd = TimeSinceLaunch() + kPause;
        }
        if (m_Copy && !m_IsWaiting && m_HasOrder) SendOrder();
        if (!m_Next && IsOutdated()) StartNext();
    } catch (const std::runtime_error& error) {
        m_Copy.reset();
        m_Next.reset();
        m_ErrorPage.emplace(MakeErrorPage(error.what()), "");
        return true;
    }
    return hasAnswer;
}

bool BackgroundPage::IsLoading() const {
    const PageResources& resources = m_Page.GetResources();
    return !m_ErrorPage && (!m_Picture || m_Next || m_HasOrder || m_IsWaiting || m_NextView != m_View ||
                            resources.IsLoading() || resources.CountFinished() != m_NextResources);
}

const Canvas* BackgroundPage::GetPicture(Vector2f viewSize, int sharpness) {
    m_View = {viewSize, sharpness};
    if (m_ErrorPage) return &m_ErrorPage->GetPicture(viewSize, sharpness);
    if (!m_Next && IsOutdated()) StartNext();
    return m_Picture ? &*m_Picture : nullptr;
}

void BackgroundPage::Scroll(float distance) {
    m_Order.distance += distance;
    m_HasOrder = true;
}

void BackgroundPage::GoTo(const std::string& anchor) {
    m_Page.GoTo(anchor);
    // A scroll not yet sent was meant for the old place and must not shift the new one.
    m_Order.distance = 0;
    m_HasOrder = true;
}

void BackgroundPage::Tap(Vector2f point) {
    if (!m_Picture) return;
    m_Order.tap = point;
    m_HasOrder = true;
}

bool BackgroundPage::IsOutdated() const {
    if (m_View.sharpness == 0) return false;
    const PageResources& resources = m_Page.GetResources();
    const bool isLate = resources.CountFinished() != m_NextResources;
    // The pause starts when a new copy takes over: a resource that finishes 0.2 seconds later
    // waits 0.3 more, unless it was the last.
    return m_NextView != m_View || (isLate && (!resources.IsLoading() || TimeSinceLaunch() >= m_PauseEnd));
}

void BackgroundPage::StartNext() {
    m_NextView = m_View;
    m_NextResources = m_Page.GetResources().CountFinished();
    m_Next = std::make_unique<PageCopy>(m_Page, m_View);
}

void BackgroundPage::SendOrder() {
    // Kept so that TakeAnswer can tell whether the page was sent elsewhere before the answer came.
    m_Order.place = m_SentPlace = m_Page.GetPlace();
    m_Copy->Send(std::exchange(m_Order, {}));
    m_HasOrder = false;
    m_IsWaiting = true;
}

void BackgroundPage::TakeAnswer() {
    PageCopy::Answer answer = m_Copy->ReadAnswer();
    m_IsWaiting = false;
    m_Picture = std::move(answer.picture);
    m_Link = std::move(answer.link);
    for (const std::string& address : answer.resources) m_Page.GetResources().Fetch(address);
    // Unless the user has gone elsewhere meanwhile.
    if (m_Page.GetPlace() == m_SentPlace)
        m_Page.SetPlace({answer.scrollOffset, answer.isAtAnchor ? m_SentPlace.anchor : ""});
}

}  // namespace vexil
