/// Scenes and models from a text that says what they consist of:
///
///     textures $(GLOBAL)/room              ; each material is the texture of its name in this folder
///     meshes   ../quay                     ; where the meshes lie, if not beside this text
///     blend    glass alpha                 ; a material that joins what is behind it: alpha, add, multiply, or
///                                          ; glow, which adds as much as its texture is opaque
///     scroll   water 0.02 0.01             ; a material whose texture moves, by so many of its lengths a second
///     receives floor                       ; a material that projected lights and shadows fall on
///     bright   lamp                        ; a material that shines by itself
///     rooms    hall.rooms                  ; boxes, and meshes: see mesh.h
///     mesh     barrel.obj  3 1 0  40       ; where it stands, and turned by how many degrees
///     picture  0.25 0                      ; the texture's part for the next meshes begins there
///     hinge    lid  0 0.3 0.4              ; the point about which the game turns a block or part, behind its lines
///     bone     head  0 0 1.56  0 0 1.8     ; a model's bone, from its joint to its end, in the pose of the mesh
///     person   ../person.bones             ; or all the bones of a person: see person.h
///     slot     SKIN                        ; a material whose texture each person or thing chooses for itself
///     ambient  0.1 0.1 0.2                 ; a scene's light, each colour from 0: between its surfaces,
///     sky      0.3 0.4 0.6                 ; through openings,
///     sun      -1 2 0.5  1 0.6 0.3         ; from far away in this direction,
///     lamp     0 0 3  1 0.8 0.5  6         ; and from a place, as many metres far
///     projector fan  0 0 3  0 1 -1  60 8  fan ; throws a texture on what "receives": its place and direction, how many
///                                          ; degrees wide and metres far. Scenes only; visible files switch it on
///
/// The text of a model also says where it is solid: see shapes.h.
///
/// A scene never moves: it keeps its light in its vertices and gets an octree. A model is lit where it is drawn.
#pragma once
#include <filesystem>
#include <string>

bool BUILD_scene(const std::filesystem::path& source, std::string& modelImage, std::string& octreeImage);
bool BUILD_model(const std::filesystem::path& source, std::string& modelImage);
