/*
 * Creates and destroys D6 joints and gives access to their descriptor by property code, with one
 * function for each value type. Setters obtain the descriptor through the joint's edit() and
 * getters through get(), so changes do not bypass the joint. Motions and drive types travel as a
 * single integer that holds a small code for each of the six entries, which codeAt and packCodes
 * take apart and put together. Force, torque and the broken state are results that the joint
 * supplies, and setting them is ignored.
 */
#include "physics/dynamics/DynD6Joint.h"

#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

SimD6Joint* findJoint(DynHandle handle, const char* caller) {
    return DynLookup<SimD6Joint>(handle, caller,
                                 [](SimContext& c, uint32_t index) { return c.dynamics.d6Joints.lookup(index); });
}

// At two bits for each code, a word uses its low 12 bits.
constexpr size_t kCodesInWord = 6;

uint32_t codeAt(uint32_t word, size_t index) {
    // The multiplication binds first, then the shift, then the mask. With the word 36 (binary
    // 100100), index 0 gives 0, index 1 gives 9 & 3 = 1 and index 2 gives 2 & 3 = 2.
    return word >> 2 * index & 3;
}

// The inverse of codeAt: codes 0, 1, 2, 0, 0, 0 give 4 + 32 = 36. Each code must be below 4, or
// its upper bits would run into the next entry.
template <class Code>
uint32_t packCodes(Code code) {
    uint32_t word = 0;
    for (size_t i = 0; i < kCodesInWord; ++i) word |= code(i) << 2 * i;
    return word;
}

}  // namespace

DynHandle DynD6JointCreate(DynHandle handle, const DynD6JointDesc& desc) {
    return DynConstraintCreate(handle, &SimDynamics::d6Joints, desc, __func__);
}

void DynD6JointDestroy(DynHandle handle) {
    if (SimD6Joint* joint = findJoint(handle, __func__)) {
        // Detach first, as it needs the joint that the next line frees.
        joint->detach();
        DynContextOfHandle(handle)->dynamics.d6Joints.free(*joint);
    }
}

void DynD6JointSetVec(DynHandle handle, DynD6Vec property, const PhPose& value) {
    SimD6Joint* joint = findJoint(handle, __func__);
    if (!joint) return;
    switch (property) {
        case DynD6Vec::kFrame0: joint->edit().frame0 = value; break;
        case DynD6Vec::kFrame1: joint->edit().frame1 = value; break;
        case DynD6Vec::kDrivePose: joint->edit().drivePose = value; break;
    }
}

void DynD6JointSetVecPair(DynHandle handle, DynD6VecPair property, const DynVecPair& value) {
    SimD6Joint* joint = findJoint(handle, __func__);
    // kForceAndTorque is a result of the solver, so an attempt to set it is dropped here.
    if (!joint || property != DynD6VecPair::kDriveVelocity) return;
    joint->edit().driveLinearVelocity = value.linear;
    joint->edit().driveAngularVelocity = value.angular;
}

DynVecPair DynD6JointGetVecPair(DynHandle handle, DynD6VecPair property) {
    const SimD6Joint* joint = findJoint(handle, __func__);
    if (!joint) return {};
    switch (property) {
        case DynD6VecPair::kDriveVelocity: return {joint->get().driveLinearVelocity, joint->get().driveAngularVelocity};
        case DynD6VecPair::kForceAndTorque: return joint->getForceAndTorque();
    }
    // Reached only by a code outside the enum.
    return {};
}

void DynD6JointSetInt(DynHandle handle, DynD6Int property, uint32_t value) {
    SimD6Joint* joint = findJoint(handle, __func__);
    if (!joint) return;
    DynD6JointDesc& desc = joint->edit();
    switch (property) {
        case DynD6Int::kMotions:
            // All six motions are replaced at once. To change one, a caller has to read the word,
            // alter its two bits and write it back; bits above the twelfth are ignored.
            for (size_t i = 0; i < kCodesInWord; ++i) desc.motions[i] = static_cast<DynD6Motion>(codeAt(value, i));
            break;
        case DynD6Int::kDriveTypes:
            for (size_t i = 0; i < kCodesInWord; ++i)
                desc.drives[i].type = static_cast<DynD6DriveBit>(codeAt(value, i));
            break;
        case DynD6Int::kBreakable: desc.breakable = value != 0; break;
        case DynD6Int::kUseAccelerationSpring: desc.useAccelerationSpring = value != 0; break;
        case DynD6Int::kSphericalLinearLimit: desc.sphericalLinearLimit = value != 0; break;
        // Whether the joint has broken is for the joint to say, so this code is accepted but
        // changes nothing.
        case DynD6Int::kBroken: break;
    }
}

uint32_t DynD6JointGetInt(DynHandle handle, DynD6Int property) {
    const SimD6Joint* joint = findJoint(handle, __func__);
    if (!joint) return 0;
    const DynD6JointDesc& desc = joint->get();
    switch (property) {
        case DynD6Int::kMotions: return packCodes([&](size_t i) { return static_cast<uint32_t>(desc.motions[i]); });
        // A drive type is a set of flags, so codeAt with index 0 keeps just its two lowest bits.
        // Flags of binary 101 are packed as 1, and the third bit does not spill into the next
        // drive's code.
        case DynD6Int::kDriveTypes: return packCodes([&](size_t i) { return codeAt(desc.drives[i].type.bits(), 0); });
        case DynD6Int::kBreakable: return desc.breakable;
        case DynD6Int::kUseAccelerationSpring: return desc.useAccelerationSpring;
        case DynD6Int::kSphericalLinearLimit: return desc.sphericalLinearLimit;
        case DynD6Int::kBroken: return joint->isBroken();
    }
    return 0;
}

void DynD6JointSetFloat(DynHandle handle, DynD6Float property, float value) {
    SimD6Joint* joint = findJoint(handle, __func__);
    if (!joint) return;
    DynD6JointDesc& desc = joint->edit();
    // Values are stored without a range check, and a code outside the enum leaves the descriptor's
    // fields as they were.
    switch (property) {
        case DynD6Float::kGearRatio: desc.gearRatio = value; break;
        case DynD6Float::kMaxForce: desc.maxForce = value; break;
        case DynD6Float::kMaxTorque: desc.maxTorque = value; break;
        case DynD6Float::kSolverExtrapolationFactor: desc.solverExtrapolationFactor = value; break;
        case DynD6Float::kDominance0: desc.dominance0 = value; break;
        case DynD6Float::kDominance1: desc.dominance1 = value; break;
    }
}

}  // namespace ph
