// The glow around lights. Fog fades it to nothing rather than to the colour of the fog.
Shader "Hidden/Internal-Halo" {
    SubShader {
        Tags { "Queue" = "Transparent" }
        Cull Off
        ZWrite Off
        Fog { Color (0, 0, 0, 0) }
        Blend One One
        Pass {
            BindChannels {
                Bind "Vertex", vertex
                Bind "Color", color
                Bind "TexCoord", texcoord0
            }
            SetTexture [_HaloFalloff] { combine primary * texture alpha }
        }
    }
}
