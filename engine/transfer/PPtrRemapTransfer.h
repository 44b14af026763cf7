#pragma once

#include "engine/transfer/TransferBase.h"

namespace vexil {

/// Sees every reference that a remap pass visits.
class GenerateIDFunctor {
public:
    /// Answers what the reference should become. `flags` are those of the field and of all it lies in.
    virtual int32_t GenerateInstanceID(int32_t instanceID, MetaFlags flags) = 0;

protected:
    ~GenerateIDFunctor() = default;
};

/// The pass that visits references to engine objects, and nothing else.
class PPtrRemapTransfer : public TransferBase<PPtrRemapTransfer> {
public:
    static constexpr bool kIsRemapping = true;

    /// With `writeBack` each reference takes the functor's answer; without, the pass only looks.
    PPtrRemapTransfer(GenerateIDFunctor& functor, TransferFlags flags, bool writeBack)
        : TransferBase(flags), m_Functor(functor), m_WriteBack(writeBack) {}

    template <class Members>
    void TransferField(const char* /*name*/, const char* /*typeName*/, void* /*address*/, MetaFlags flags,
                       Members members) {
        const MetaFlags outerFlags = std::exchange(m_MetaFlags, m_MetaFlags | flags);
        members();
        m_MetaFlags = outerFlags;
    }

    template <class T>
    void TransferBasicData(T&) {}

    template <class Container>
    void TransferArray(Container& data, MetaFlags = kMetaNone) {
        for (auto& element : data) Transfer(element, "data");
    }

    template <class Bytes>
    void TransferTypelessData(Bytes&, const char* /*name*/, MetaFlags = kMetaNone) {}

    void TransferInstanceID(int32_t& instanceID) {
        const int32_t answer = m_Functor.GenerateInstanceID(instanceID, m_MetaFlags);
        if (m_WriteBack) instanceID = answer;
    }

    bool ChangesData() const { return m_WriteBack; }

private:
    GenerateIDFunctor& m_Functor;
    MetaFlags m_MetaFlags = kMetaNone;
    bool m_WriteBack;
};

}  // namespace vexil
