/*
 * Copies a low-level contact into a record, has the user's callback edit it, and writes back the
 * fields marked as changed. The tables tie the fields of the record to low-level properties, and
 * the loops that read and write both run over them, so a field added to a table is handled in both
 * directions.
 */
#include "physics/scene/pairs/ContactModification.h"

#include "physics/dynamics/DynContactConstraint.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

/// Ties a field of the user's record to its low-level property and to the changes that cover it.
template <typename Value, typename Property>
struct Field {
    Value PhModifiableContact::* member;
    Property property;
    PhContactChanges changes;
};

using Contact = PhModifiableContact;
using enum PhContactChange;

constexpr Field<float, DynContactFloat> kFloats[] = {
    {&Contact::minImpulse, DynContactFloat::kMinImpulse, kMinImpulse},
    {&Contact::maxImpulse, DynContactFloat::kMaxImpulse, kMaxImpulse},
    {&Contact::staticFriction, DynContactFloat::kStaticFriction, kStaticFriction},
    {&Contact::staticFrictionV, DynContactFloat::kStaticFrictionV, kStaticFrictionV},
    {&Contact::dynamicFriction, DynContactFloat::kDynamicFriction, kDynamicFriction},
    {&Contact::dynamicFrictionV, DynContactFloat::kDynamicFrictionV, kDynamicFrictionV},
    {&Contact::restitution, DynContactFloat::kRestitution, kRestitution},
};

constexpr Field<PhVec3, DynContactVec> kVectors[] = {
    {&Contact::error, DynContactVec::kPositionError, kError},
    {&Contact::target, DynContactVec::kTargetVelocity, kTarget},
};

// A pose is one property with separate changes for position and orientation. It is written whole,
// so a half that the user left alone goes back as it was read.
constexpr Field<PhPose, DynContactPose> kPoses[] = {
    {&Contact::localFrame0, DynContactPose::kFrame0, {kLocalPosition0, kLocalOrientation0}},
    {&Contact::localFrame1, DynContactPose::kFrame1, {kLocalPosition1, kLocalOrientation1}},
};

}  // namespace

bool invokeContactModify(DynHandle contact, PhUserContactModify& user, const Shape& shape0, const Shape& shape1) {
    Contact record;
    for (const auto& field : kFloats) record.*field.member = DynContactConstraintGetFloat(contact, field.property);
    for (const auto& field : kVectors) record.*field.member = DynContactConstraintGetVec(contact, field.property);
    for (const auto& field : kPoses) record.*field.member = DynContactConstraintGetPose(contact, field.property);

    // Lasts until the function returns, so the callback runs under the published poses.
    const Scene::PoseViewScope usersView(shape0.getScene(), PoseView::kPublished);
    PhContactChanges changes;
    if (!user.modifyContact(changes, shape0.getPublicShape(), shape1.getPublicShape(),
                            DynContactConstraintGetInt(contact, DynContactInt::kFeature0),
                            DynContactConstraintGetInt(contact, DynContactInt::kFeature1), record)) {
        // A refusal leaves the contact in place but allows it no impulse, whatever limits the user
        // has put in the record.
        record.minImpulse = record.maxImpulse = 0;
        // Without these flags the zeros would stay in the record, as `writeBack` skips unmarked
        // fields.
        changes.set({kMinImpulse, kMaxImpulse});
    }
    // Has to come between the callback, which can end the contact, and the first write to it.
    if (!DynContactConstraintExists(contact)) return false;

    const auto writeBack = [&](const auto& fields, auto setter) {
        for (const auto& field : fields) {
            if (changes.has(field.changes)) setter(contact, field.property, record.*field.member);
        }
    };
    writeBack(kFloats, DynContactConstraintSetFloat);
    writeBack(kVectors, DynContactConstraintSetVec);
    writeBack(kPoses, DynContactConstraintSetPose);
    return true;
}

}  // namespace ph
