// Skinned figures. Each line that begins with "program" makes a program for every choice in its braces:
//   S    how many bones move a vertex
//   L    the lights: so many directional (D) and point lights (P); 0: none, only the model's colour
//   TT0  the coordinates of texture stage 0: as in the vertex (1), moved by a matrix (2), or made from the normal or from
//        the place on the screen (3). TT1 to TT3 the same for the other stages; 0: not used.
// A line after words in brackets belongs to the programs that have one of these words in their names.

// There is one matrix, so that all stages but one take their coordinates as they are.
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT0{0,1,2,3}_TT10_TT20_TT30_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT0{2,3}_TT11_TT2{0,1}_TT30_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT0{2,3}_TT11_TT21_TT31_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT01_TT1{1,2,3}_TT20_TT30_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT01_TT1{2,3}_TT21_TT3{0,1}_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT01_TT11_TT2{1,2,3}_TT30_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT01_TT11_TT2{2,3}_TT31_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT01_TT11_TT21_TT3{1,2,3}_F1

                    vs_1_1
                    dcl_position v0
                    dcl_normal v1
                    dcl_texcoord v2
                    dcl_texcoord1 v5
                    dcl_texcoord2 v6
                    dcl_texcoord3 v7
                    dcl_blendweight v3
                    dcl_blendindices v4

let LIGHTS 0
include vertices.inc

                    mov oD0, r5

// Texture coordinates: each stage has its own in the vertex.
[TT01]              mov oT0, v2
[TT11]              mov oT1, v5
[TT21]              mov oT2, v6
[TT31]              mov oT3, v7

// The matrix moves (u, v, 1).
[TT02]              mov r2, v2
[TT12]              mov r2, v5
[TT22]              mov r2, v6
[TT32]              mov r2, v7
[TT02 TT12 TT22 TT32] mov r2.z, c92.y

// Or it begins with the normal r3 or the position r4 as the camera sees them; r6 says which.
[TT03]              mov r6, c32
[TT13]              mov r6, c33
[TT23]              mov r6, c34
[TT33]              mov r6, c35
[TT03 TT13 TT23 TT33] m3x3 r3.xyz, r1, c24
[TT03 TT13 TT23 TT33] m4x3 r4.xyz, r0, c24
[TT03 TT13 TT23 TT33] add r6.x, r6.x, r6.z
[TT03 TT13 TT23 TT33] mul r2.xyz, r3, r6.x
[TT03 TT13 TT23 TT33] mad r2.xyz, r4, r6.y, r2
[TT03 TT13 TT23 TT33] mov r2.w, c92.y

[TT02 TT12 TT22 TT32 TT03 TT13 TT23 TT33] m4x4 r3, r2, c28

// A place on the screen is divided by w.
[TT03 TT13 TT23 TT33] add r3.w, r3.w, -c92.y
[TT03 TT13 TT23 TT33] mul r3.w, r3.w, r6.y
[TT03 TT13 TT23 TT33] add r3.w, r3.w, c92.y
[TT03 TT13 TT23 TT33] rcp r3.w, r3.w
[TT03 TT13 TT23 TT33] mul r3, r3, r3.w

[TT02 TT03]         mov oT0, r3
[TT12 TT13]         mov oT1, r3
[TT22 TT23]         mov oT2, r3
[TT32 TT33]         mov oT3, r3
