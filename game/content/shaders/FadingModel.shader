// A model that the alpha of _Color makes see-through. It still hides its own far side.
Shader "Fading Model" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Blend SrcAlpha OneMinusSrcAlpha
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            ColorMaterial AmbientAndDiffuse
            SetTexture [_MainTex] { ConstantColor [_Color] combine primary * constant Double, constant }
        }
    }
}
