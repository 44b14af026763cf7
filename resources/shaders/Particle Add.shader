// Light: texture times vertex colour times _Color, added to what lies behind. Fog fades it to nothing.
Shader "Particles/Additive" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "RenderType" = "Transparent" }
        Cull Off
        ZWrite Off
        Fog { Color (0, 0, 0, 0) }
        Blend SrcAlpha One
        Pass {
            BindChannels {
                Bind "Vertex", vertex
                Bind "Color", color
                Bind "TexCoord", texcoord
            }
            SetTexture [_MainTex] { combine texture * primary }
            SetTexture [_MainTex] { ConstantColor [_Color] combine previous * constant }
        }
    }
}
