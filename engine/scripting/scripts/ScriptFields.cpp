#include "engine/scripting/scripts/ScriptFields.h"

#include <map>
#include <unordered_map>

#include "base/Log.h"
#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Rect.h"
#include "base/math/Vector4.h"
#include "base/text/Strings.h"
#include "engine/animation/curves/AnimationCurve.h"
#include "engine/scripting/objects/NativeRecord.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/GCHandle.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/scripts/StoredFields.h"
#include "engine/transfer/BitField.h"
#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

/// Classes may contain each other, so the walk has to end somewhere.
constexpr int kMaxDepth = 8;
constexpr MetaFlags kBooleanFlags = kMetaSimple | kMetaBoolean;

using enum FieldKind;

/// Calls `visit` with a value of the native type that has the layout of a managed value type. Passes over other kinds.
template <class Visitor>
void VisitValueType(FieldKind kind, Visitor visit) {
    switch (kind) {
        case kBoolean:
        case kByte:
        case kByteEnum: return visit(uint8_t{});
        case kInt: return visit(int32_t{});
        case kFloat: return visit(float{});
        case kDouble: return visit(double{});
        case kVector2: return visit(Vector2f{});
        case kVector3: return visit(Vector3f{});
        case kVector4: return visit(Vector4f{});
        case kRect: return visit(Rectf{});
        case kQuaternion: return visit(Quaternionf{});
        case kMatrix: return visit(Matrix4x4f{});
        case kColor: return visit(ColorRGBAf{});
        case kLayerMask: return visit(BitField{});
        default: return;
    }
}

/// Whether the field is stored and may be null. A reference to an engine object has an ID for that.
bool IsNullable(const StoredField& field) {
    if (field.form != StoredField::Form::kSingle) return IsStoredKind(field.kind);
    return field.kind == kString || field.kind == kCurve || field.kind == kNested;
}

/// Such a field ends the walk of its class.
bool NestsTooDeeply(const StoredField& field, int depth) {
    return depth >= kMaxDepth && (field.kind == kNested || field.kind == kOtherClass);
}

/// No stored object of the class is shorter. It may take no bytes at all.
size_t GetMinimumStoredBytes(MonoClass* klass, int depth) {
    const StoredClass& stored = GetStoredFields(klass);
    size_t bytes = stored.base ? GetMinimumStoredBytes(stored.base, depth) : 0;
    for (const StoredField& field : stored.fields) {
        if (NestsTooDeeply(field, depth)) break;
        if (!IsStoredKind(field.kind)) continue;

        size_t least = sizeof(int32_t);  // A count, or a byte with its padding.
        if (field.form == StoredField::Form::kSingle) {
            if (field.kind == kNested) least = GetMinimumStoredBytes(field.klass, depth + 1);
            VisitValueType(field.kind, [&](auto value) { least = std::max(least, sizeof value); });
        }
        bytes += least;
    }
    return bytes;
}

/// What a single value or an element is stored as.
std::string GetStoredTypeName(FieldKind kind) {
    std::string name = kind == kString ? "string" : kind == kReference ? "reference" : "curve";
    VisitValueType(kind, [&]<class T>(T) { name = SerializeTraits<T>::GetTypeString(); });
    return name;
}

/// Adds the fields of a class and its bases. Classes may contain each other, so a nested one goes by its number in
/// `classes`, where it is added if it is new.
void ListStoredFields(MonoClass* owner, std::vector<MonoClass*>& classes, std::string& text) {
    const StoredClass& stored = GetStoredFields(owner);
    if (stored.base) ListStoredFields(stored.base, classes, text);
    for (const StoredField& field : stored.fields) {
        if (!IsStoredKind(field.kind)) continue;
        std::string type = GetStoredTypeName(field.kind);
        if (field.kind == kNested) {
            const auto known = std::ranges::find(classes, field.klass);
            type = std::to_string(known - classes.begin());
            if (known == classes.end()) classes.push_back(field.klass);
        }
        text += Format("%s%s %s,", type.c_str(), field.form == StoredField::Form::kSingle ? "" : "[]", field.name);
    }
}

