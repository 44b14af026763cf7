#pragma once

// Finalizers run on a thread of the runtime, but the records they give up belong to the main thread.

namespace vexil {

/// For any thread.
void QueueFinalizedRecord(void* record, void (*release)(void* record));

/// Releases what was queued. The main thread calls it once in a frame.
void ReleaseFinalizedRecords();

}  // namespace vexil
