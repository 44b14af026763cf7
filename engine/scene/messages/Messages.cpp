/*
 * Defines the engine's messages as constants whose constructors enter them in the identifier
 * registry during static initialisation. Each definition fixes the name, the options that decide
 * who receives it and the kind of data it carries. The header has to be included first: its
 * `extern` declarations give these constants external linkage, which a `const` at namespace scope
 * otherwise lacks.
 */
#include "engine/scene/messages/Messages.h"

namespace vexil::messages {

using enum MessageParameter;

constexpr uint32_t kToScripts = MessageOptionSendToScripts;
// Sets two separate bits, 0x1 | 0x4 = 0x5, so `HasOption` can still test either by itself.
constexpr uint32_t kToEnabledScripts = MessageOptionSendToScripts | MessageOptionDontSendToDisabled;

// The parameter is the number of the class itself, so the data holds an object pointer, as
// `MessageData::EngineObject` makes it for that class.
const MessageIdentifier kOnTriggerEnter("OnTriggerEnter", kToScripts, ObjectParameter(ClassID::kCollider));
const MessageIdentifier kOnTriggerExit("OnTriggerExit", kToScripts, ObjectParameter(ClassID::kCollider));
const MessageIdentifier kOnTriggerStay("OnTriggerStay", kToScripts, ObjectParameter(ClassID::kCollider));
const MessageIdentifier kOnCollisionEnter("OnCollisionEnter", kToScripts, kCollision);
const MessageIdentifier kOnCollisionExit("OnCollisionExit", kToScripts, kCollision);
const MessageIdentifier kOnCollisionStay("OnCollisionStay", kToScripts, kCollision);
const MessageIdentifier kOnJointBreak("OnJointBreak", kToScripts, kFloat);
const MessageIdentifier kOnControllerColliderHit("OnControllerColliderHit", kToScripts, kManagedObject);
const MessageIdentifier kOnParticleCollision("OnParticleCollision", kToScripts, ObjectParameter(ClassID::kGameObject));
const MessageIdentifier kForceRecreateCollider("ForceRecreateCollider", MessageOptionNone);

// A method registered through `RegisterMessageMethod` may take this integer directly; it is read
// from `value.integer`.
const MessageIdentifier kOnTransformChanged("OnTransformChanged", MessageOptionNone, kInteger);
const MessageIdentifier kOnLayersChanged("OnLayersChanged", MessageOptionNone);
const MessageIdentifier kOnDidAddComponent("OnDidAddComponent", MessageOptionNone,
                                           ObjectParameter(ClassID::kComponent));
// The one notification here. It is numbered in a separate series, so its ID may equal that of an
// ordinary message and must not be used to look up a class's handler.
const MessageIdentifier kOnDestroyedComponent("OnDestroyedComponent", MessageOptionUseNotificationManager);

const MessageIdentifier kOnDidModifyMesh("OnDidModifyMesh", MessageOptionNone);
const MessageIdentifier kOnDidModifyMeshBounds("OnDidModifyMeshBounds", MessageOptionNone);
const MessageIdentifier kOnDidModifyMeshDelete("OnDidModifyMeshDelete", MessageOptionNone);
const MessageIdentifier kOnDidModifyMeshValidity("OnDidModifyMeshValidity", MessageOptionNone);

// Disabled scripts are not excluded from these two, unlike from the four messages after them.
const MessageIdentifier kOnBecameVisible("OnBecameVisible", kToScripts);
const MessageIdentifier kOnBecameInvisible("OnBecameInvisible", kToScripts);
const MessageIdentifier kOnWillRenderObject("OnWillRenderObject", kToEnabledScripts);
const MessageIdentifier kOnPreCull("OnPreCull", kToEnabledScripts);
const MessageIdentifier kOnPreRender("OnPreRender", kToEnabledScripts);
const MessageIdentifier kOnPostRender("OnPostRender", kToEnabledScripts);
const MessageIdentifier kSetLightmapIndex("SetLightmapIndex", kToScripts, kInteger);
const MessageIdentifier kShiftLightmapIndex("ShiftLightmapIndex", kToScripts, kInteger);
// Native code sends a plain integer, which becomes this managed type for scripts. Another
// definition of the same name must repeat the type name, or a conflict is logged.
const MessageIdentifier kOnTerrainChanged("OnTerrainChanged", kToScripts, kInteger, "TerrainChangedFlags");

const MessageIdentifier kOnServerInitialized("OnServerInitialized", kToScripts, kInteger, "NetworkPlayer");
const MessageIdentifier kOnPlayerConnected("OnPlayerConnected", kToScripts, kInteger, "NetworkPlayer");
const MessageIdentifier kOnPlayerDisconnected("OnPlayerDisconnected", kToScripts, kInteger, "NetworkPlayer");
const MessageIdentifier kOnConnectedToServer("OnConnectedToServer", kToScripts);
const MessageIdentifier kOnDisconnectedFromServer("OnDisconnectedFromServer", kToScripts, kInteger,
                                                  "NetworkDisconnection");
const MessageIdentifier kOnDisconnectedFromMasterServer("OnDisconnectedFromMasterServer", kToScripts, kInteger,
                                                        "NetworkDisconnection");
const MessageIdentifier kOnFailedToConnect("OnFailedToConnect", kToScripts, kInteger, "NetworkConnectionError");
const MessageIdentifier kOnFailedToConnectToMasterServer("OnFailedToConnectToMasterServer", kToScripts, kInteger,
                                                         "NetworkConnectionError");
const MessageIdentifier kOnMasterServerEvent("OnMasterServerEvent", kToScripts, kInteger, "MasterServerEvent");

// No managed type is named, so the argument has no conversion to ask for.
const MessageIdentifier kOnLevelWasLoaded("OnLevelWasLoaded", kToScripts, kInteger);
const MessageIdentifier kOnApplicationPause("OnApplicationPause", kToScripts, kBoolean);
const MessageIdentifier kOnApplicationFocus("OnApplicationFocus", kToScripts, kBoolean);
const MessageIdentifier kOnApplicationQuit("OnApplicationQuit", kToScripts);

}  // namespace vexil::messages
