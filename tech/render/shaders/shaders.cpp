/*
 * Keeps the Direct3D vertex and pixel shaders in two linked lists, so that whoever asks for the
 * same one shares a record and counts as a reference to it. A request searches its list under the
 * mutex and, when nothing fits, reads compiled byte code from a file, checks it and hands it to
 * the device. Deleting takes one reference away, and the last one frees the record. VQ_SHADER_open
 * must come before all else, since it makes the mutex and clears both lists and folders.
 */
#include "render/shaders/shaders.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string>

#include <d3dx9.h>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/strings/strings.h"
#include "base/threads/threads.h"
#include "render/device/device.h"
#include "render/memory/memory.h"

namespace {

constexpr uint32_t VQ_MAX_FILEPATH_LENGTH = 255;

struct SHADER_LISTS {
    MUTEX* mutex;  ///< Held while a file is read, so that two threads cannot read it twice.
    VQ_VSHADER* vertexShaders;
    VQ_PShader* pixelShaders;
    char vertexFolder[VQ_MAX_FILEPATH_LENGTH + 1], pixelFolder[VQ_MAX_FILEPATH_LENGTH + 1];
};
constinit SHADER_LISTS s_shaders{};

// A name of up to 255 characters fits with its terminator. A longer one is reported, and the
// folder set before stays.
void setFolder(char (&folder)[VQ_MAX_FILEPATH_LENGTH + 1], const char* name)
{
    if (DEBUG_expect(std::strlen(name) < sizeof folder, "str_len >= 0", "The folder \"%s\" has too long a name.", name))
        std::strcpy(folder, name);
}

/// The link that holds a record, or null: a record that was deleted before must not be read.
template<class SHADER>
SHADER** findLink(SHADER** list, const SHADER* shader)
{
    // Compares addresses only and never looks into `shader`. Returning the link rather than the
    // record lets callers unlink the first record like any other, by writing through it.
    while (*list && *list != shader)
        list = &(*list)->next;
    return *list ? list : nullptr;
}

// ---- Files ----------------------------------------------------------------------------------------------------------

/// The device reads byte code up to its end mark, wherever that is.
bool hasEnd(std::span<const DWORD> program)
{
    // Low halves of the tokens that need care. An operand is known by its top bit, but the words
    // of comments and constants may hold any bits, even those of the end mark, so they have to be
    // stepped over by count.
    constexpr DWORD END = 0xFFFF, COMMENT = 0xFFFE, OPERAND = 0x80000000;
    constexpr DWORD DEFINED_SWITCH = 47, DEFINED_NUMBERS = 48, DEFINITION = 81;
    // Starts at 1 because word 0 is the version. Skips may carry `place` beyond the end; each read
    // is behind a comparison with the size, so a file that is cut short gives false.
    for (size_t place = 1; place < program.size();) {
        const DWORD token = program[place++], code = token & 0xFFFF;
        if (token == END)
            return true;
        if (code == COMMENT)
            place += token >> 16 & 0x7FFF;
        else if (code == DEFINITION || code == DEFINED_NUMBERS)
            place += 5;  // The register and its four values.
        else if (code == DEFINED_SWITCH)
            place += 2;
        while (place < program.size() && program[place] & OPERAND)
            ++place;
    }
    return false;
}

/// Null, with a report, when the file is missing, damaged or refused by the device.
template<class SHADER>
SHADER* loadProgram(const char* path, const char* kind, HRESULT (IDirect3DDevice9::*create)(const DWORD*, SHADER**))
{
    uint32_t size;
    const MEM_PTR<void> file(FILE_loadEx2(path, MEM_TOPDOWN | FILEFLAG_IGNOREASSERTS, "VQ POOL", &size, 0));
    if (!DEBUG_expect(file, "mem!=NULL", "[VQ] Failed to load D3D %s Shader file: \"%s\"", kind, path))
        return nullptr;
    // Whole words only: a file of 10 bytes gives a span of two, and the rest is not looked at.
    const std::span program(static_cast<const DWORD*>(file.get()), size / sizeof(DWORD));
    SHADER* shader = nullptr;
    // The order matters: the device is given no size, so it may only see the byte code once the
    // end mark has been found. It keeps its own copy, and the file's memory can go on return.
    const bool isGood = hasEnd(program) && SUCCEEDED((g_device.d3d->*create)(program.data(), &shader));
    DEBUG_expect(isGood, "hRes==D3D_OK", "[VQ] Failed to create D3D %s Shader: \"%s\"", kind, path);
    return shader;
}

}  // namespace

void VQ_SHADER_open()
{
    // Assigning the whole structure also empties the lists and folder names, so folders have to be
    // set after this.
    s_shaders = {.mutex = MUTEX_alloc()};
}

