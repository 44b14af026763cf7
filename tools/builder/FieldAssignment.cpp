/*
 * Turns a node of a source into the stored value of a field, by recursion along the field's type.
 * `AssignField` makes an `Assigner` for one call, and its `Assign` picks the form by the kind of
 * field: number, string, reference, array or structure. Arrays and structures come back to
 * `Assign` for their parts. What a name refers to is left to the finder that the caller passes in,
 * so the same code serves assets and scenes. Input that does not suit ends in `Fail`, and what was
 * assigned before it stays assigned.
 */
#include "tools/builder/FieldAssignment.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/math/Quaternion.h"
#include "base/text/Strings.h"
#include "engine/scene/TagManager.h"

namespace vexil {
namespace {

// The whole text has to be a number: "12px" fails, because `strtod` stops at the "p". Infinity
// passes here and is left to `SetNumber`.
double ReadNumber(const SourceNode& value, const TypeTree& type) {
    const std::string text = value.Text();
    // The comparison is itself the result, 1 for true and 0 for false, so these words also suit a
    // field of another numeric type.
    if (text == "true" || text == "false") return text == "true";
    char* end = nullptr;
    const double number = std::strtod(text.c_str(), &end);
    // For an empty text `end` already points at the terminator, so without the first test it would
    // count as 0.
    if (text.empty() || *end != '\0' || std::isnan(number)) {
        // A script's byte and boolean are stored alike.
        const bool mayBeBoolean = type.metaFlags & kMetaBoolean;
        const char* expected = type.type == "bool" ? "true or false"
                               : mayBeBoolean      ? "true, false or a number"
                                                   : "a number";
        value.Fail(std::string("expected ") + expected + ", not '" + text + "'");
    }
    return number;
}

/// How fast the quaternion of these angles changes as they do. Both are in degrees.
Quaternionf GetTurnSlope(const Vector3f& angles, const Vector3f& anglesPerSecond) {
    // The slope is measured between two turns, a moment before and a moment after. The moment is
    // chosen so that the angles move by 0.01 radians: at 90 degrees a second, about 1.57 radians,
    // it is some 0.0064 seconds. The lower bound of 0.01 avoids a division by zero; without any
    // speed the moment is one second and the slope is zero.
    const Vector3f speed = anglesPerSecond * Deg2Rad(1);
    const float moment = 0.01f / std::max(Magnitude(speed), 0.01f);
    const auto turnAt = [&](float time) { return EulerToQuaternion(angles * Deg2Rad(1) + speed * time); };
    return (turnAt(moment) - turnAt(-moment)) * (0.5f / moment);
}

class Assigner {
public:
    explicit Assigner(const ReferenceFinder& findReferences) : m_FindReferences(findReferences) {}

    // The order of the tests counts. `IsArray` goes by the shape of the type alone, so strings and
    // references are picked out by their type names first.
    void Assign(Field& field, const SourceNode& value) const {
        if (field.IsNumber()) {
            const bool fits = field.SetNumber(ReadNumber(value, field.GetType()));
            if (!fits) value.Fail(value.Text() + " does not fit a " + field.GetType().type);
        } else if (field.IsString()) {
            field.Set(value.Text());
        } else if (field.IsReference()) {
            AssignReference(field, value);
        } else if (field.IsArray()) {
            AssignArray(field, value);
        } else if (value.IsMap()) {
            // A null leaves a structure as it is, except for a colour, where `Color()` gets to
            // interpret the null.
            AssignMembersByName(field, value);
        } else if (!value.IsNull() || field.GetType().type == "ColorRGBA") {
            AssignShortForm(field, value);
        }
    }

private:
    // Clearing first makes a null in the source a null reference. The finder answers at least one
    // target or throws, so `front()` is there; several can come from a wildcard, and a single
    // field has no room for them.
    void AssignReference(Field& field, const SourceNode& name) const {
        field.Clear();
        if (name.IsNull()) return;
        const std::vector<Draft*> targets = m_FindReferences(name, field.GetReferredClass());
        if (targets.size() > 1) name.Fail("'" + name.Text() + "' names several objects");
        field.Set(targets.front()->GetReference());
    }

