#include "physics/foundation/Observable.h"

#include "physics/foundation/containers/SwapRemove.h"

namespace ph {

void Observable::removeObserver(Observer& observer) {
    if (swapRemove(observers, &observer) && observers.empty()) onEvent(ObserverEvent::kLastObserverLeft, *this);
}

void Observable::notifyObservers(ObserverEvent event) {
    for (size_t i = 0; i < observers.size();) {
        Observer* const told = observers[i];
        told->onEvent(event, *this);
        // If it left the list, another observer now stands in its place.
        if (i < observers.size() && observers[i] == told) ++i;
    }
}

}  // namespace ph
