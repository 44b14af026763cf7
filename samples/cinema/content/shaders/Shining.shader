// A screen needs no lamp.
Shader "Shining" {
    Properties { _MainTex ("Picture", 2D) = "black" {} }
    SubShader { Pass { SetTexture [_MainTex] { combine texture } } }
}
