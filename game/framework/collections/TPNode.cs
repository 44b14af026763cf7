using System;

/// One link of a `TPLinkList`. It knows its list, so it can take itself out.
public sealed class TPNode : IDisposable
{
    public object data;

    public TPNode(object data = null)
    {
        this.data = data;
    }

    /// Null while the node is free.
    public TPLinkList list { get; internal set; }
    public TPNode prev { get; internal set; }
    public TPNode next { get; internal set; }

    /// Leaves its list, which reports the removal.
    public void Release() => list?.Remove(this);

    public void Dispose() => Release();
}
