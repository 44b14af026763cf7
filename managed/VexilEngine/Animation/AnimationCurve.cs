using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A smooth curve through keys, which are kept in order of time.</summary>
    public sealed class AnimationCurve
    {
        internal IntPtr m_NativePtr;

        public AnimationCurve() => Init(null);

        public AnimationCurve(params Keyframe[] keys) => Init(keys);

        ~AnimationCurve() => Cleanup();

        /// <summary>Reading gives a copy.</summary>
        public Keyframe[] keys
        {
            get => GetKeys();
            set => SetKeys(value);
        }

        public Keyframe this[int index] => GetKey_Internal(index);

        public extern int length
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern WrapMode preWrapMode
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern WrapMode postWrapMode
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public static AnimationCurve Linear(float timeStart, float valueStart, float timeEnd, float valueEnd)
        {
            float slope = (valueEnd - valueStart) / (timeEnd - timeStart);
            return new AnimationCurve(
                new Keyframe(timeStart, valueStart, 0f, slope), new Keyframe(timeEnd, valueEnd, slope, 0f));
        }

        public static AnimationCurve EaseInOut(float timeStart, float valueStart, float timeEnd, float valueEnd) =>
            new AnimationCurve(new Keyframe(timeStart, valueStart, 0f, 0f), new Keyframe(timeEnd, valueEnd, 0f, 0f));

        [MethodImpl(InternalCall)]
        public extern float Evaluate(float time);

        /// <summary>Adds a key with smooth slopes. Gives its index, or -1 when there is a key at that time.</summary>
        [MethodImpl(InternalCall)]
        public extern int AddKey(float time, float value);

        public int AddKey(Keyframe key) => INTERNAL_CALL_AddKey_Internal(this, ref key);

        /// <summary>Replaces a key and gives its new index.</summary>
        public int MoveKey(int index, Keyframe key) => INTERNAL_CALL_MoveKey(this, index, ref key);

        [MethodImpl(InternalCall)]
        public extern void RemoveKey(int index);

        [MethodImpl(InternalCall)]
        public extern void SmoothTangents(int index, float weight);

        [MethodImpl(InternalCall)]
        private extern void Init(Keyframe[] keys);

        [MethodImpl(InternalCall)]
        private extern void Cleanup();

        [MethodImpl(InternalCall)]
        private extern Keyframe[] GetKeys();

        [MethodImpl(InternalCall)]
        private extern void SetKeys(Keyframe[] keys);

        [MethodImpl(InternalCall)]
        private extern Keyframe GetKey_Internal(int index);

        [MethodImpl(InternalCall)]
        private static extern int INTERNAL_CALL_AddKey_Internal(AnimationCurve self, ref Keyframe key);

        [MethodImpl(InternalCall)]
        private static extern int INTERNAL_CALL_MoveKey(AnimationCurve self, int index, ref Keyframe key);
    }
}
