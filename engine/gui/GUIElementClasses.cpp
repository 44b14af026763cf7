/*
 * Registers four classes, the font among them, through a single `UseClass` call.
 */
#include "engine/gui/GUIElementClasses.h"

#include "engine/gui/GUILayer.h"
#include "engine/gui/GUIText.h"
#include "engine/gui/GUITexture.h"
#include "engine/object/UseClass.h"

namespace vexil {

void UseGUIElementClasses() {
    UseClass<Font, GUILayer, GUIText, GUITexture>();
}

}  // namespace vexil
