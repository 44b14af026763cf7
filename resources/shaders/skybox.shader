// A sky of six pictures, as seen from within by one who faces +z. The engine draws the passes on the faces in the order
// +z, -z, +x, -x, +y, -y.
Shader "RenderFX/Skybox" {
    Properties {
        _FrontTex ("Front", 2D) = "white" {}
        _BackTex ("Back", 2D) = "white" {}
        _LeftTex ("Left", 2D) = "white" {}
        _RightTex ("Right", 2D) = "white" {}
        _UpTex ("Up", 2D) = "white" {}
        _DownTex ("Down", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Background" }
        Cull Off
        ZWrite Off
        Fog { Mode Off }
        Pass { SetTexture [_FrontTex] { combine texture } }
        Pass { SetTexture [_BackTex] { combine texture } }
        Pass { SetTexture [_RightTex] { combine texture } }
        Pass { SetTexture [_LeftTex] { combine texture } }
        Pass { SetTexture [_UpTex] { combine texture } }
        Pass { SetTexture [_DownTex] { combine texture } }
    }
}
