/*
 * Declares the shared identifiers by which senders, handlers and observers in different source
 * files name the same message. Pass the objects themselves rather than fixed numbers: `messageID`
 * is -1 until numbering and is then a rank by name, so adding a message can shift the numbers of
 * others.
 */
#pragma once

#include "engine/scene/messages/MessageIdentifier.h"

/// The messages that the engine sends.
namespace vexil::messages {

// Physics.
extern const MessageIdentifier kOnTriggerEnter;
extern const MessageIdentifier kOnTriggerExit;
extern const MessageIdentifier kOnTriggerStay;
// `MessageData::Collision` stores only a pointer to the contact record, so the record has to stay
// alive while the message is delivered.
extern const MessageIdentifier kOnCollisionEnter;
extern const MessageIdentifier kOnCollisionExit;
extern const MessageIdentifier kOnCollisionStay;
extern const MessageIdentifier kOnJointBreak;
extern const MessageIdentifier kOnControllerColliderHit;
extern const MessageIdentifier kOnParticleCollision;
extern const MessageIdentifier kForceRecreateCollider;

// Game objects and their components.
extern const MessageIdentifier kOnTransformChanged;
extern const MessageIdentifier kOnLayersChanged;
extern const MessageIdentifier kOnDidAddComponent;
// Goes out through `NotificationManager::PostNotification`, not through the handlers that classes
// register.
extern const MessageIdentifier kOnDestroyedComponent;

// Meshes, to their users.
extern const MessageIdentifier kOnDidModifyMesh;
extern const MessageIdentifier kOnDidModifyMeshBounds;
extern const MessageIdentifier kOnDidModifyMeshDelete;
extern const MessageIdentifier kOnDidModifyMeshValidity;

// Rendering.
extern const MessageIdentifier kOnBecameVisible;
extern const MessageIdentifier kOnBecameInvisible;
extern const MessageIdentifier kOnWillRenderObject;
extern const MessageIdentifier kOnPreCull;
extern const MessageIdentifier kOnPreRender;
extern const MessageIdentifier kOnPostRender;
extern const MessageIdentifier kSetLightmapIndex;
extern const MessageIdentifier kShiftLightmapIndex;
extern const MessageIdentifier kOnTerrainChanged;

// Networking.
extern const MessageIdentifier kOnServerInitialized;
extern const MessageIdentifier kOnPlayerConnected;
extern const MessageIdentifier kOnPlayerDisconnected;
extern const MessageIdentifier kOnConnectedToServer;
extern const MessageIdentifier kOnDisconnectedFromServer;
extern const MessageIdentifier kOnDisconnectedFromMasterServer;
extern const MessageIdentifier kOnFailedToConnect;
extern const MessageIdentifier kOnFailedToConnectToMasterServer;
extern const MessageIdentifier kOnMasterServerEvent;

// The player, to every active game object.
extern const MessageIdentifier kOnLevelWasLoaded;
// The value travels in `boolean`, made by `MessageData::Boolean`; a handler that takes
// `MessageData` must read that member of the union.
extern const MessageIdentifier kOnApplicationPause;
extern const MessageIdentifier kOnApplicationFocus;
extern const MessageIdentifier kOnApplicationQuit;

}  // namespace vexil::messages
