// Lens flares, added over the finished picture.
Shader "Hidden/Internal-Flare" {
    SubShader {
        Tags { "Queue" = "Overlay" "ForceSupported" = "True" }
        Cull Off
        ZWrite Off
        ZTest Always
        Fog { Mode Off }
        Blend One One
        Pass {
            BindChannels {
                Bind "Vertex", vertex
                Bind "Color", color
                Bind "TexCoord", texcoord0
            }
            SetTexture [_FlareTexture] { combine texture * primary }
        }
    }
}
