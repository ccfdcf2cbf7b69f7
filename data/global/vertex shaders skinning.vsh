// Skinned figures. Each line that begins with "program" makes a program for every choice in its braces:
//   S    how many bones move a vertex
//   L    the lights: so many directional (D) and point lights (P); 0: none, only the model's colour
//   TT0  the coordinates of texture stage 0: as in the vertex (1), moved by a matrix (2), or made from the normal or from
//        the place on the screen (3). TT1 the same for stage 1; 0: not used.
// A line after words in brackets belongs to the programs that have one of these words in their names.

program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT01_TT1{0,1,2,3}_TT20_TT30_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT0{2,3}_TT1{0,1}_TT20_TT30_F1

                    vs_1_1
                    dcl_position v0
                    dcl_normal v1
                    dcl_texcoord v2
                    dcl_blendweight v3
                    dcl_blendindices v4

let LIGHTS 0
include vertices.inc

                    mov oD0, r5

// Texture coordinates. A matrix moves (u, v, 1).
[TT01]              mov oT0, v2
[TT11]              mov oT1, v2
[TT02 TT12]         mov r2, v2
[TT02 TT12]         mov r2.z, c92.y
[TT02]              m4x4 oT0, r2, c28
[TT12]              m4x4 oT1, r2, c28

// Made ones begin with the normal r3 or the position r4 as the camera sees them; a place on the screen is divided by w.
[TT03 TT13]         m3x3 r3.xyz, r1, c24
[TT03 TT13]         m4x3 r4.xyz, r0, c24
[TT03]              mov r6, c32
[TT13]              mov r6, c33
[TT03 TT13]         add r6.x, r6.x, r6.z
[TT03 TT13]         mul r2.xyz, r3, r6.x
[TT03 TT13]         mad r2.xyz, r4, r6.y, r2
[TT03 TT13]         mov r2.w, c92.y
[TT03 TT13]         m4x4 r3, r2, c28
[TT03 TT13]         add r3.w, r3.w, -c92.y
[TT03 TT13]         mul r3.w, r3.w, r6.y
[TT03 TT13]         add r3.w, r3.w, c92.y
[TT03 TT13]         rcp r3.w, r3.w
[TT03 TT13]         mul r3, r3, r3.w
[TT03]              mov oT0, r3
[TT13]              mov oT1, r3