MonoObject* GetOrCreate(MonoObject*& slot, MonoClass* klass) {
    if (!slot) StoreReference(slot, CreateManagedObject(klass));
    return slot;
}

/// The elements of an array field or of a list.
struct Sequence {
    size_t GetSize() const { return listSize ? *listSize : GetArrayElements<char>(items).size(); }

    template <class T>
    std::span<T> GetElements() const {
        return GetArrayElements<T>(items).first(GetSize());
    }

    /// Puts a new, zeroed array in place.
    void Reallocate(size_t size) const {
        StoreReference(items, AllocateArray(elementClass, size));
        if (listSize) *listSize = static_cast<int32_t>(size);
    }

    MonoClass* elementClass;
    MonoArray*& items;
    int32_t* listSize = nullptr;  ///< A list uses only the start of its array.
};

Sequence OpenSequence(MonoObject* instance, const StoredField& field) {
    if (field.form == StoredField::Form::kArray) return {field.klass, FieldAt<MonoArray*>(instance, field.offset)};
    MonoObject* list = GetOrCreate(FieldAt<MonoObject*>(instance, field.offset), field.listClass);
    return {field.klass, FieldAt<MonoArray*>(list, field.listItemsOffset),
            &FieldAt<int32_t>(list, field.listSizeOffset)};
}

/// The objects of a field that reading it changes. May hold null.
std::vector<MonoObject*> ListObjectsToRead(MonoObject* instance, const StoredField& field) {
    std::vector<MonoObject*> objects{FieldAt<MonoObject*>(instance, field.offset)};
    if (objects.front() && field.form != StoredField::Form::kSingle && field.kind == kNested) {
        std::ranges::copy(OpenSequence(instance, field).GetElements<MonoObject*>(), std::back_inserter(objects));
    }
    return objects;
}

/// The objects that a reading or a search for references has been through. Cells of a grid that know their neighbours
/// lead to each other in millions of ways.
class VisitedObjects {
public:
    /// False if it has come to the object before, and had at least as far to go from there.
    bool Add(MonoObject* object, MonoClass* klass = nullptr, int depth = 0) {
        const auto [position, isNew] = m_Entries.try_emplace({object, klass});
        Entry& entry = position->second;
        if (isNew) {
            entry.pin = GCHandle::Pinned(object);
        } else if (entry.depth <= depth) {
            return false;
        }
        entry.depth = depth;
        return true;
    }

private:
    struct Entry {
        int depth;
        GCHandle pin;  ///< The address must stay its own.
    };
    std::map<std::pair<MonoObject*, MonoClass*>, Entry> m_Entries;
};

/// The nested objects of an original or its copy, by the order in which the walk has come to them.
class NestedObjects {
public:
    /// Adds the object if it is new.
    uint32_t GetIndex(MonoObject* object) {
        const auto [position, isNew] = m_Indices.try_emplace(object, static_cast<uint32_t>(m_Objects.size()));
        if (isNew) m_Objects.push_back(GCHandle::Pinned(object));  // The address must stay its own.
        return position->second;
    }

    size_t GetCount() const { return m_Objects.size(); }
    MonoObject* Get(size_t index) const { return m_Objects[index].Get(); }

private:
    std::unordered_map<MonoObject*, uint32_t> m_Indices;
    std::vector<GCHandle> m_Objects;
};

/// The objects on the walk's path are on the stack, so the collector leaves them, and their fields, in place.
template <class Pass>
class FieldWalker {
public:
    explicit FieldWalker(Pass& transfer) : m_Transfer(transfer) {}