/// What is still referred to has leaked, and would keep the device alive.
void VQ_SHADER_close()
{
    while (VQ_VSHADER* shader = s_shaders.vertexShaders) {
        // One call then frees the record, however many references were left.
        shader->references = 1;
        VQ_DB_deleteVertexShader(shader);
    }
    // Each call takes one reference away, so a record with three is passed three times before the
    // list moves on. The lock is not held here, because the delete functions take it themselves.
    while (VQ_PShader* shader = s_shaders.pixelShaders)
        VQ_DB_deletePixelShader(shader);
    // Only now, as the deletions above still lock it.
    MUTEX_free(s_shaders.mutex);
    s_shaders = {};
}

void VQ_DB_setVertexShaderPath(const char* folder)
{
    // Environment variables in the name are expanded first; a negative result leaves the old
    // folder in place. The pixel shader folder is taken as it is given.
    char expanded[FILE_MAX_FILENAME];
    if (DEBUG_require(folder, "folder", "Error: NULL vertex shader file path passed!") &&
        FILE_checkForEnvVars(folder, expanded) >= 0)
        setFolder(s_shaders.vertexFolder, expanded);
}

const char* VQ_DB_getVertexShaderPath()
{
    return s_shaders.vertexFolder;
}

void VQ_DB_setPixelShaderPath(const char* folder)
{
    if (DEBUG_require(folder, "folder", "Error: NULL pixel shader file path passed!"))
        setFolder(s_shaders.pixelFolder, folder);
}

const char* VQ_DB_getPixelShaderPath()
{
    return s_shaders.pixelFolder;
}

// ---- Vertex shaders -------------------------------------------------------------------------------------------------

namespace {

// The array must finish with the end element, whose stream is 0xFF. That one is counted too: two
// elements and the end give a span of three, so copies of the span stay terminated, as
// CreateVertexDeclaration requires.
std::span<const D3DVERTEXELEMENT9> asSpan(const D3DVERTEXELEMENT9* elements)
{
    constexpr WORD END = 0xFF;
    size_t count = 1;
    while (elements[count - 1].Stream != END)
        ++count;
    return {elements, count};
}

// The hash sorts out most records cheaply; the names are compared as well because different names
// can share one. A record without a name matches by its hash alone.
bool hasName(const VQ_VSHADER& shader, const char* path, uint32_t hash)
{
    return shader.nameHash == hash && (!shader.name || !STRING_compareNoCase(shader.name, path));
}

bool VQ_VSHADER_sameDeclaration(const VQ_VSHADER& shader, std::span<const D3DVERTEXELEMENT9> elements)
{
    // Without padding bytes, equal elements are equal in memory, which the memcmp below relies on.
    static_assert(std::has_unique_object_representations_v<D3DVERTEXELEMENT9>);
    return shader.elementCount == elements.size() &&
           !std::memcmp(shader.elements, elements.data(), elements.size_bytes());
}

IDirect3DVertexShader9* VQ_VSHADER_load(const char* path)
{
    if (!DEBUG_expect(FILE_exists(path), "FILE_exists(filename)",
                      "Cannot find vertex shader file %s. Need a valid vertex shader path before VQ_DB_init()", path))
        return nullptr;
    return loadProgram(path, "Vertex", &IDirect3DDevice9::CreateVertexShader);
}

/// Null when the file had none, which was reported then.
IDirect3DVertexShader9* shareProgram(const VQ_VSHADER& other)
{
    // Every record holds its own reference to the program, so records of one file can be released
    // in any order.
    if (other.shader)
        other.shader->AddRef();
    return other.shader;
}

/// The record, its elements and its name are one block.
VQ_VSHADER* VQ_VSHADER_create(const char* path, std::span<const D3DVERTEXELEMENT9> elements)
{
    const size_t nameSize = *path ? std::strlen(path) + 1 : 0;
    // With three elements of 8 bytes and a name of five letters, 24 + 6 bytes follow the record.
    // The elements come before the name because they need alignment and characters do not. The
    // zero fill leaves name, program and link null for a record that gets none.
    void* memory = VQ_MEM_alloc(sizeof(VQ_VSHADER) + elements.size_bytes() + nameSize, MEM_ZEROFILL);
    if (!memory)
        return nullptr;
    auto* shader = static_cast<VQ_VSHADER*>(memory);
    shader->elementCount = static_cast<uint32_t>(elements.size());
    shader->elements = reinterpret_cast<D3DVERTEXELEMENT9*>(shader + 1);
    std::ranges::copy(elements, shader->elements);
    if (nameSize) {
        shader->name = reinterpret_cast<char*>(shader->elements + elements.size());
        std::memcpy(shader->name, path, nameSize);
        shader->nameHash = HASHNAME(path);
    }
    if (SUCCEEDED(g_device.d3d->CreateVertexDeclaration(shader->elements, &shader->declaration)))
        return shader;
    DEBUG_printf(" Error creating Vertex Shader declaration\n");
    // Frees elements and name as well. Nothing else is held yet, as the program is added by the
    // caller.
    MEM_free(shader);
    return nullptr;
}

// The record must be out of the list already. Its program may be null, but its declaration is not,
// since VQ_VSHADER_create gives no record without one.
void VQ_VSHADER_release(VQ_VSHADER* shader)
{
    if (shader->shader)
        shader->shader->Release();
    shader->declaration->Release();
    MEM_free(shader);
}

}  // namespace