    void AssignArray(Field& array, const SourceNode& value) const {
        array.Clear();
        if (value.IsNull()) return;
        if (array.GetType().type == "map" && value.IsMap()) {
            for (const auto& [key, item] : value.Entries()) {
                // This holds only until the next `Append`, which moves the earlier elements.
                Field& pair = array.Append();
                // A key is wrapped as a node so that it passes through the same conversion as a
                // value: `{a: 1}` gives the pair of "a" and 1.
                Assign(pair["first"], item.MakeScalar(key));
                Assign(pair["second"], item);
            }
        } else {
            for (const SourceNode& item : value.OneOrMore()) AppendItem(array, item);
        }
    }

    /// One name with a wildcard may add many references.
    void AppendItem(Field& array, const SourceNode& item) const {
        Field& element = array.Append();
        // A null item still leaves an element behind, so the items after it keep their positions.
        if (!element.IsReference() || item.IsNull()) return Assign(element, item);

        const std::vector<Draft*> targets = m_FindReferences(item, element.GetReferredClass());
        // `element` has to be filled before the next line appends more, since that moves it. A
        // pattern with three matches fills this element and adds two.
        element.Set(targets.front()->GetReference());
        for (const Draft* target : std::span{targets}.subspan(1)) array.Append().Set(target->GetReference());
    }

    void AssignMembersByName(Field& field, const SourceNode& map) const {
        for (const auto& [name, value] : map.Entries()) {
            Field* member = field.Find(name);
            if (!member) value.Fail("there is no field '" + name + "'; there are " + ListMemberNames(field));
            // Three numbers for a slope are degrees per second and not an angle, so they must not
            // reach the short form of a quaternion.
            const bool isTurnSlope =
                field.GetType().type == "Keyframe" && member->GetType().type == "Quaternionf" && name != "value";
            if (isTurnSlope && value.IsList() && value.Items().size() == 3) {
                // The slope depends on the angles as well. They are read from the source and not
                // from the field, so the order of the keys does not matter.
                member->Set(GetTurnSlope(map["value"].Vector(), value.Vector()));
            } else {
                Assign(*member, value);
            }
        }
    }

    void AssignShortForm(Field& field, const SourceNode& value) const {
        const std::string& type = field.GetType().type;
        if (type == "ColorRGBA") {
            const ColorRGBAf color = value.Color();
            // A colour is stored either packed, with a member "rgba", or as separate numbers, and
            // the value must have the same layout as the field.
            field.Find("rgba") ? field.Set(color.ToColorRGBA32()) : field.Set(color);
        } else if (type == "Quaternionf" && value.Items().size() == 3) {
            // Three numbers are angles in degrees. Four are the quaternion's own members and go on
            // to `AssignMembersInOrder`.
            field.Set(EulerToQuaternion(value.Vector() * Deg2Rad(1)));
        } else if (type == "BitField" && value.IsList()) {
            uint32_t mask = 0;
            // Layers 8 and 10 give 256 + 1024 = 1280.
            for (const SourceNode& layer : value.Items()) mask |= 1u << ReadLayer(layer);
            field["m_Bits"].Set(mask);
        } else {
            AssignMembersInOrder(field, value);
        }
    }

    // Goes by position, so the counts must agree. A lone value counts as a list of one and suits a
    // structure with one member.
    void AssignMembersInOrder(Field& field, const SourceNode& values) const {
        const std::vector<SourceNode> items = values.OneOrMore();
        if (items.size() != field.GetMembers().size()) {
            values.Fail("expected a value for each of " + ListMemberNames(field));
        }
        for (size_t i = 0; i < items.size(); ++i) Assign(field.GetMembers()[i], items[i]);
    }

    // Borrowed from the caller, so an `Assigner` must not outlive the call that made it.
    const ReferenceFinder& m_FindReferences;
};

}  // namespace

void AssignField(Field& field, const SourceNode& value, const ReferenceFinder& findReferences) {
    Assigner(findReferences).Assign(field, value);
}

std::string ListMemberNames(const Field& field) {
    std::string names;
    for (const Field& member : field.GetMembers()) names += (names.empty() ? "" : ", ") + member.GetType().name;
    return names;
}

// Answers a number from 0 to `kLayerCount` - 1, so callers may shift or index by it. A number is
// accepted without a declared name, but only as it is normally written: "8", not "08". An empty
// text skips the loop, so it cannot match a layer with an empty name.
int ReadLayer(const SourceNode& value) {
    const std::string text = value.Text();
    for (int layer = 0; layer < kLayerCount && !text.empty(); ++layer) {
        if (text == TagManager::LayerToString(layer) || text == std::to_string(layer)) return layer;
    }
    value.Fail("the layer '" + text + "' is not declared");
}

}  // namespace vexil
