using System;
using System.Runtime.CompilerServices;
using VexilEngine;
using static System.Runtime.CompilerServices.MethodImplOptions;

/// <summary>A game's calls of its own C++, which takes a GameObject and a Vector3 and answers a float.</summary>
public class GameCallsTests : ScriptTest
{
    [MethodImpl(InternalCall)] private static extern float Push(GameObject who, ref Vector3 way);
    [MethodImpl(InternalCall)] private static extern float PushByValue(GameObject who, Vector3 way);
    [MethodImpl(InternalCall)] private static extern float Push(GameObject who);
    [MethodImpl(InternalCall)] private static extern float PushTransform(Transform who, ref Vector3 way);
    [MethodImpl(InternalCall)] private static extern int PushWhole(GameObject who, ref Vector3 way);
    [MethodImpl(InternalCall)] private static extern Vector3 Pull(GameObject who);

    public void ThoseThatDoNotFitSayWhy()
    {
        var way = new Vector3(5, 0, 0);
        Check.Equal(5, Push(gameObject, ref way));

        const string Misfit = " doesn't fit its C++ function: ";
        Refuses(() => PushByValue(gameObject, way),
                "PushByValue" + Misfit + "value 2 is Vector3. A structure needs `ref` or `out`.");
        Refuses(() => Push(gameObject), "Push" + Misfit + "that takes 2 values, not 1.");
        Refuses(() => PushTransform(transform, ref way), "PushTransform" + Misfit + "value 1 is Transform.");
        Refuses(() => PushWhole(gameObject, ref way), "PushWhole" + Misfit + "the result is Int32.");
        Refuses(() => Pull(gameObject), "Pull has no C++ function: ");
    }

    private static void Refuses(Func<object> call, string message)
    {
        string refusal = "";
        try
        {
            call();
        }
        catch (VexilException exception)
        {
            refusal = exception.ToString();
        }
        Check.True(refusal.Contains("GameCallsTests." + message), refusal);
        Check.True(refusal.Contains("GameCallsTests.cs:"), "a line in " + refusal);
    }
}