VQ_VSHADER* VQ_DB_getVertexShader(const char* fileName, const D3DVERTEXELEMENT9* elements)
{
    char path[FILE_MAX_FILENAME];
    // Without a usable file name the path is empty, and the record will carry a declaration but no
    // program.
    if (!fileName || !FILE_getFilename(fileName, path))
        *path = 0;
    const uint32_t hash = *path ? HASHNAME(path) : HASHNAME();
    const auto wanted = asSpan(elements);

    // Held from the search to the insertion, or two threads could both miss the record and add it
    // twice.
    const MUTEX_LOCK lock(s_shaders.mutex);
    const VQ_VSHADER* sameFile = nullptr;
    for (VQ_VSHADER* shader = s_shaders.vertexShaders; shader; shader = shader->next) {
        if (!hasName(*shader, path, hash))
            continue;
        // Same file but perhaps other elements: the search goes on, and if no declaration fits,
        // the new record borrows this one's program. One file used with two declarations thus
        // makes two records and is read once.
        sameFile = shader;
        if (VQ_VSHADER_sameDeclaration(*shader, wanted)) {
            shader->references++;
            return shader;
        }
    }
    VQ_VSHADER* shader = VQ_VSHADER_create(path, wanted);
    if (!shader)
        return nullptr;
    if (*path)
        shader->shader = sameFile ? shareProgram(*sameFile) : VQ_VSHADER_load(path);
    shader->references = 1;
    shader->next = s_shaders.vertexShaders;
    return s_shaders.vertexShaders = shader;
}

void VQ_DB_deleteVertexShader(VQ_VSHADER* shader)
{
    if (!DEBUG_require(shader, "shader", "Trying to delete NULL vertex shader"))
        return;
    const MUTEX_LOCK lock(s_shaders.mutex);
    // Found by address before anything in it is read, so a pointer that is not in the list is only
    // reported.
    VQ_VSHADER** link = findLink(&s_shaders.vertexShaders, shader);
    if (!DEBUG_require(link, "shader", "Could not find vertex shader to delete!"))
        return;
    if (shader->references > 1) {
        shader->references--;
        return;
    }
    *link = shader->next;
    VQ_VSHADER_release(shader);
}

void VQ_DB_freeVertexShaders(bool print)
{
    const MUTEX_LOCK lock(s_shaders.mutex);
    // `link` moves on only past a record that stays. After a removal it already holds the
    // following one.
    for (VQ_VSHADER** link = &s_shaders.vertexShaders; VQ_VSHADER* shader = *link;) {
        if (shader->references) {
            link = &shader->next;
            continue;
        }
        if (print)
            DEBUG_printf("\tVShader: %s\n", shader->name ? shader->name : "a declaration");
        *link = shader->next;
        VQ_VSHADER_release(shader);
    }
}

// Renews the device objects inside the record, so that pointers to it stay good. The elements must
// equal the stored ones. Other records that shared the old program keep it through their own
// references.
bool VQ_DB_recreateVertexShader(VQ_VSHADER* shader, const D3DVERTEXELEMENT9* elements, const char* name)
{
    const MUTEX_LOCK lock(s_shaders.mutex);
    IDirect3DVertexDeclaration9* declaration = nullptr;
    if (!DEBUG_require(shader && VQ_VSHADER_sameDeclaration(*shader, asSpan(elements)), "shader") ||
        FAILED(g_device.d3d->CreateVertexDeclaration(elements, &declaration)))
        return false;
    // The new declaration exists by now; had it failed, the record would be unchanged.
    shader->declaration->Release();
    shader->declaration = declaration;
    IDirect3DVertexShader9* const program = name ? VQ_VSHADER_load(name) : nullptr;
    if (program && shader->shader)
        shader->shader->Release();
    if (program)
        shader->shader = program;
    // Without a name only the declaration is renewed, which counts as success. When a named file
    // cannot be loaded the result is false: the old program stays, but the declaration is already
    // the new one.
    return program || !name;
}

void VQ_DB_printVertexShaders()
{
    const MUTEX_LOCK lock(s_shaders.mutex);
    for (const VQ_VSHADER* shader = s_shaders.vertexShaders; shader; shader = shader->next)
        DEBUG_printf("\tVShader: %s (%u)\n", shader->name ? shader->name : "a declaration", shader->references);
}

