#pragma once

#include "physics/foundation/Allocator.h"

namespace ph {

class Observable;

enum class ObserverEvent : uint32_t {
    kLastObserverLeft = 2,  ///< An observable sends this to itself.
    kReleased = 256,        ///< The observed object is about to go away.
};

/// Something that wants to hear from the objects it watches.
class Observer {
public:
    virtual ~Observer() = default;
    virtual void onEvent(ObserverEvent event, Observable& source) = 0;
};

/// An object with a list of observers, which it does not own.
class Observable : public Observer {
public:
    void addObserver(Observer& observer) { observers.push_back(&observer); }

    /// The last observer takes the freed place. An unknown observer changes nothing.
    void removeObserver(Observer& observer);

    /// Tells the observers in list order. An observer may remove itself when told.
    void notifyObservers(ObserverEvent event);

    size_t getObserverCount() const { return observers.size(); }

    void onEvent(ObserverEvent, Observable&) override {}

private:
    PhArray<Observer*> observers;
};

}  // namespace ph
