using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// Stands for an engine object. The wrapper outlives the object: once that is destroyed the wrapper equals null,
    /// and every member that needs it throws a NullReferenceException.
    /// </summary>
    public class Object
    {
        // Written by the engine alone. The ID is the identity, and odd once it is void; the pointer is a cache, zero while
        // unbound.
        private int m_InstanceID;
        private IntPtr m_NativePtr;

        internal Object() { }

        public extern string name
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Destroys the object after this frame's Update.</summary>
        public static void Destroy(Object obj) => Destroy(obj, 0f);

        /// <summary>Destroys the object after <paramref name="t"/> seconds of game time.</summary>
        [MethodImpl(InternalCall)]
        public static extern void Destroy(Object obj, float t);

        public static void DestroyImmediate(Object obj) => DestroyImmediate(obj, false);

        [MethodImpl(InternalCall)]
        public static extern void DestroyImmediate(Object obj, bool allowDestroyingAssets);

        /// <summary>Lets the object and its children survive level loads. It leaves a parent that does not.</summary>
        [MethodImpl(InternalCall)]
        public static extern void DontDestroyOnLoad(Object target);

        /// <summary>
        /// Copies the object with its components and children; the copy's name ends in "(Clone)". The copy of a child has
        /// no parent, but stands in the same place. The copy of an inactive object is active, with all its children.
        /// </summary>
        public static Object Instantiate(Object source)
        {
            CheckNullArgument(source, "The object to instantiate is null.");
            return Internal_CloneSingle(source);
        }

        /// <summary>Copies the object and places the copy in the world.</summary>
        public static Object Instantiate(Object source, Vector3 position, Quaternion rotation)
        {
            CheckNullArgument(source, "The prefab to instantiate is null.");
            return INTERNAL_CALL_Internal_InstantiateSingle(source, ref position, ref rotation);
        }

        public static bool operator ==(Object x, Object y) => CompareBaseObjects(x, y);

        public static bool operator !=(Object x, Object y) => !CompareBaseObjects(x, y);

        /// <summary>True while the engine object exists.</summary>
        public static implicit operator bool(Object x) => !CompareBaseObjects(x, null);

        public override bool Equals(object other) => CompareBaseObjects(this, other as Object);

        /// <summary>Stays the same when the object is destroyed, so that it can be removed from collections.</summary>
        public override int GetHashCode() => m_InstanceID & ~1;

        [MethodImpl(InternalCall)]
        public override extern string ToString();

        private static void CheckNullArgument(object arg, string message)
        {
            if (arg == null)
                throw new ArgumentException(message);
        }

        [MethodImpl(InternalCall)]
        private static extern bool CompareBaseObjects(Object x, Object y);

        [MethodImpl(InternalCall)]
        private static extern Object Internal_CloneSingle(Object data);

        [MethodImpl(InternalCall)]
        private static extern Object INTERNAL_CALL_Internal_InstantiateSingle(
            Object data, ref Vector3 position, ref Quaternion rotation);
    }
}
