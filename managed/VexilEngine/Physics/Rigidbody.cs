using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Puts a game object under the control of the physics engine.</summary>
    public sealed class Rigidbody : Component
    {
        private Rigidbody() { }

        /// <summary>Moves the body there during the next physics step or, from Update, by the next frame.</summary>
        public void MovePosition(Vector3 position) => INTERNAL_CALL_MovePosition(this, ref position);

        public void MoveRotation(Quaternion rot) => INTERNAL_CALL_MoveRotation(this, ref rot);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_MovePosition(Rigidbody self, ref Vector3 position);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_MoveRotation(Rigidbody self, ref Quaternion rot);
    }
}
