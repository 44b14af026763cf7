using System;
using System.Reflection;

namespace VexilEngine
{
    /// <summary>Calls into scripts that the engine makes more flexibly from managed code.</summary>
    internal static class SetupCoroutine
    {
        private const BindingFlags AnyMethod = BindingFlags.InvokeMethod | BindingFlags.Public | BindingFlags.NonPublic;

        /// <summary>For an argument that needs converting.</summary>
        public static object InvokeMember(object behaviour, string name, object variable)
        {
            const BindingFlags Instance = AnyMethod | BindingFlags.Instance;
            // The binder passes over the private methods of a base class, so it starts where the method stands.
            Type type = behaviour.GetType();
            while (type.BaseType != null && type.GetMember(name, Instance | BindingFlags.DeclaredOnly).Length == 0)
                type = type.BaseType;
            return type.InvokeMember(name, Instance, null, behaviour, Wrap(variable));
        }

        public static object InvokeStatic(Type klass, string name, object variable) =>
            klass.InvokeMember(name, AnyMethod | BindingFlags.Static, null, null, Wrap(variable));

        private static object[] Wrap(object variable) => variable == null ? null : new[] { variable };
    }
}
