// Text in one colour. The texture holds only the coverage of the letters.
Shader "GUI/Text Shader" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "ForceSupported" = "True" }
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
        }
    }
}
