using System;

namespace VexilEngine
{
    /// <summary>The loading of one asset from an asset bundle.</summary>
    public sealed class AssetBundleRequest : AsyncOperation
    {
        // Held so that the bundle and the type outlive the request.
        internal Object m_AssetBundle;
        internal Type m_Type;

        private AssetBundleRequest() { }
    }
}
