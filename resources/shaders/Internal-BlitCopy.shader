// Copies a texture as it is.
Shader "Hidden/BlitCopy" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Cull Off
        ZWrite Off
        ZTest Always
        Fog { Mode Off }
        Pass {
            BindChannels {
                Bind "Vertex", vertex
                Bind "TexCoord", texcoord0
            }
            SetTexture [_MainTex] { combine texture }
        }
    }
}
