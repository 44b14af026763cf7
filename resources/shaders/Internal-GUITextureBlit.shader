// Opaque pictures of the immediate-mode GUI. Alpha carries only the clip mask.
// _GUIClipTexture is global. Declared as a property, its default would hide it.
Shader "Hidden/Internal-GUITextureBlit" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Overlay" "ForceSupported" = "True" }
        Cull Off
        ZWrite Off
        ZTest Always
        Fog { Mode Off }
        AlphaTest Greater 0.5
        Pass {
            BindChannels {
                Bind "Vertex", vertex
                Bind "Color", color
                Bind "TexCoord", texcoord0
            }
            SetTexture [_MainTex] { combine texture * primary }
            SetTexture [_GUIClipTexture] { combine previous, texture }
        }
    }
}
