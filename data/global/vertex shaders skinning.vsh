// Skinned figures. Each line that begins with "program" makes a program for every choice in its braces:
//   S    how many bones move a vertex
//   L    the lights: so many directional (D) and point lights (P); 0: none, only the model's colour
//   TT0  the coordinates of texture stage 0: as in the vertex (1), moved by a matrix (2), or made from the normal or from
//        the place on the screen (3). TT1 the same for stage 1; 0: not used.
// A line after words in brackets belongs to the programs that have one of these words in their names.

program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT01_TT1{0,1,2,3}_TT20_TT30_F1
program _SKINNING_S{1,2,3,4}_L{0,1D,2D,3D,4D,1D_1P,1D_2P,2D_1P,2D_2P,3D_1P}_TT0{2,3}_TT1{0,1}_TT20_TT30_F1

                    vs_1_1
                    def c22, 0, 1, 0.000001, 0
                    dcl_position v0
                    dcl_normal v1
                    dcl_texcoord v2
                    dcl_blendweight v3
                    dcl_blendindices v4

// Position r0 and normal r1, as each bone moves them, weighted.
                    mul r2, v4, c0
                    mov a0.x, r2.x
                    m4x3 r0.xyz, v0, c[a0.x + 40]
                    m3x3 r1.xyz, v1, c[a0.x + 40]
[S2 S3 S4]          mul r0.xyz, r0, v3.x
[S2 S3 S4]          mul r1.xyz, r1, v3.x
[S2 S3 S4]          mov a0.x, r2.y
[S2 S3 S4]          m4x3 r3.xyz, v0, c[a0.x + 40]
[S2 S3 S4]          m3x3 r4.xyz, v1, c[a0.x + 40]
[S2 S3 S4]          mad r0.xyz, r3, v3.y, r0
[S2 S3 S4]          mad r1.xyz, r4, v3.y, r1
[S3 S4]             mov a0.x, r2.z
[S3 S4]             m4x3 r3.xyz, v0, c[a0.x + 40]
[S3 S4]             m3x3 r4.xyz, v1, c[a0.x + 40]
[S3 S4]             mad r0.xyz, r3, v3.z, r0
[S3 S4]             mad r1.xyz, r4, v3.z, r1
[S4]                mov a0.x, r2.w
[S4]                m4x3 r3.xyz, v0, c[a0.x + 40]
[S4]                m3x3 r4.xyz, v1, c[a0.x + 40]
[S4]                mad r0.xyz, r3, v3.w, r0
[S4]                mad r1.xyz, r4, v3.w, r1
                    mov r0.w, c22.y
                    m4x4 oPos, r0, c36
                    dp3 r1.w, r1, r1
                    rsq r1.w, r1.w
                    mul r1.xyz, r1, r1.w

// Colour r5: the model's own, and each directional light.
                    mov r5, c1
[L1D L2D L3D L4D]   dp3 r6.x, r1, c19
[L1D L2D L3D L4D]   max r6.x, r6.x, c22.x
[L1D L2D L3D L4D]   mul r6.xyz, r6.x, c20
[L1D L2D L3D L4D]   add r5.xyz, r5, r6
[L2D L3D L4D]       dp3 r6.x, r1, c17
[L2D L3D L4D]       max r6.x, r6.x, c22.x
[L2D L3D L4D]       mul r6.xyz, r6.x, c18
[L2D L3D L4D]       add r5.xyz, r5, r6
[L3D L4D]           dp3 r6.x, r1, c15
[L3D L4D]           max r6.x, r6.x, c22.x
[L3D L4D]           mul r6.xyz, r6.x, c16
[L3D L4D]           add r5.xyz, r5, r6
[L4D]               dp3 r6.x, r1, c11
[L4D]               max r6.x, r6.x, c22.x
[L4D]               mul r6.xyz, r6.x, c12
[L4D]               add r5.xyz, r5, r6

// Point lights shine in the world: position r2, normal r3.
[1P 2P]             m4x3 r2.xyz, r0, c6
[1P 2P]             m3x3 r3.xyz, r1, c2
[1P 2P]             dp3 r3.w, r3, r3
[1P 2P]             rsq r3.w, r3.w
[1P 2P]             mul r3.xyz, r3, r3.w

// Towards the first one r4, its strength r7.x; towards the eye r8. It also makes the highlight.
[1P 2P]             sub r4.xyz, c11, r2
[1P 2P]             dp3 r4.w, r4, r4
[1P 2P]             rsq r6.w, r4.w
[1P 2P]             mul r4.xyz, r4, r6.w
[1P 2P]             dst r7, r4.w, r6.w
[1P 2P]             dp3 r7.x, r7, c14
[1P 2P]             max r7.x, r7.x, c22.z
[1P 2P]             rcp r7.x, r7.x
[1P 2P]             sub r8.xyz, c10, r2
[1P 2P]             dp3 r8.w, r8, r8
[1P 2P]             rsq r8.w, r8.w
[1P 2P]             mad r8.xyz, r8, r8.w, r4
[1P 2P]             dp3 r8.w, r8, r8
[1P 2P]             rsq r8.w, r8.w
[1P 2P]             mul r8.xyz, r8, r8.w
[1P 2P]             dp3 r9.x, r3, r4
[1P 2P]             dp3 r9.y, r3, r8
[1P 2P]             mov r9.w, c21.x
[1P 2P]             lit r9, r9
[1P 2P]             mul r9, r9, r7.x
[1P 2P]             mul r6.xyz, r9.y, c12
[1P 2P]             add r5.xyz, r5, r6
[1P 2P]             mul oD1, r9.z, c13

[2P]                sub r4.xyz, c15, r2
[2P]                dp3 r4.w, r4, r4
[2P]                rsq r6.w, r4.w
[2P]                mul r4.xyz, r4, r6.w
[2P]                dst r7, r4.w, r6.w
[2P]                dp3 r7.x, r7, c14
[2P]                max r7.x, r7.x, c22.z
[2P]                rcp r7.x, r7.x
[2P]                dp3 r9.x, r3, r4
[2P]                max r9.x, r9.x, c22.x
[2P]                mul r9.x, r9.x, r7.x
[2P]                mul r6.xyz, r9.x, c16
[2P]                add r5.xyz, r5, r6
                    mov oD0, r5

// Texture coordinates. A matrix moves (u, v, 1).
[TT01]              mov oT0, v2
[TT11]              mov oT1, v2
[TT02 TT12]         mov r2, v2
[TT02 TT12]         mov r2.z, c22.y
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
[TT03 TT13]         mov r2.w, c22.y
[TT03 TT13]         m4x4 r3, r2, c28
[TT03 TT13]         add r3.w, r3.w, -c22.y
[TT03 TT13]         mul r3.w, r3.w, r6.y
[TT03 TT13]         add r3.w, r3.w, c22.y
[TT03 TT13]         rcp r3.w, r3.w
[TT03 TT13]         mul r3, r3, r3.w
[TT03]              mov oT0, r3
[TT13]              mov oT1, r3
