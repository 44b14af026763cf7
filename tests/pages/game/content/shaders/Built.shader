// A mesh in its own colours, without light.
Shader "Built" {
    SubShader {
        Pass {
            BindChannels {
                Bind "vertex", vertex
                Bind "color", color            // Particles and lines carry their colours here, too.
                Bind "texcoord", texcoord      // "texcoord1" is the second set, by which lightmaps lie.
            }
        }
    }
}
