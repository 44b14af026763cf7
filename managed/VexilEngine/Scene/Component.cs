using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Anything attached to a game object. The look-ups act on that game object.</summary>
    public class Component : Object
    {
        internal Component() { }

        public extern GameObject gameObject
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern Transform transform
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

        public extern GUITexture guiTexture
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern ParticleEmitter particleEmitter
        {
            [MethodImpl(InternalCall)] get;
        }

        public Collider collider => GetComponent<Collider>();

        public extern string tag
        {
            [MethodImpl(InternalCall)] get;
        }

        [MethodImpl(InternalCall)]
        public extern bool CompareTag(string tag);

        [MethodImpl(InternalCall)]
        public extern Component GetComponent(Type type);

        public T GetComponent<T>() where T : class => GetComponent(typeof(T)) as T;

        [MethodImpl(InternalCall)]
        public extern Component[] GetComponents(Type type);
    }
}
