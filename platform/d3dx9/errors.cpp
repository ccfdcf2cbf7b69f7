/*
 * Turns a Direct3D result code into the name of its constant by searching a fixed table from front
 * to back.
 */
#include <algorithm>
#include <d3dx9.h>
#include <iterator>

struct ERROR_NAME {
    HRESULT result;
    const char* name;
};
static constexpr ERROR_NAME ERROR_NAMES[] = {
    {D3D_OK, "D3D_OK"},
    {D3DERR_OUTOFVIDEOMEMORY, "D3DERR_OUTOFVIDEOMEMORY"},
    {D3DERR_DEVICELOST, "D3DERR_DEVICELOST"},
    {D3DERR_DEVICENOTRESET, "D3DERR_DEVICENOTRESET"},
    {D3DERR_NOTAVAILABLE, "D3DERR_NOTAVAILABLE"},
    {D3DERR_INVALIDCALL, "D3DERR_INVALIDCALL"},
    {D3DXERR_INVALIDDATA, "D3DXERR_INVALIDDATA"},
    {E_FAIL, "E_FAIL"},
    {E_OUTOFMEMORY, "E_OUTOFMEMORY"},
};

const char* DXGetErrorString9A(HRESULT result)
{
    // A code without a row leaves the search at the table's end, which must be tested before the
    // name is read.
    const auto* const row = std::ranges::find(ERROR_NAMES, result, &ERROR_NAME::result);
    return row == std::end(ERROR_NAMES) ? "Unknown" : row->name;
}
