#include "physics/spatial/PruningPool.h"

namespace ph::Spatial {

void PruningPool::Reserve(size_t capacity) {
    objects.reserve(std::min(capacity, kMaxObjects));
    boxes.reserve(std::min(capacity, kMaxObjects));
}

bool PruningPool::AddObject(Prunable& object) {
    if (objects.size() == kMaxObjects) return false;
    objects.emplace_back();
    boxes.emplace_back();

    // Every later section moves its first object to its end, which opens a gap at the end of the object's own.
    const auto ownSection = static_cast<size_t>(object.section);
    for (size_t section = kSectionCount - 1; section > ownSection; --section) {
        moveEntry(sectionEnds[section - 1], sectionEnds[section]++);
    }
    const size_t index = sectionEnds[ownSection]++;
    objects[index] = &object;
    object.handle = static_cast<uint16_t>(index);
    object.boxValid = false;
    return true;
}

void PruningPool::RemoveObject(Prunable& object) {
    // Each section fills the gap with its last object and so passes the gap on to the next.
    size_t gap = object.handle;
    for (auto section = static_cast<size_t>(object.section); section < kSectionCount; ++section) {
        const size_t last = --sectionEnds[section];
        moveEntry(last, gap);
        gap = last;
    }
    objects.pop_back();
    boxes.pop_back();
    object.handle = Prunable::kNoHandle;
}

const PhBounds3& PruningPool::GetObjectBox(Prunable& object) {
    if (!object.boxValid) {
        boxes[object.handle] = object.ComputeWorldBox();
        object.boxValid = true;
    }
    return boxes[object.handle];
}

std::span<const PhBounds3> PruningPool::GetQueryableBoxes() {
    for (Prunable* object : GetQueryableObjects()) GetObjectBox(*object);
    return std::span(boxes).first(sectionEnds[kLastQueryable]);
}

void PruningPool::moveEntry(size_t from, size_t to) {
    if (from == to) return;
    boxes[to] = boxes[from];
    objects[to] = objects[from];
    objects[to]->handle = static_cast<uint16_t>(to);
}

}  // namespace ph::Spatial
