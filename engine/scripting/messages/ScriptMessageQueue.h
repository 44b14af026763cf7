#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <variant>
#include <vector>

namespace vexil {

/// Nothing, an integer, a float, a text, or an array of arguments.
struct ScriptMessageArgument
    : std::variant<std::monostate, int32_t, float, std::string, std::vector<ScriptMessageArgument>> {
    using variant::variant;
};

/// A call of a method, by name, on the scripts of one game object.
struct ScriptMessage {
    std::string objectName;  ///< As `GameObject::Find` takes it.
    std::string methodName;
    ScriptMessageArgument argument;
};

/// Carries messages from native code on any thread to scripts on the main thread.
class ScriptMessageQueue {
public:
    /// Arrays nest this deep, the argument itself included; what lies deeper arrives as null.
    static constexpr int kMaxDepth = 10;

    static ScriptMessageQueue& Get();

    void Add(ScriptMessage message);

    /// Delivers all messages in order, also those that are added meanwhile. One that nobody receives is reported.
    void DeliverAll();

private:
    std::recursive_mutex m_Mutex;
    std::deque<ScriptMessage> m_Messages;
};

}  // namespace vexil
