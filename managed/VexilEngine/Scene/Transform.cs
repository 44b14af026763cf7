using System.Collections;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// Position, rotation and scale relative to a parent; enumerating it gives the children. Angles are in degrees, and
    /// Euler angles apply in the order z, x, y.
    /// </summary>
    public sealed class Transform : Component, IEnumerable
    {
        private Transform() { }

        public Vector3 position
        {
            get
            {
                INTERNAL_get_position(out Vector3 result);
                return result;
            }
            set => INTERNAL_set_position(ref value);
        }

        public Vector3 localPosition
        {
            get
            {
                INTERNAL_get_localPosition(out Vector3 result);
                return result;
            }
            set => INTERNAL_set_localPosition(ref value);
        }

        public Quaternion rotation
        {
            get
            {
                INTERNAL_get_rotation(out Quaternion result);
                return result;
            }
            set => INTERNAL_set_rotation(ref value);
        }

        public Quaternion localRotation
        {
            get
            {
                INTERNAL_get_localRotation(out Quaternion result);
                return result;
            }
            set => INTERNAL_set_localRotation(ref value);
        }

        /// <summary>
        /// Adding to x in each frame gets stuck at 90, beyond which other angles are read back for the same rotation.
        /// Use <see cref="Rotate(Vector3, Space)"/>.
        /// </summary>
        public Vector3 eulerAngles
        {
            get => rotation.eulerAngles;
            set => rotation = Quaternion.Euler(value);
        }

        public Vector3 localEulerAngles
        {
            get
            {
                INTERNAL_get_localEulerAngles(out Vector3 result);
                return result;
            }
            set => INTERNAL_set_localEulerAngles(ref value);
        }

        public Vector3 localScale
        {
            get
            {
                INTERNAL_get_localScale(out Vector3 result);
                return result;
            }
            set => INTERNAL_set_localScale(ref value);
        }

        /// <summary>The world scale, as far as a vector can express it.</summary>
        public Vector3 lossyScale
        {
            get
            {
                INTERNAL_get_lossyScale(out Vector3 result);
                return result;
            }
        }

        public Matrix4x4 worldToLocalMatrix
        {
            get
            {
                INTERNAL_get_worldToLocalMatrix(out Matrix4x4 result);
                return result;
            }
        }

        public Matrix4x4 localToWorldMatrix
        {
            get
            {
                INTERNAL_get_localToWorldMatrix(out Matrix4x4 result);
                return result;
            }
        }

        public Vector3 right
        {
            get => rotation * Vector3.right;
            set => rotation = Quaternion.FromToRotation(Vector3.right, value);
        }

        public Vector3 up
        {
            get => rotation * Vector3.up;
            set => rotation = Quaternion.FromToRotation(Vector3.up, value);
        }

        public Vector3 forward
        {
            get => rotation * Vector3.forward;
            set => rotation = Quaternion.LookRotation(value);
        }

        /// <summary>Setting it keeps the world position, rotation and scale; null detaches.</summary>
        public extern Transform parent
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern Transform root
        {
            [MethodImpl(InternalCall)] get;
        }

        public extern int childCount
        {
            [MethodImpl(InternalCall)] get;
        }

        [MethodImpl(InternalCall)]
        public extern int GetChildCount();

        [MethodImpl(InternalCall)]
        public extern Transform GetChild(int index);

        [MethodImpl(InternalCall)]
        public extern void DetachChildren();

        /// <summary>The child of that name, or the descendant at a path such as "Arm/Hand"; null if there is none.</summary>
        [MethodImpl(InternalCall)]
        public extern Transform Find(string name);

        public Transform FindChild(string name) => Find(name);

        /// <summary>True also for the transform itself.</summary>
        [MethodImpl(InternalCall)]
        public extern bool IsChildOf(Transform parent);

        public IEnumerator GetEnumerator() => new Enumerator(this);

        public void Translate(Vector3 translation, Space relativeTo = Space.Self) =>
            position += relativeTo == Space.World ? translation : TransformDirection(translation);

        public void Translate(float x, float y, float z, Space relativeTo = Space.Self) =>
            Translate(new Vector3(x, y, z), relativeTo);

        /// <summary>Moves along another transform's axes, or the world's when that is missing.</summary>
        public void Translate(Vector3 translation, Transform relativeTo) =>
            position += relativeTo ? relativeTo.TransformDirection(translation) : translation;

        public void Translate(float x, float y, float z, Transform relativeTo) =>
            Translate(new Vector3(x, y, z), relativeTo);

        public void Rotate(Vector3 eulerAngles, Space relativeTo = Space.Self)
        {
            Quaternion turn = Quaternion.Euler(eulerAngles);
            if (relativeTo == Space.Self)
            {
                localRotation *= turn;
                return;
            }
            Quaternion current = rotation;
            rotation = current * (Quaternion.Inverse(current) * turn * current);
        }

        public void Rotate(float xAngle, float yAngle, float zAngle, Space relativeTo = Space.Self) =>
            Rotate(new Vector3(xAngle, yAngle, zAngle), relativeTo);

        public void Rotate(Vector3 axis, float angle, Space relativeTo = Space.Self)
        {
            if (relativeTo == Space.Self)
                localRotation *= Quaternion.AngleAxis(angle, axis);
            else
                RotateAroundInternal(axis, angle * Mathf.Deg2Rad);
        }

        /// <summary>Orbits about a world axis through a point, turning with the orbit.</summary>
        public void RotateAround(Vector3 point, Vector3 axis, float angle)
        {
            position = point + Quaternion.AngleAxis(angle, axis) * (position - point);
            RotateAroundInternal(axis, angle * Mathf.Deg2Rad);
        }

        public void RotateAroundLocal(Vector3 axis, float angleRadians) =>
            INTERNAL_CALL_RotateAroundLocal(this, ref axis, angleRadians);

        public void LookAt(Transform target) => LookAt(target, Vector3.up);

        public void LookAt(Transform target, Vector3 worldUp)
        {
            if (target)
                LookAt(target.position, worldUp);
        }

        public void LookAt(Vector3 worldPosition) => LookAt(worldPosition, Vector3.up);

        public void LookAt(Vector3 worldPosition, Vector3 worldUp) =>
            INTERNAL_CALL_LookAt(this, ref worldPosition, ref worldUp);

        /// <summary>From local to world space, by rotation alone.</summary>
        public Vector3 TransformDirection(Vector3 direction) => INTERNAL_CALL_TransformDirection(this, ref direction);

        public Vector3 TransformDirection(float x, float y, float z) => TransformDirection(new Vector3(x, y, z));

        public Vector3 InverseTransformDirection(Vector3 direction) =>
            INTERNAL_CALL_InverseTransformDirection(this, ref direction);

        public Vector3 InverseTransformDirection(float x, float y, float z) =>
            InverseTransformDirection(new Vector3(x, y, z));

        /// <summary>From local to world space, by scale, rotation and position.</summary>
        public Vector3 TransformPoint(Vector3 point) => INTERNAL_CALL_TransformPoint(this, ref point);

        public Vector3 TransformPoint(float x, float y, float z) => TransformPoint(new Vector3(x, y, z));

        public Vector3 InverseTransformPoint(Vector3 point) => INTERNAL_CALL_InverseTransformPoint(this, ref point);

        public Vector3 InverseTransformPoint(float x, float y, float z) => InverseTransformPoint(new Vector3(x, y, z));

        private void RotateAroundInternal(Vector3 axis, float angleRadians) =>
            INTERNAL_CALL_RotateAround(this, ref axis, angleRadians);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_position(out Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_position(ref Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_localPosition(out Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_localPosition(ref Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_rotation(out Quaternion value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_rotation(ref Quaternion value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_localRotation(out Quaternion value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_localRotation(ref Quaternion value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_localEulerAngles(out Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_localEulerAngles(ref Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_localScale(out Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_localScale(ref Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_lossyScale(out Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_worldToLocalMatrix(out Matrix4x4 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_localToWorldMatrix(out Matrix4x4 value);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_LookAt(Transform self, ref Vector3 worldPosition, ref Vector3 worldUp);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_RotateAround(Transform self, ref Vector3 axis, float radians);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_RotateAroundLocal(Transform self, ref Vector3 axis, float radians);

        [MethodImpl(InternalCall)]
        private static extern Vector3 INTERNAL_CALL_TransformDirection(Transform self, ref Vector3 direction);

        [MethodImpl(InternalCall)]
        private static extern Vector3 INTERNAL_CALL_InverseTransformDirection(Transform self, ref Vector3 direction);

        [MethodImpl(InternalCall)]
        private static extern Vector3 INTERNAL_CALL_TransformPoint(Transform self, ref Vector3 point);

        [MethodImpl(InternalCall)]
        private static extern Vector3 INTERNAL_CALL_InverseTransformPoint(Transform self, ref Vector3 point);

        /// <summary>Gives each child once, even if the loop takes it away, destroys it or puts it last.</summary>
        private sealed class Enumerator : IEnumerator
        {
            private readonly Transform outer;
            private Transform current;
            private int currentIndex;
            private int stepsLeft;

            internal Enumerator(Transform outer)
            {
                this.outer = outer;
                Reset();
            }

            public object Current => current;

            public bool MoveNext()
            {
                // If the last one has left its place, the next has moved up there.
                int count = outer.childCount;
                if (currentIndex < 0 || currentIndex < count && ReferenceEquals(current, outer.GetChild(currentIndex)))
                    currentIndex++;
                if (stepsLeft-- <= 0 || currentIndex >= count)
                    return false;

                current = outer.GetChild(currentIndex);
                return true;
            }

            public void Reset()
            {
                current = null;
                currentIndex = -1;
                stepsLeft = outer.childCount;
            }
        }
    }
}