    void WalkInstance(MonoObject* instance, MonoClass* klass) {
        WalkObject(instance, klass, 0);
        // Those that are met on the way join the end.
        for (size_t i = 0; i < m_Nested.GetCount(); ++i) {
            MonoObject* nested = m_Nested.Get(i);
            WalkObject(nested, mono_object_get_class(nested), 0);
        }
        for (size_t i = 0; i < m_Nested.GetCount(); ++i) ApplyStyle(m_Nested.Get(i));
    }

private:
    void WalkObject(MonoObject* instance, MonoClass* klass, int depth) {
        const StoredClass& stored = GetStoredFields(klass);
        if (stored.base) WalkObject(instance, stored.base, depth);

        for (const StoredField& field : stored.fields) {
            if (NestsTooDeeply(field, depth)) return;
            if (field.kind == kUnsupportedEnum) LogError(Format("Unsupported enum type: %s", field.name));
            if (IsNullable(field) && !TransferPresence(FieldAt<MonoObject*>(instance, field.offset))) continue;
            if (field.isReadInto) MakeRoomToRead(FieldAt<MonoObject*>(instance, field.offset));
            if (field.form == StoredField::Form::kSingle) {
                WalkSingle(instance, field, depth);
            } else if (IsStoredKind(field.kind) || (Pass::kIsReading && !m_Transfer.HasFlag(kTransferCloning))) {
                WalkSequence(OpenSequence(instance, field), field, depth);
            }
        }
    }

    /// A file holds a nested object within the one that refers to it, as one of the field's class. Between objects in
    /// memory each is moved once, whatever class it is of, and they know each other as before.
    bool KeepsObjects() const {
        return m_Transfer.HasFlag(kTransferCloning) || (Pass::kIsRemapping && m_Transfer.ChangesData());
    }

    void ApplyStyle(MonoObject* nested) {
        const bool isStyle = mono_object_get_class(nested) == GetCommonClasses().guiStyle;
        if (isStyle && m_Transfer.ChangesData()) CallMethodByName(nested, "Apply");
    }

    /// Whether there is an object to visit. Files have no null: they hold an object with default values in its place.
    template <class Reference>
    bool TransferPresence(Reference& slot) {
        if (Pass::kIsRemapping) return slot;
        if (!m_Transfer.HasFlag(kTransferCloning)) return true;
        int32_t isPresent = slot != nullptr;
        m_Transfer.TransferBasicData(isPresent);
        if (!isPresent) slot = nullptr;
        return isPresent;
    }

    /// The constructor may have passed on the object that it has put there, so that one is read into, once: an object
    /// in two fields is two in a file. A style may be one that the engine shares, such as `GUIStyle.none`.
    void MakeRoomToRead(MonoObject*& slot) {
        if (!Pass::kIsReading || !slot) return;
        const bool isStyle = mono_object_get_class(slot) == GetCommonClasses().guiStyle;
        if (isStyle || !m_Visited.Add(slot)) slot = nullptr;
    }

    void WalkSingle(MonoObject* instance, const StoredField& field, int depth) {
        // Only a field of a reference type is aligned for a pointer.
        const auto slot = [&]() -> MonoObject*& { return FieldAt<MonoObject*>(instance, field.offset); };
        if (field.kind == kString) {
            TransferString(FieldAt<MonoString*>(instance, field.offset), field.name, kMetaSimple);
        } else if (field.kind == kReference) {
            TransferReference(slot(), slot(), field.klass, field.name, kMetaSimple);
        } else if (field.kind == kCurve) {
            const NativeRecord<AnimationCurve> curve(GetOrCreate(slot(), field.klass));
            m_Transfer.Transfer(curve.Get(), field.name, kMetaSimple);
        } else if (field.kind == kNested) {
            TransferNested(slot(), field.klass, field.name, mono_class_get_name(field.klass), kMetaSimple, depth);
        } else {
            const MetaFlags flags = field.kind == kBoolean || field.kind == kByte ? kBooleanFlags : kMetaSimple;
            VisitValueType(field.kind, [&]<class T>(T) {
                T& value = FieldAt<T>(instance, field.offset);
                m_Transfer.Transfer(value, field.name, flags);
                if constexpr (sizeof(T) == 1) {
                    m_Transfer.Align();
                    if (field.kind == kBoolean) NormalizeBooleans({&value, 1});
                }
            });
        }
    }

