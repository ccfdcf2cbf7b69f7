/// Meshes for tests.
#pragma once
#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "meshtrees/hybridmodel.h"

class SAMPLE_MESH : public MeshInterface
{
public:
    SAMPLE_MESH(std::vector<IndexedTriangle> itsTriangles, std::vector<VEC3> itsVertices)
        : ownTriangles(std::move(itsTriangles)), ownVertices(std::move(itsVertices))
    {
        triangleCount = static_cast<uint32_t>(ownTriangles.size());
        vertexCount = static_cast<uint32_t>(ownVertices.size());
        // The pointers lead into this object's own vectors, so they are set once the arguments
        // have moved into the members.
        SetPointers(ownTriangles.data(), ownVertices.data());
    }
    // A copy would still point into the vectors of its source.
    SAMPLE_MESH(const SAMPLE_MESH&) = delete;

    std::vector<IndexedTriangle> ownTriangles;
    std::vector<VEC3> ownVertices;
};

/// Triangles of up to 3 m, anywhere in a cube of 20 m; the same each time.
inline SAMPLE_MESH scatterTriangles(uint32_t count)
{
    std::minstd_rand random(1);
    const auto place = [&](float reach) {
        std::uniform_real_distribution<float> number(-reach, reach);
        // Braces make the three draws happen from left to right; as arguments in parentheses their
        // order would be up to the compiler.
        return VEC3{number(random), number(random), number(random)};
    };
    std::vector<IndexedTriangle> triangles;
    std::vector<VEC3> vertices;
    for (uint32_t i = 0; i < count * 3; i += 3) {
        triangles.push_back({{i, i + 1, i + 2}});
        const VEC3 centre = place(10);
        for (int corner = 0; corner < 3; ++corner)
            vertices.push_back(centre + place(1.5f));
    }
    // Builds the result in place, as the class can be neither copied nor moved.
    return {std::move(triangles), std::move(vertices)};
}

inline std::vector<uint32_t> toWords(const std::string& image)
{
    // The image has to be a whole number of words long.
    std::vector<uint32_t> words(image.size() / sizeof(uint32_t));
    std::memcpy(words.data(), image.data(), image.size());
    return words;
}
