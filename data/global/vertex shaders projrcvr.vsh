// Surfaces that lights and shadows fall on. "vertex shaders skinning.vsh" explains the form of this text. S and L are as
// there; S0 has no bones. The other parts of the names:
//   P0         the lit surface itself; all stages read the vertex's coordinates
//   P1A        a projected light, in the highlights' place: stages 0 and 1 read the vertex's coordinates, 2 the light's
//              map, 3 its fading. With an L, the surface's own light is there too; 2BT is for surfaces with two textures
//   P1S, P2S   one or two projected shadows: stages 0 and 2 read the maps, 1 and 3 the fadings
// Constants of the projectors: into the map c1 and c5, colour c9 and c10, and in c93 and c94 the place or, with w 0, the
// direction of the light, from the surface's point of view.

program _projrcvr{1,2}_S{0,1,2,3,4}_P0_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_F1
program _projrcvr1_S{0,1,2,3,4}_P1A_L{0,1D,2D,3D,4D}_F1
program _projrcvr1_S{0,1,2,3,4}_P1A_L{1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_NOSPEC_F1
program _projrcvr0_S{0,1,2,3,4}_{P1A,P1S,P2S}_F1
program _projrcvr0_2BT_S{0,1,2,3,4}_P1A_F1

                    vs_1_1
                    dcl_position v0
                    dcl_normal v1
                    dcl_texcoord v2
                    dcl_color v5
[S1 S2 S3 S4]       dcl_blendweight v3
[S1 S2 S3 S4]       dcl_blendindices v4

let LIGHTS 13
include vertices.inc

// Light that was baked into the vertices.
                    add r5.xyz, r5, v5
                    mov oD0, r5
[P0 P1A]            mov oT0, v2
[P0 P1A]            mov oT1, v2
[P0]                mov oT2, v2
[P0]                mov oT3, v2

// The first projector: r2 leads into its map and r3.x into the fading, from 0 at its near distance to 1 at the far one.
// The surface shows its face to the light as much as r4.x says.
[P1A P1S P2S]       m4x4 r2, r0, c1
[P1A P1S P2S]       mul r3.x, r2.w, c11.z
[P1A P1S P2S]       mad r3.x, r2.z, c11.w, r3.x
[P1A P1S P2S]       add r3.x, -r3.x, -c12.x
[P1A P1S P2S]       mul r3.x, r3.x, c12.y
[P1A P1S P2S]       mov r3.y, c12.y
[P1A P1S P2S]       add r3.y, -r3.y, c92.y
[P1A P1S P2S]       mul r3.y, r3.y, c12.x
[P1A P1S P2S]       rcp r3.y, r3.y
[P1A P1S P2S]       mul r3.x, r3.x, r3.y
[P1A P1S P2S]       mov r3.yzw, c92.y
[P1A P1S P2S]       mad r2.xy, r2.w, c11, r2
[P1A P1S P2S]       mov r4, c93
[P1A P1S P2S]       mad r4.xyz, -r0, r4.w, r4
[P1A P1S P2S]       dp3 r4.w, r4, r4
[P1A P1S P2S]       rsq r4.w, r4.w
[P1A P1S P2S]       dp3 r4.x, r1, r4
[P1A P1S P2S]       mul r4.x, r4.x, r4.w
[P1S P2S]           mul r4.x, r4.x, c92.w
[P1A P1S P2S]       max r4.x, r4.x, c92.x
[P1A P1S P2S]       min r4.x, r4.x, c92.y
[P1A P1S P2S]       mul r4, r4.x, c9
[P1A]               mov oT2, r2
[P1A]               mov oT3, r3
[P1A]               mov oD1, r4
[P1S P2S]           mov oD0, r4
[P1S P2S]           mov oT0, r2
[P1S P2S]           mov oT1, r3

// The second one in the same way.
[P2S]               m4x4 r2, r0, c5
[P2S]               mul r3.x, r2.w, c12.z
[P2S]               mad r3.x, r2.z, c12.w, r3.x
[P2S]               add r3.x, -r3.x, -c13.x
[P2S]               mul r3.x, r3.x, c13.y
[P2S]               mov r3.y, c13.y
[P2S]               add r3.y, -r3.y, c92.y
[P2S]               mul r3.y, r3.y, c13.x
[P2S]               rcp r3.y, r3.y
[P2S]               mul r3.x, r3.x, r3.y
[P2S]               mov r3.yzw, c92.y
[P2S]               mad r2.xy, r2.w, c11, r2
[P2S]               mov r4, c94
[P2S]               mad r4.xyz, -r0, r4.w, r4
[P2S]               dp3 r4.w, r4, r4
[P2S]               rsq r4.w, r4.w
[P2S]               dp3 r4.x, r1, r4
[P2S]               mul r4.x, r4.x, r4.w
[P2S]               mul r4.x, r4.x, c92.w
[P2S]               max r4.x, r4.x, c92.x
[P2S]               min r4.x, r4.x, c92.y
[P2S]               mul oD1, r4.x, c10
[P2S]               mov oT2, r2
[P2S]               mov oT3, r3
