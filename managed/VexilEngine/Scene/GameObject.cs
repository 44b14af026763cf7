using System;
using System.Collections;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A thing in a level: a name, a tag, a layer and a list of components.</summary>
    public sealed class GameObject : Object
    {
        public GameObject() => Internal_CreateGameObject(this, null);

        public GameObject(string name) => Internal_CreateGameObject(this, name);

        public GameObject(string name, params Type[] components) : this(name)
        {
            foreach (Type type in components)
                AddComponent(type);
        }

        public GameObject gameObject => this;

        /// <summary>
        /// Setting it leaves the children as they are, see <see cref="SetActiveRecursively"/>, but a model with bones is drawn
        /// only while its object is active.
        /// </summary>
        public extern bool active
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>From 0 to 31.</summary>
        public extern int layer
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern string tag
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Always false in the player.</summary>
        public extern bool isStatic
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern Transform transform
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern Rigidbody rigidbody
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern Camera camera
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern Light light
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern Animation animation
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern ConstantForce constantForce
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern Renderer renderer
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern AudioSource audio
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern GUIText guiText
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern NetworkView networkView
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern GUIElement guiElement
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern GUITexture guiTexture
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern Collider collider
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern HingeJoint hingeJoint
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern ParticleEmitter particleEmitter
        {
            [MethodImpl(InternalCall)] get;
        }

        [MethodImpl(InternalCall)]
        public static extern GameObject CreatePrimitive(PrimitiveType type);

        /// <summary>The active game object of that name or path, or null.</summary>
        [MethodImpl(InternalCall)]
        public static extern GameObject Find(string name);

        public static GameObject FindWithTag(string tag) => FindGameObjectWithTag(tag);

        [MethodImpl(InternalCall)]
        public static extern GameObject FindGameObjectWithTag(string tag);

        [MethodImpl(InternalCall)]
        public static extern GameObject[] FindGameObjectsWithTag(string tag);

        /// <summary>Throws when no such tag is defined.</summary>
        [MethodImpl(InternalCall)]
        public extern bool CompareTag(string tag);

        /// <summary>Switches the whole hierarchy, children before their parent.</summary>
        public void SetActiveRecursively(bool state)
        {
            // Through a copy, because an OnEnable or OnDisable may move or destroy children.
            var children = new Transform[transform.childCount];
            for (int i = 0; i < children.Length; i++)
                children[i] = transform.GetChild(i);
            foreach (Transform child in children)
            {
                if (child)
                    child.gameObject.SetActiveRecursively(state);
            }
            active = state;
        }

        /// <summary>Adds a component by engine or script class name. A refusal is logged and gives null.</summary>
        [MethodImpl(InternalCall)]
        public extern Component AddComponent(string className);

        public Component AddComponent(Type componentType) => Internal_AddComponentWithType(componentType);

        public T AddComponent<T>() where T : Component => (T)AddComponent(typeof(T));

        /// <summary>The first component that is of the type or derives from it, or null.</summary>
        [MethodImpl(InternalCall)]
        public extern Component GetComponent(Type type);

        public Component GetComponent(string type) => GetComponentByName(type);

        public T GetComponent<T>() where T : class => GetComponent(typeof(T)) as T;

        [MethodImpl(InternalCall)]
        public extern Component[] GetComponents(Type type);

        public T[] GetComponents<T>() where T : class => (T[])GetComponentsWithCorrectReturnType(typeof(T));

        /// <summary>Searches depth first. Inactive objects are passed over, but not their children.</summary>
        public Component GetComponentInChildren(Type type)
        {
            Component found = active ? GetComponent(type) : null;
            if (found || !transform)
                return found;

            foreach (Transform child in transform)
            {
                found = child.gameObject.GetComponentInChildren(type);
                if (found)
                    return found;
            }
            return null;
        }

        public T GetComponentInChildren<T>() where T : class => GetComponentInChildren(typeof(T)) as T;

        public Component[] GetComponentsInChildren(Type type, bool includeInactive = false)
        {
            var found = new ArrayList();
            CollectComponentsInChildren(type, includeInactive, found);
            return (Component[])found.ToArray(typeof(Component));
        }

        public T[] GetComponentsInChildren<T>(bool includeInactive = false) where T : class
        {
            var found = new ArrayList();
            CollectComponentsInChildren(typeof(T), includeInactive, found);
            return (T[])found.ToArray(typeof(T));
        }

        /// <summary>
        /// Calls the named method on every script of this object, if the object is active. To pass the number 0, write
        /// (object)0: C# takes a plain 0 for options.
        /// </summary>
        [MethodImpl(InternalCall)]
        public extern void SendMessage(string methodName, object value, MessageOptions options);

        public void SendMessage(string methodName, object value = null) =>
            SendMessage(methodName, value, MessageOptions.None);

        public void SendMessage(string methodName, MessageOptions options) => SendMessage(methodName, null, options);

        /// <summary>Sends the message to this object and then to each of its ancestors.</summary>
        [MethodImpl(InternalCall)]
        public extern void SendMessageUpwards(string methodName, object value, MessageOptions options);

        public void SendMessageUpwards(string methodName, object value = null) =>
            SendMessageUpwards(methodName, value, MessageOptions.None);

        public void SendMessageUpwards(string methodName, MessageOptions options) =>
            SendMessageUpwards(methodName, null, options);

        /// <summary>Sends the message to this object and then to its descendants, depth first.</summary>
        [MethodImpl(InternalCall)]
        public extern void BroadcastMessage(string methodName, object value, MessageOptions options);

        public void BroadcastMessage(string methodName, object value = null) =>
            BroadcastMessage(methodName, value, MessageOptions.None);

        public void BroadcastMessage(string methodName, MessageOptions options) =>
            BroadcastMessage(methodName, null, options);

        /// <summary>Poses the hierarchy as the clip does at that time.</summary>
        [MethodImpl(InternalCall)]
        public extern void SampleAnimation(AnimationClip clip, float time);

        /// <summary>Only logs an error: use the <see cref="animation"/> component.</summary>
        [MethodImpl(InternalCall)]
        public extern void PlayAnimation();

        /// <summary>Only logs an error: use the <see cref="animation"/> component.</summary>
        [MethodImpl(InternalCall)]
        public extern void StopAnimation();

        private void CollectComponentsInChildren(Type type, bool includeInactive, ArrayList found)
        {
            if (includeInactive || active)
                found.AddRange(GetComponents(type));
            if (!transform)
                return;

            foreach (Transform child in transform)
                child.gameObject.CollectComponentsInChildren(type, includeInactive, found);
        }

        [MethodImpl(InternalCall)]
        private static extern void Internal_CreateGameObject(GameObject self, string name);

        [MethodImpl(InternalCall)]
        private extern Component Internal_AddComponentWithType(Type componentType);

        [MethodImpl(InternalCall)]
        private extern Component GetComponentByName(string type);

        [MethodImpl(InternalCall)]
        private extern Array GetComponentsWithCorrectReturnType(Type type);
    }
}
