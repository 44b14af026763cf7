// Screen pictures. The vertex colour is doubled, so (0.5, 0.5, 0.5, 0.5) shows a picture as it is.
Shader "Hidden/Internal-GUITexture" {
    Properties {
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
                Bind "Color", color
                Bind "TexCoord", texcoord0
            }
            SetTexture [_MainTex] { combine texture * primary Double }
        }
    }
}
