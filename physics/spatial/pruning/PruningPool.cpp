#include "physics/spatial/pruning/PruningPool.h"

namespace ph::Spatial {

void PruningPool::Reserve(size_t capacity) {
    objects.reserve(std::min(capacity, kMaxObjects));
    boxes.reserve(std::min(capacity, kMaxObjects));
}

bool PruningPool::AddObject(Prunable& object, IndexCallback onMoved) {
    if (objects.size() == kMaxObjects) return false;
    objects.emplace_back();
    boxes.emplace_back();

    // Every later section moves its first object to its end, which opens a gap at the end of the object's own.
    const auto ownSection = static_cast<size_t>(object.section);
    for (size_t section = kSectionCount - 1; section > ownSection; --section) {
        moveEntry(sectionEnds[section - 1], sectionEnds[section]++, onMoved);
    }
    const size_t index = sectionEnds[ownSection]++;
    objects[index] = &object;
    object.handle = static_cast<uint16_t>(index);
    object.boxValid = false;
    return true;
}

void PruningPool::RemoveObject(Prunable& object, IndexCallback onMoved) {
    // Each section fills the gap with its last object and so passes the gap on to the next.
    size_t gap = object.handle;
    for (auto section = static_cast<size_t>(object.section); section < kSectionCount; ++section) {
        const size_t last = --sectionEnds[section];
        moveEntry(last, gap, onMoved);
        gap = last;
    }
    objects.pop_back();
    boxes.pop_back();
    object.handle = Prunable::kNoHandle;
}

void PruningPool::computeBox(Prunable& object) {
    boxes[object.handle] = object.ComputeWorldBox();
    object.boxValid = true;
}

std::span<const PhBounds3> PruningPool::GetQueryableBoxes() {
    for (Prunable* object : GetQueryableObjects()) GetObjectBox(*object);
    return GetCachedBoxes();
}

void PruningPool::moveEntry(size_t from, size_t to, IndexCallback onMoved) {
    if (from == to) return;
    boxes[to] = boxes[from];
    objects[to] = objects[from];
    objects[to]->handle = static_cast<uint16_t>(to);
    onMoved(static_cast<uint32_t>(from), static_cast<uint32_t>(to));
}

}  // namespace ph::Spatial
