using System;
using System.Collections.Generic;

namespace VexilEngine
{
    /// <summary>Tells the engine what a script class declares through attributes.</summary>
    internal static class AttributeHelperEngine
    {
        /// <summary>The types that the class and its bases require, or null. The array may hold nulls.</summary>
        public static Type[] GetRequiredComponents(Type klass)
        {
            List<Type> required = null;
            for (; IsScript(klass); klass = klass.BaseType)
            {
                object[] declared = klass.GetCustomAttributes(typeof(RequiredComponentsAttribute), false);
                foreach (RequiredComponentsAttribute attribute in declared)
                {
                    Type[] types = { attribute.m_Type0, attribute.m_Type1, attribute.m_Type2 };
                    if (required == null && declared.Length == 1 && klass.BaseType == typeof(MonoBehaviour))
                        return types;

                    required = required ?? new List<Type>();
                    required.AddRange(Array.FindAll(types, type => type != null));
                }
            }
            return required?.ToArray();
        }

        public static bool CheckIsEditorScript(Type klass)
        {
            for (; IsScript(klass); klass = klass.BaseType)
            {
                if (klass.IsDefined(typeof(EditModeAttribute), false))
                    return true;
            }
            return false;
        }

        private static bool IsScript(Type klass) => klass != null && klass != typeof(MonoBehaviour);
    }
}
