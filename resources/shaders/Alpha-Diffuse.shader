// A matt surface, lit at its vertices, through which what lies behind it shows.
Shader "Transparent/Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "RenderType" = "Transparent" }
        ZWrite Off
        Blend SrcAlpha OneMinusSrcAlpha
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material {
                Diffuse [_Color]
                Ambient [_Color]
            }
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary }
        }
        Pass {
            Tags { "LightMode" = "VertexLM" }
            BindChannels {
                Bind "vertex", vertex
                Bind "texcoord1", texcoord0
                Bind "texcoord", texcoord1
            }
            SetTexture [vexil_Lightmap] {
                Matrix [vexil_LightmapMatrix]
                ConstantColor [_Color]
                combine texture * constant, constant
            }
            SetTexture [_MainTex] { combine texture * previous Double, texture * previous }
        }
        // Drawn before the rest of the queue. The solid parts of a picture hide what lies behind them, such as the far side
        // of a figure or a wide backdrop whose middle is nearer, but not what lies on them. Far from the origin, the places
        // of what lies on them are rounded. What can be seen through at all hides nothing, or a picture that fades in over
        // another would darken on its way.
        Pass {
            ZWrite On
            ColorMask 0
            AlphaTest Greater 0.99
            Offset 1, 100
            SetTexture [_MainTex] { ConstantColor [_Color] combine texture * constant }
        }
    }
}
