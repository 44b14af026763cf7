// The ground. It is drawn first and in the order of its parts, so that patches lying on it do not flicker.
// _Color brightens each channel: black leaves it as it is, and white doubles it.
Shader "Ground" {
    Properties {
        _Color ("Tint", Color) = (0, 0, 0, 1)
    }
    SubShader {
        Tags { "Queue" = "Background" }
        ZTest Always
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            ColorMaterial AmbientAndDiffuse
            SetTexture [_MainTex] { ConstantColor [_Color] combine primary * constant }
            SetTexture [_MainTex] { combine previous + primary Double }
        }
    }
}