    void WalkSequence(const Sequence& sequence, const StoredField& field, int depth) {
        if (field.kind == kString) {
            TransferElements<MonoString*>(sequence, field, "vector", sizeof(int32_t), [&](MonoString*& slot) {
                if (TransferPresence(slot)) TransferString(slot, "data", kMetaNone);
            });
        } else if (field.kind == kReference) {
            const std::span<MonoObject*> initial = sequence.GetElements<MonoObject*>();
            size_t index = 0;
            TransferElements<MonoObject*>(sequence, field, "vector", sizeof(LocalIdentifier), [&](MonoObject*& slot) {
                MonoObject* former = index < initial.size() ? initial[index] : nullptr;
                TransferReference(slot, former, field.klass, "data", kMetaNone);
                ++index;
            });
        } else if (field.kind == kNested) {
            const bool mayBeNull = m_Transfer.HasFlag(kTransferCloning);
            const size_t leastBytes =
                Pass::kIsReading && !mayBeNull ? GetMinimumStoredBytes(field.klass, depth + 1) : 0;
            const auto element = [&](MonoObject*& slot) {
                if (!TransferPresence(slot)) return;
                if (field.isReadInto) MakeRoomToRead(slot);
                TransferNested(slot, field.klass, "data", "Generic Mono", kMetaNone, depth);
            };
            TransferElements<MonoObject*>(sequence, field, mono_class_get_name(field.klass), leastBytes, element);
        } else {
            const MetaFlags flags = field.kind == kBoolean ? kBooleanFlags : kMetaSimple;
            VisitValueType(field.kind, [&]<class T>(T) { TransferValues<T>(sequence, field.name, flags); });
            if (field.kind == kBoolean) NormalizeBooleans(sequence.GetElements<uint8_t>());
        }
    }

    /// Scripts compare booleans as bytes, so any other true than 1 would differ from it.
    static void NormalizeBooleans(std::span<uint8_t> values) {
        if constexpr (Pass::kIsReading) {
            for (uint8_t& value : values) value = value != 0;
        }
    }

    void TransferString(MonoString*& slot, const char* name, MetaFlags flags) {
        std::string text = Pass::kIsWriting ? MonoStringToString(slot) : "";
        m_Transfer.Transfer(text, name, flags);
        if (Pass::kIsReading) StoreReference(slot, MonoStringNew(text));
    }

    /// `initial` is what the constructor has put there. It stays where a file holds null, as it does for what the
    /// constructor takes from the resources.
    void TransferReference(MonoObject*& slot, MonoObject* initial, MonoClass* klass, const char* name,
                           MetaFlags flags) {
        const InstanceID oldID = GetWrapperInstanceID(slot);
        InstanceID id = oldID;
        const std::string typeName = Pass::kIsBuildingTypeTree ? Format("PPtr<$%s>", mono_class_get_name(klass)) : "";
        m_Transfer.TransferField(name, typeName.c_str(), nullptr, flags, [&] { m_Transfer.TransferInstanceID(id); });
        if (!Pass::kIsReading && id == oldID) return;
        if (Pass::kIsReading && id == 0 && !m_Transfer.HasFlag(kTransferCloning)) return StoreReference(slot, initial);

        MonoObject* wrapper = InstanceIDToScriptWrapper(id);
        StoreReference(slot, IsInstanceOf(wrapper, klass) ? wrapper : nullptr);
    }

    void TransferNested(MonoObject*& slot, MonoClass* klass, const char* name, const char* typeName, MetaFlags flags,
                        int depth) {
        if (KeepsObjects()) return TransferIndex(slot);
        MonoObject* nested = GetOrCreate(slot, klass);
        if (Pass::kIsRemapping && !m_Visited.Add(nested, klass, depth)) return;
        m_Transfer.TransferField(name, typeName, nullptr, flags, [&] { WalkObject(nested, klass, depth + 1); });
        ApplyStyle(nested);
    }

