using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// The engine's stack of clipping rectangles. Every change rewrites the current event's mouse position into the
    /// innermost rectangle's coordinates.
    /// </summary>
    internal static class GUIClip
    {
        /// <summary>Whether the mouse is inside the innermost rectangle.</summary>
        public static extern bool enabled
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>Where the point (0, 0) of the innermost rectangle lies, before the matrix.</summary>
        public static Vector2 origin
        {
            get
            {
                Rect corner = Unclip(new Rect());
                return new Vector2(corner.x, corner.y);
            }
        }

        public static void Push(Rect rect) => Push(rect, Vector2.zero);

        public static void Push(Rect rect, Vector2 scrollOffset)
        {
            Vector2 renderOffset = Vector2.zero;
            INTERNAL_CALL_Push(Event.current, Event.current.type, ref rect, ref scrollOffset, ref renderOffset, false);
        }

        public static void Pop() => Pop(Event.current, Event.current.type);

        /// <summary>Drops all rectangles and the matrix, which an exception may have left behind.</summary>
        public static void Restart()
        {
            Event.current.mousePosition = GetAbsoluteMousePosition();
            EndThroughException();
            Begin(Event.current, Event.current.type);
        }

        public static void SetMatrix(Matrix4x4 matrix) =>
            INTERNAL_CALL_SetMatrix(Event.current, Event.current.type, ref matrix);

        public static Vector2 Clip(Vector2 point)
        {
            INTERNAL_CALL_Clip_Vector2(ref point);
            return point;
        }

        public static Vector2 Unclip(Vector2 point)
        {
            INTERNAL_CALL_Unclip_Vector2(ref point);
            return point;
        }

        public static Rect Unclip(Rect rect)
        {
            INTERNAL_CALL_Unclip_Rect(ref rect);
            return rect;
        }

        public static Vector2 GetAbsoluteMousePosition()
        {
            INTERNAL_GetAbsoluteMousePosition(out Vector2 position);
            return position;
        }

        [MethodImpl(InternalCall)]
        public static extern void Begin(Event current, EventType type);

        [MethodImpl(InternalCall)]
        public static extern void End(EventType type);

        [MethodImpl(InternalCall)]
        public static extern void EndThroughException();

        [MethodImpl(InternalCall)]
        public static extern Matrix4x4 GetMatrix();

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Push(Event current, EventType type, ref Rect rect,
            ref Vector2 scrollOffset, ref Vector2 renderOffset, bool resetOffset);

        [MethodImpl(InternalCall)]
        private static extern void Pop(Event current, EventType type);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_SetMatrix(Event current, EventType type, ref Matrix4x4 matrix);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Clip_Vector2(ref Vector2 point);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Unclip_Vector2(ref Vector2 point);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Unclip_Rect(ref Rect rect);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_GetAbsoluteMousePosition(out Vector2 position);
    }
}
