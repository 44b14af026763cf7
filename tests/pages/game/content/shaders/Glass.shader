// Stained glass, lit at its vertices.
Shader "Glass" {                                  // The name that materials use.
    Properties {                                  // What a material may set, and the values if it does not.
        _Color ("Tint", Color) = (1, 1, 1, 0.5)
        _MainTex ("Picture", 2D) = "white" {}     // Or "black", "gray", "red".
        _Shine ("Shine", Range(0, 1)) = 0.3
    }
    SubShader {                                   // The first one that the device can run is used.
        Tags { "Queue" = "Transparent" }
        Blend SrcAlpha OneMinusSrcAlpha           // State out here holds for every pass.
        ZWrite Off
        Pass {                                    // Each pass draws the object once.
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material { Diffuse [_Color] Ambient [_Color] Specular (1, 1, 1) Shininess [_Shine] }
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary }
        }
    }
}
