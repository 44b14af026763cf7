#include "engine/scripting/scripts/ScriptFields.h"

#include "base/Log.h"
#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Rect.h"
#include "base/math/Vector4.h"
#include "base/text/Strings.h"
#include "engine/animation/AnimationCurve.h"
#include "engine/scripting/objects/NativeRecord.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/transfer/BitField.h"
#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

/// Classes may contain each other, so the walk has to end somewhere.
constexpr int kMaxDepth = 8;

bool IsStored(MonoClass* klass, MonoClassField* field, bool storesPrivateFields) {
    constexpr uint32_t kNeverStored =
        MONO_FIELD_ATTR_STATIC | MONO_FIELD_ATTR_INIT_ONLY | MONO_FIELD_ATTR_NOT_SERIALIZED;
    const uint32_t flags = mono_field_get_flags(field);
    if (flags & kNeverStored) return false;
    const bool isPublic = (flags & MONO_FIELD_ATTR_FIELD_ACCESS_MASK) == MONO_FIELD_ATTR_PUBLIC;
    return isPublic || storesPrivateFields || HasAttribute(klass, field, GetCommonClasses().serializeField);
}

int GetTypeCode(MonoClass* klass) {
    return mono_type_get_type(mono_class_get_type(klass));
}

bool IsEngineObject(MonoClass* klass) {
    return GetTypeCode(klass) == MONO_TYPE_CLASS && IsSubclassOf(klass, GetCommonClasses().object);
}

bool IsSerializableClass(MonoClass* klass) {
    return (mono_class_get_flags(klass) & MONO_TYPE_ATTR_SERIALIZABLE) && !IsAbstractClass(klass) &&
           GetMonoManager().GetAssemblyIndexOfImage(mono_class_get_image(klass)) >= 0;
}

bool IsList(MonoClass* klass) {
    return mono_class_get_image(klass) == mono_get_corlib() && std::string_view(mono_class_get_name(klass)) == "List`1";
}

