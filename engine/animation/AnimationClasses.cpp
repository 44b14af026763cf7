/*
 * Names the component, clip and manager types in a single `UseClass` call; another class would
 * join its arguments.
 */
#include "engine/animation/AnimationClasses.h"

#include "engine/animation/Animation.h"
#include "engine/animation/AnimationClip.h"
#include "engine/animation/AnimationManager.h"
#include "engine/object/UseClass.h"

namespace vexil {

void UseAnimationClasses() {
    UseClass<Animation, AnimationClip, AnimationManager>();
}

}  // namespace vexil
