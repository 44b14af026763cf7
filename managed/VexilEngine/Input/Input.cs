using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>This frame's touches and accelerometer samples.</summary>
    public static class Input
    {
        public static extern int touchCount
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>A new array each time; <see cref="GetTouch"/> makes no garbage.</summary>
        public static Touch[] touches
        {
            get
            {
                var result = new Touch[touchCount];
                for (int i = 0; i < result.Length; i++)
                    result[i] = GetTouch(i);
                return result;
            }
        }

        /// <summary>The latest sample.</summary>
        public static extern Vector3 acceleration
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern int accelerationEventCount
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>A new array each time; <see cref="GetAccelerationEvent"/> makes no garbage.</summary>
        public static AccelerationEvent[] accelerationEvents
        {
            get
            {
                var samples = new AccelerationEvent[accelerationEventCount];
                for (int i = 0; i < samples.Length; i++)
                    samples[i] = GetAccelerationEvent(i);
                return samples;
            }
        }

        [MethodImpl(InternalCall)]
        public static extern Touch GetTouch(int index);

        [MethodImpl(InternalCall)]
        public static extern AccelerationEvent GetAccelerationEvent(int index);
    }
}