/// Calls `visit` with a value of the native type that has the layout of a managed value type, and the type's flags.
template <class Visitor>
void VisitValueType(MonoClass* klass, const char* fieldName, Visitor visit) {
    const CommonClasses& common = GetCommonClasses();
    if (mono_class_is_enum(klass)) {
        klass = mono_class_from_mono_type(mono_class_enum_basetype(klass));
        if (klass == mono_get_byte_class()) return visit(uint8_t{}, kMetaSimple);
        if (klass != mono_get_int32_class()) return LogError(Format("Unsupported enum type: %s", fieldName));
    }
    if (klass == mono_get_boolean_class() || klass == mono_get_byte_class()) {
        return visit(uint8_t{}, kMetaSimple | kMetaBoolean);
    }
    if (klass == mono_get_int32_class()) return visit(int32_t{}, kMetaSimple);
    if (klass == mono_get_single_class()) return visit(float{}, kMetaSimple);
    if (klass == common.vector2) return visit(Vector2f{}, kMetaSimple);
    if (klass == common.vector3) return visit(Vector3f{}, kMetaSimple);
    if (klass == common.vector4) return visit(Vector4f{}, kMetaSimple);
    if (klass == common.rect) return visit(Rectf{}, kMetaSimple);
    if (klass == common.quaternion) return visit(Quaternionf{}, kMetaSimple);
    if (klass == common.matrix4x4) return visit(Matrix4x4f{}, kMetaSimple);
    if (klass == common.color) return visit(ColorRGBAf{}, kMetaSimple);
    if (klass == common.layerMask) return visit(BitField{}, kMetaSimple);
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

Sequence OpenList(MonoObject*& slot, MonoClass* listClass) {
    MonoObject* list = GetOrCreate(slot, listClass);
    MonoType* itemsType = mono_field_get_type(mono_class_get_field_from_name(listClass, "_items"));
    return {mono_class_get_element_class(mono_class_from_mono_type(itemsType)), FieldNamed<MonoArray*>(list, "_items"),
            &FieldNamed<int32_t>(list, "_size")};
}

/// The objects on the walk's path are on the stack, so the collector leaves them, and their fields, in place.
template <class Pass>
class FieldWalker {
public:
    explicit FieldWalker(Pass& transfer) : m_Transfer(transfer) {}

    void WalkObject(MonoObject* instance, MonoClass* klass, int depth) {
        const CommonClasses& common = GetCommonClasses();
        MonoClass* base = mono_class_get_parent(klass);
        if (base && base != common.monoBehaviour && base != common.scriptableObject) WalkObject(instance, base, depth);

        const bool storesPrivateFields = HasAttribute(klass, common.serializePrivateVariables);
        void* iterator = nullptr;
        while (MonoClassField* field = mono_class_get_fields(klass, &iterator)) {
            if (IsStored(klass, field, storesPrivateFields) && !WalkField(instance, klass, field, depth)) return;
        }
        if (klass == common.guiStyle && m_Transfer.ChangesData()) CallMethodByName(instance, "Apply");
    }

private:
    /// False if the field would nest too deeply, which ends the walk of its class.
    bool WalkField(MonoObject* instance, MonoClass* owner, MonoClassField* field, int depth) {
        const char* name = mono_field_get_name(field);
        const uint32_t offset = mono_field_get_offset(field);
        MonoClass* klass = mono_class_from_mono_type(mono_field_get_type(field));
        // Only a field of a reference type is aligned for a pointer.
        const auto slot = [&]() -> MonoObject*& { return FieldAt<MonoObject*>(instance, offset); };

        if (klass == mono_get_double_class()) {
            m_Transfer.Transfer(FieldAt<double>(instance, offset), name, kMetaSimple);
        } else if (mono_class_is_valuetype(klass)) {
            VisitValueType(klass, name, [&]<class T>(T, MetaFlags flags) {
                m_Transfer.Transfer(FieldAt<T>(instance, offset), name, flags);
                if constexpr (sizeof(T) == 1) m_Transfer.Align();
            });
        } else if (klass == mono_get_string_class()) {
            TransferString(FieldAt<MonoString*>(instance, offset), name, kMetaSimple);
        } else if (IsEngineObject(klass)) {
            TransferReference(slot(), klass, name, kMetaSimple);
        } else if (klass == GetCommonClasses().animationCurve) {
            m_Transfer.Transfer(NativeRecord<AnimationCurve>(GetOrCreate(slot(), klass)).Get(), name, kMetaSimple);
        } else if (GetTypeCode(klass) == MONO_TYPE_SZARRAY) {
            return WalkSequence({mono_class_get_element_class(klass), FieldAt<MonoArray*>(instance, offset)}, name,
                                depth);
        } else if (IsList(klass)) {
            return WalkSequence(OpenList(slot(), klass), name, depth);
        } else if (GetTypeCode(klass) == MONO_TYPE_CLASS && klass != owner) {
            if (depth >= kMaxDepth) return false;
            if (!IsSerializableClass(klass)) return true;
            TransferNested(slot(), klass, name, mono_class_get_name(klass), kMetaSimple, depth);
        }
        return true;
    }

    bool WalkSequence(const Sequence& sequence, const char* name, int depth) {
        MonoClass* klass = sequence.elementClass;
        if (mono_class_is_valuetype(klass)) {
            VisitValueType(klass, name, [&]<class T>(T, MetaFlags flags) {
                TransferValues<T>(sequence, name, klass == mono_get_boolean_class() ? flags : kMetaSimple);
            });
        } else if (klass == mono_get_string_class()) {
            TransferElements<MonoString*>(sequence, name, "vector",
                                          [&](MonoString*& slot) { TransferString(slot, "data", kMetaNone); });
        } else if (IsEngineObject(klass)) {
            TransferElements<MonoObject*>(sequence, name, "vector", [&](MonoObject*& slot) {
                TransferReference(slot, klass, "data", kMetaNone);
            });
        } else if (GetTypeCode(klass) == MONO_TYPE_CLASS) {
            if (depth >= kMaxDepth) return false;
            if (!IsSerializableClass(klass)) return true;
            const auto element = [&](MonoObject*& slot) {
                TransferNested(slot, klass, "data", "Generic Mono", kMetaNone, depth);
            };
            TransferElements<MonoObject*>(sequence, name, mono_class_get_name(klass), element, Reuse::kIfSameSize);
        }
        return true;
    }

    void TransferString(MonoString*& slot, const char* name, MetaFlags flags) {
        std::string text = Pass::kIsWriting ? MonoStringToString(slot) : "";
        m_Transfer.Transfer(text, name, flags);
        if (Pass::kIsReading) StoreReference(slot, MonoStringNew(text));
    }

    void TransferReference(MonoObject*& slot, MonoClass* klass, const char* name, MetaFlags flags) {
        const InstanceID oldID = GetWrapperInstanceID(slot);
        InstanceID id = oldID;
        const std::string typeName = Pass::kIsBuildingTypeTree ? Format("PPtr<$%s>", mono_class_get_name(klass)) : "";
        m_Transfer.TransferField(name, typeName.c_str(), nullptr, flags, [&] { m_Transfer.TransferInstanceID(id); });
        if (!Pass::kIsReading && id == oldID) return;

        MonoObject* wrapper = InstanceIDToScriptWrapper(id);
        StoreReference(slot, IsInstanceOf(wrapper, klass) ? wrapper : nullptr);
    }

    void TransferNested(MonoObject*& slot, MonoClass* klass, const char* name, const char* typeName, MetaFlags flags,
                        int depth) {
        MonoObject* nested = GetOrCreate(slot, klass);
        m_Transfer.TransferField(name, typeName, nullptr, flags, [&] { WalkObject(nested, klass, depth + 1); });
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

    /// Whether reading keeps the array, and with it the objects in it.
    enum class Reuse { kNever, kIfSameSize };

    template <class Reference, class Element>
    void TransferElements(const Sequence& sequence, const char* name, const char* typeName, Element transferElement,
                          Reuse reuse = Reuse::kNever) {
        m_Transfer.TransferField(name, typeName, nullptr, kMetaSimple, [&] {
            const size_t size = m_Transfer.BeginArray(sequence.GetSize());
            if constexpr (Pass::kIsBuildingTypeTree) {
                transferElement(GetArrayElements<Reference>(AllocateArray(sequence.elementClass, 1)).front());
            } else {
                const bool keep = reuse == Reuse::kIfSameSize && sequence.items && sequence.GetSize() == size;
                if (Pass::kIsReading && !keep) sequence.Reallocate(size);
                for (Reference& slot : sequence.GetElements<Reference>()) transferElement(slot);
            }
            m_Transfer.EndArray();
        });
    }

    Pass& m_Transfer;
};

}  // namespace

template <class Pass>
void TransferScriptInstance(Pass& transfer, MonoObject* instance, MonoClass* klass) {
    FieldWalker<Pass>(transfer).WalkObject(instance, klass, 0);
}

template void TransferScriptInstance(TypeTreeTransfer&, MonoObject*, MonoClass*);
template void TransferScriptInstance(BinaryWriteTransfer&, MonoObject*, MonoClass*);
template void TransferScriptInstance(BinaryReadTransfer&, MonoObject*, MonoClass*);
template void TransferScriptInstance(PPtrRemapTransfer&, MonoObject*, MonoClass*);

}  // namespace vexil
