using System.Runtime.CompilerServices;
using VexilEngine;

// Gets texts from the web. Web.cpp does the work.
public static class Web
{
    // Let a coroutine yield the download, which waits for its end.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern WWW Fetch(string address);

    // Throws if there is no such text or no network, or if the text is not UTF-8.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern string Take(WWW download);
}
