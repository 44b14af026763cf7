// The web view lays out pages in copies of the process. If another thread is just then within the address sanitizer's
// allocator, GCC's leaves it locked for good in the copy, whose page never comes.
#ifdef __SANITIZE_ADDRESS__

#include <pthread.h>

namespace __sanitizer {
void StackDepotLockAll();
void StackDepotUnlockAll();
}  // namespace __sanitizer
namespace __lsan {
void LockAllocator();
void UnlockAllocator();
}  // namespace __lsan

namespace {

void Lock() {
    __lsan::LockAllocator();
    __sanitizer::StackDepotLockAll();
}

void Unlock() {
    __sanitizer::StackDepotUnlockAll();
    __lsan::UnlockAllocator();
}

[[maybe_unused]] const int kIsRegistered = pthread_atfork(Lock, Unlock, Unlock);

}  // namespace

#endif
