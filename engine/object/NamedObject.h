/*
 * Gives its subclasses a stored name; GetName returns a reference into the object, so it lasts no
 * longer than that.
 */
#pragma once

#include "engine/object/EditorExtension.h"

namespace vexil {

/// The base of all assets.
class NamedObject : public EditorExtension {
    VEXIL_ABSTRACT_CLASS(NamedObject, EditorExtension)
    VEXIL_DECLARE_TRANSFER()

public:
    const std::string& GetName() const override { return m_Name; }
    void SetName(std::string_view name) override { m_Name = name; }

protected:
    std::string m_Name;
};

}  // namespace vexil
