// Text of the immediate-mode GUI, cut to the clip rectangle.
// _GUIClipTexture is global. Declared as a property, its default would hide it.
Shader "Hidden/Internal-GUITextureClipText" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Overlay" "ForceSupported" = "True" }
        Cull Off
        ZWrite Off
        ZTest Always
        Fog { Mode Off }
        Blend SrcAlpha OneMinusSrcAlpha
        Pass {
            BindChannels {
                Bind "Vertex", vertex
                Bind "TexCoord", texcoord0
            }
            SetTexture [_MainTex] { ConstantColor [_Color] combine constant, constant * texture }
            SetTexture [_GUIClipTexture] { combine previous, previous * texture }
        }
    }
}
