using System;

namespace VexilEngine
{
    /// <summary>
    /// Components that AddComponent adds to a game object before a script of this class. A level has to name them.
    /// </summary>
    [AttributeUsage(AttributeTargets.Class, AllowMultiple = true)]
    public sealed class RequiredComponentsAttribute : Attribute
    {
        public readonly Type m_Type0;
        public readonly Type m_Type1;
        public readonly Type m_Type2;

        public RequiredComponentsAttribute(Type first, Type second = null, Type third = null)
        {
            m_Type0 = first;
            m_Type1 = second;
            m_Type2 = third;
        }
    }
}
