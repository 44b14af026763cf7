#pragma once

#include <memory>
#include <type_traits>
#include <utility>

namespace ph {

template <typename Signature>
class FunctionRef;

/// A callable passed down the stack. It never allocates, and must not outlive what it was made from.
template <typename Result, typename... Arguments>
class FunctionRef<Result(Arguments...)> {
public:
    template <typename Callable>
        requires std::is_invocable_r_v<Result, const Callable&, Arguments...>
    FunctionRef(const Callable& callable)
        : target(std::addressof(callable)), trampoline([](const void* object, Arguments... arguments) -> Result {
              return (*static_cast<const Callable*>(object))(std::forward<Arguments>(arguments)...);
          }) {}

    Result operator()(Arguments... arguments) const {
        return trampoline(target, std::forward<Arguments>(arguments)...);
    }

private:
    const void* target;
    Result (*trampoline)(const void*, Arguments...);
};

}  // namespace ph
