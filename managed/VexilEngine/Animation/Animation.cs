using System.Collections;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Plays clips on a hierarchy; enumerating it gives each clip's state.</summary>
    public sealed class Animation : Behaviour, IEnumerable
    {
        private Animation() { }

        public extern WrapMode wrapMode
        {
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>The state of the clip of that name, or null.</summary>
        public AnimationState this[string name] => GetState(name);

        [MethodImpl(InternalCall)]
        public extern bool Play(string animation, PlayMode mode = PlayMode.StopSameLayer);

        public void Stop() => INTERNAL_CALL_Stop(this);

        public IEnumerator GetEnumerator() => new Enumerator(this);

        [MethodImpl(InternalCall)]
        public extern int GetStateCount();

        [MethodImpl(InternalCall)]
        public extern AnimationState GetStateAtIndex(int index);

        [MethodImpl(InternalCall)]
        private extern AnimationState GetState(string name);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Stop(Animation self);

        private sealed class Enumerator : IEnumerator
        {
            private readonly Animation outer;
            private int currentIndex = -1;

            internal Enumerator(Animation outer) => this.outer = outer;

            public object Current => outer.GetStateAtIndex(currentIndex);

            public bool MoveNext() => ++currentIndex < outer.GetStateCount();

            public void Reset() => currentIndex = -1;
        }
    }
}
