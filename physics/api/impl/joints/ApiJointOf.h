#pragma once

#include "physics/api/impl/joints/ApiJoint.h"
#include "physics/scene/Scene.h"

namespace ph {

/// The pattern of every kind: `Interface` is its public side and `Core` its core joint.
template <class Interface, class Core>
class ApiJointOf : public ApiJoint, public Interface {
public:
    using Desc = typename Interface::Desc;
    using Settings = typename Core::Settings;

    /// `word` is how the kind's `loadFromDesc` names itself in reports.
    ApiJointOf(ApiScene& owner, Scene& coreScene, const Desc& desc, const char* word)
        : ApiJoint(owner, coreScene.getJoints().create<Core>(buildCoreDesc(desc), desc), desc), classWord(word) {}

    void loadFromDesc(const Desc& desc) final {
        const auto guard = lockForWriting("loadFromDesc");
        if (!guard || refusesDesc(classWord, desc)) return;
        core().loadFromDesc(buildCoreDesc(desc), desc);
        initFromDesc(desc);
    }

    void saveToDesc(Desc& desc) const final {
        saveCommonToDesc(desc);
        static_cast<Settings&>(desc) = settings();
    }

protected:
    Core& core() const { return static_cast<Core&>(*coreJoint); }
    const Settings& settings() const { return core().getSettings(); }

    /// Replaces one setting. The caller holds the lock.
    template <class Value>
    void change(Value Settings::* setting, const Value& value) {
        Settings changed = settings();
        changed.*setting = value;
        core().setSettings(changed);
    }

    /// The same for a setting that acts only with its flag, which is then raised; and wakes the actors.
    template <class Value, class Flag>
    void switchOn(Flag flag, Value Settings::* setting, const Value& value) {
        change(setting, value);
        change(&Settings::flags, settings().flags | flag);
        wakeActors();
    }

private:
    const char* classWord;
};

}  // namespace ph