// ---- Pixel shaders --------------------------------------------------------------------------------------------------

namespace {

IDirect3DPixelShader9* VQ_PSHADER_load(const char* name)
{
    constexpr char VQ_D3D_PIXEL_SHADER_FILE_EXTENSION[] = "_pc.pso";
    // The folder "fx" and the name "glow" give "fx/glow_pc.pso". The string grows as needed, so a
    // long name is reported below rather than cut; 254 characters are the most that pass.
    const std::string path = std::string(s_shaders.pixelFolder) + "/" + name + VQ_D3D_PIXEL_SHADER_FILE_EXTENSION;
    if (!DEBUG_expect(path.size() < VQ_MAX_FILEPATH_LENGTH, "length <= VQ_MAX_FILEPATH_LENGTH",
                      "[VQ] D3D Pixel Shader filename \"%s\" too long for construction buffer!", name) ||
        !DEBUG_expect(FILE_exists(path.c_str()), "FILE_exists(filename)", "D3D Pixel Shader file \"%s\" does not exist!",
                      path.c_str()))
        return nullptr;
    return loadProgram(path.c_str(), "Pixel", &IDirect3DDevice9::CreatePixelShader);
}

/// False without memory. A shader whose file is missing or damaged stays empty.
bool VQ_PSHADER_create(VQ_PShader* shader, const char* name)
{
    // A copy, so the caller's string need not outlive the call.
    shader->name = VQ_MEM_strdup(name);
    if (!shader->name)
        return false;
    shader->shader = VQ_PSHADER_load(name);
    return true;
}

void VQ_PSHADER_release(VQ_PShader* shader)
{
    // Pixel shader programs are not shared between records, so this should be the last reference;
    // another count means that someone else still holds it. The name is freed afterwards, as the
    // report prints it.
    if (shader->shader)
        DEBUG_require(shader->shader->Release() == 0, "ref_count==0", "[VQ] Failed to delete pixel shader: \"%s\"",
                      shader->name);
    MEM_free(shader->name);
}

}  // namespace

VQ_PShader* VQ_DB_getPixelShader(const char* name)
{
    if (!DEBUG_require(name, "name", "VQDB ERROR: Someone is trying to get a PixelShader using a NULL name!"))
        return nullptr;
    const MUTEX_LOCK lock(s_shaders.mutex);
    for (VQ_PShader* shader = s_shaders.pixelShaders; shader; shader = shader->next) {
        // Letter case does not matter. A record whose file failed to load is found here too, so
        // the file is not tried again while the record lives.
        if (!STRING_compareNoCase(shader->name, name)) {
            shader->addRef();
            return shader;
        }
    }
    auto* shader = vqResources.pixelShaders.New<VQ_PShader>();
    if (!shader)
        return nullptr;
    if (!VQ_PSHADER_create(shader, name)) {
        // Not in the list yet, so giving it back to the pool is enough.
        vqResources.pixelShaders.freeResource(shader);
        return nullptr;
    }
    shader->next = s_shaders.pixelShaders;
    return s_shaders.pixelShaders = shader;
}

void VQ_DB_deletePixelShader(VQ_PShader* shader)
{
    if (!DEBUG_require(shader, "shader",
                       "VQDB ERROR: Someone is trying to delete a PixelShader using a NULL pointer!"))
        return;
    const MUTEX_LOCK lock(s_shaders.mutex);
    VQ_PShader** link = findLink(&s_shaders.pixelShaders, shader);
    if (!DEBUG_require(link, "shader",
                       "VQDB ERROR: Someone is trying to delete a PixelShader that isn't in the database!"))
        return;
    if (shader->getRef() > 1) {
        shader->release();
        return;
    }
    *link = shader->next;
    // Before the pool takes the record back, because the program and the name are reached through
    // it.
    VQ_PSHADER_release(shader);
    vqResources.pixelShaders.freeResource(shader);
}

// Turns assembler text into a pixel shader that is in no list: the caller owns the result and has
// to release it. `error` is the message to abort with when the text does not assemble.
IDirect3DPixelShader9* VQ_SHADER_assemble(const char* text, const char* error)
{
    ID3DXBuffer* program = nullptr;
    const auto length = static_cast<UINT>(std::strlen(text));
    if (FAILED(D3DXAssembleShader(text, length, nullptr, nullptr, 0, &program, nullptr)))
        DEBUG_abortPrintf("%s", error);
    IDirect3DPixelShader9* shader = nullptr;
    g_device.d3d->CreatePixelShader(static_cast<const DWORD*>(program->GetBufferPointer()), &shader);
    program->Release();
    return shader;
}
