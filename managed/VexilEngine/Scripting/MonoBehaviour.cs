using System.Collections;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// The base of script components. The engine calls methods such as Awake, OnEnable, Start, Update and
    /// OnTriggerEnter by name, whatever their access.
    /// </summary>
    public class MonoBehaviour : Behaviour
    {
        // The engine keeps the script's methods of these names here, for DirectCalls.
        private System.Action m_UpdateCall, m_LateUpdateCall, m_FixedUpdateCall;

        [MethodImpl(InternalCall)]
        public extern MonoBehaviour();

        /// <summary>False spares OnGUI its layout event.</summary>
        public extern bool useGUILayout
        {
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Runs the routine up to its first yield. Null when it ended there or could not start.</summary>
        public Coroutine StartCoroutine(IEnumerator routine) => StartCoroutine_Auto(routine);

        public Coroutine StartCoroutine(string methodName) => StartCoroutine(methodName, null);

        /// <summary>Starts the named method as a coroutine that <see cref="StopCoroutine"/> can stop.</summary>
        [MethodImpl(InternalCall)]
        public extern Coroutine StartCoroutine(string methodName, object value);

        [MethodImpl(InternalCall)]
        public extern Coroutine StartCoroutine_Auto(IEnumerator routine);

        /// <summary>
        /// Stops the coroutines started by that name, the caller included, which runs on to its next yield. Another
        /// that one of them waits for goes on.
        /// </summary>
        [MethodImpl(InternalCall)]
        public extern void StopCoroutine(string methodName);

        [MethodImpl(InternalCall)]
        public extern void StopAllCoroutines();

        /// <summary>Calls the method after <paramref name="time"/> seconds, then at the rate (0: only once).</summary>
        [MethodImpl(InternalCall)]
        public extern void InvokeRepeating(string methodName, float time, float repeatRate);

        [MethodImpl(InternalCall)]
        public extern void CancelInvoke(string methodName);
    }
}
