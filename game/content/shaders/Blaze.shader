// Light that is added over everything, for bursts so near the ground that it would cut them off in a straight edge.
Shader "Blaze" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Cull Off
        ZWrite Off
        ZTest Always
        Fog { Color (0, 0, 0, 0) }
        Blend SrcAlpha One
        Pass {
            BindChannels {
                Bind "Vertex", vertex
                Bind "Color", color
                Bind "TexCoord", texcoord
            }
            SetTexture [_MainTex] { combine texture * primary }
        }
    }
}
