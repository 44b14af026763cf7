// A model in its own vertex colours, lit at its vertices. _Color is doubled, so grey leaves them as they are.
Shader "Model" {
    Properties {
        _Color ("Colour", Color) = (0.5, 0.5, 0.5, 1)
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            ColorMaterial AmbientAndDiffuse
            SetTexture [_MainTex] { ConstantColor [_Color] combine primary * constant Quad }
        }
    }
}