    /// The fields of a new object follow later.
    void TransferIndex(MonoObject*& slot) {
        uint32_t index = Pass::kIsReading ? 0 : m_Nested.GetIndex(slot);
        MonoClass* klass = Pass::kIsReading ? nullptr : mono_object_get_class(slot);
        m_Transfer.TransferBasicData(index);
        m_Transfer.TransferBasicData(klass);
        if (!Pass::kIsReading) return;

        if (index < m_Nested.GetCount()) return StoreReference(slot, m_Nested.Get(index));
        if (!slot || mono_object_get_class(slot) != klass) StoreReference(slot, CreateManagedObject(klass));
        m_Nested.GetIndex(slot);
    }

    template <class T>
    void TransferValues(const Sequence& sequence, const char* name, MetaFlags flags) {
        std::vector<T> values;
        if constexpr (Pass::kIsWriting) {
            const std::span<T> elements = sequence.GetElements<T>();
            values.assign(elements.begin(), elements.end());
        }
        m_Transfer.Transfer(values, name, flags);
        if constexpr (Pass::kIsReading) {
            sequence.Reallocate(values.size());
            std::ranges::copy(values, sequence.GetElements<T>().begin());
        }
    }

    template <class Reference, class Element>
    void TransferElements(const Sequence& sequence, const StoredField& field, const char* typeName,
                          size_t minElementBytes, Element transferElement) {
        m_Transfer.TransferField(field.name, typeName, nullptr, kMetaSimple, [&] {
            const bool addsSpare = field.kind == kNested && m_Transfer.HasFlag(kTransferSpareElements);
            const size_t size = m_Transfer.BeginArray(sequence.GetSize() + addsSpare, minElementBytes);
            if constexpr (!Pass::kIsBuildingTypeTree) {
                // Nested objects are read in place, if their number stays.
                const bool keep = field.kind == kNested && sequence.items && sequence.GetSize() == size;
                if (Pass::kIsReading && !keep) sequence.Reallocate(size);
                for (Reference& slot : sequence.GetElements<Reference>()) transferElement(slot);
            }
            if (Pass::kIsBuildingTypeTree || addsSpare) {
                transferElement(GetArrayElements<Reference>(AllocateArray(sequence.elementClass, 1)).front());
            }
            m_Transfer.EndArray();
        });
    }

    Pass& m_Transfer;
    VisitedObjects m_Visited;
    NestedObjects m_Nested;
};

}  // namespace

template <class Pass>
void TransferScriptInstance(Pass& transfer, MonoObject* instance, MonoClass* klass) {
    FieldWalker<Pass>(transfer).WalkInstance(instance, klass);
}

const char* FindSharedField(MonoObject* one, MonoObject* other) {
    for (MonoClass* klass = mono_object_get_class(one); klass; klass = GetStoredFields(klass).base) {
        for (const StoredField& field : GetStoredFields(klass).fields) {
            if (!field.isReadInto || field.klass == GetCommonClasses().guiStyle) continue;
            const std::vector<MonoObject*> others = ListObjectsToRead(other, field);
            for (MonoObject* object : ListObjectsToRead(one, field)) {
                if (object && std::ranges::count(others, object)) return field.name;
            }
        }
    }
    return nullptr;
}

std::string DescribeStoredFields(MonoClass* klass) {
    std::vector<MonoClass*> classes{klass};
    std::string text;
    for (size_t i = 0; i < classes.size(); ++i) {
        ListStoredFields(classes[i], classes, text);
        text += ";";
    }
    return text;
}

template void TransferScriptInstance(TypeTreeTransfer&, MonoObject*, MonoClass*);
template void TransferScriptInstance(BinaryWriteTransfer&, MonoObject*, MonoClass*);
template void TransferScriptInstance(BinaryReadTransfer&, MonoObject*, MonoClass*);
template void TransferScriptInstance(PPtrRemapTransfer&, MonoObject*, MonoClass*);

}  // namespace vexil
