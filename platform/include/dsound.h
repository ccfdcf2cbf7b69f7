/// The DirectSound 8 interface, as far as the program uses it. Bodies: platform/dsound, over a mixer of our own.
///
/// A buffer is a ring of PCM samples that the program may rewrite while it plays. All calls may come from any thread.
/// Settings made with DS3D_DEFERRED wait for the listener's CommitDeferredSettings, which applies them together.
#pragma once
#include "windows.h"

constexpr HRESULT DS_OK = 0;
constexpr HRESULT DSERR_INVALIDPARAM = static_cast<HRESULT>(0x80070057);
constexpr HRESULT DSERR_NOINTERFACE = static_cast<HRESULT>(0x80004002);
constexpr HRESULT DSERR_BUFFERLOST = static_cast<HRESULT>(0x88780096);  ///< Never happens here.

constexpr DWORD DSSCL_NORMAL = 1;
constexpr DWORD DSBCAPS_PRIMARYBUFFER = 0x1, DSBCAPS_CTRL3D = 0x10, DSBCAPS_CTRLFREQUENCY = 0x20, DSBCAPS_CTRLPAN = 0x40,
                DSBCAPS_CTRLVOLUME = 0x80, DSBCAPS_CTRLFX = 0x200, DSBCAPS_GLOBALFOCUS = 0x8000;
constexpr DWORD DSBPLAY_LOOPING = 1, DSBSTATUS_PLAYING = 1;
constexpr LONG DSBVOLUME_MIN = -10000, DSBVOLUME_MAX = 0;  ///< Hundredths of a decibel.
constexpr DWORD DSBFREQUENCY_ORIGINAL = 0, DSBFREQUENCY_MIN = 100, DSBFREQUENCY_MAX = 200000;
constexpr DWORD DS3D_IMMEDIATE = 0, DS3D_DEFERRED = 1;
constexpr DWORD DS3DMODE_NORMAL = 0, DS3DMODE_HEADRELATIVE = 1, DS3DMODE_DISABLE = 2;

constexpr WORD WAVE_FORMAT_PCM = 1;
struct WAVEFORMATEX {
    WORD wFormatTag, nChannels;
    DWORD nSamplesPerSec, nAvgBytesPerSec;
    WORD nBlockAlign, wBitsPerSample, cbSize;
};
struct DSBUFFERDESC {
    DWORD dwSize, dwFlags, dwBufferBytes, dwReserved;
    const WAVEFORMATEX* lpwfxFormat;
    GUID guid3DAlgorithm;
};

constexpr GUID IID_IDirectSoundBuffer8{1}, IID_IDirectSound3DBuffer8{2}, IID_IDirectSound3DListener8{3};

struct IDirectSoundBuffer : IUnknown {
    /// A 3D interface exists for buffers of one channel with DSBCAPS_CTRL3D, a listener for the primary buffer.
    virtual HRESULT QueryInterface(const GUID& interfaceId, void** object) = 0;
    /// The second part is the rest of a range that passes the end of the ring.
    virtual HRESULT Lock(DWORD offset, DWORD size, void** part1, DWORD* size1, void** part2, DWORD* size2,
                         DWORD flags) = 0;
    virtual HRESULT Unlock(void* part1, DWORD size1, void* part2, DWORD size2) = 0;
    virtual HRESULT Restore() = 0;
    virtual HRESULT Play(DWORD reserved, DWORD priority, DWORD flags) = 0;
    virtual HRESULT Stop() = 0;  ///< Keeps the position.
    virtual HRESULT GetStatus(DWORD* status) = 0;
    virtual HRESULT GetCurrentPosition(DWORD* play, DWORD* write) = 0;
    virtual HRESULT SetVolume(LONG volume) = 0;
    virtual HRESULT GetVolume(LONG* volume) = 0;
    virtual HRESULT SetFrequency(DWORD frequency) = 0;
    virtual HRESULT GetFrequency(DWORD* frequency) = 0;
};
struct IDirectSoundBuffer8 : IDirectSoundBuffer {};

struct IDirectSound3DBuffer8 : IUnknown {
    virtual HRESULT SetMode(DWORD mode, DWORD apply) = 0;
    virtual HRESULT SetPosition(float x, float y, float z, DWORD apply) = 0;
    /// Full volume up to here.
    virtual HRESULT SetMinDistance(float distance, DWORD apply) = 0;
    /// No softer from here on.
    virtual HRESULT SetMaxDistance(float distance, DWORD apply) = 0;
};

/// The right-hand side is top x front: coordinates are left-handed.
struct IDirectSound3DListener8 : IUnknown {
    virtual HRESULT SetPosition(float x, float y, float z, DWORD apply) = 0;
    virtual HRESULT SetVelocity(float x, float y, float z, DWORD apply) = 0;  ///< No effect.
    virtual HRESULT SetOrientation(float frontX, float frontY, float frontZ, float topX, float topY, float topZ,
                                   DWORD apply) = 0;
    virtual HRESULT SetRolloffFactor(float factor, DWORD apply) = 0;
    virtual HRESULT CommitDeferredSettings() = 0;
};

struct IDirectSound8 : IUnknown {
    virtual HRESULT SetCooperativeLevel(HWND window, DWORD level) = 0;
    virtual HRESULT CreateSoundBuffer(const DSBUFFERDESC* description, IDirectSoundBuffer** buffer, void* outer) = 0;
};

/// Without a device to play on, sounds run in silence and end when they would.
HRESULT DirectSoundCreate8(const GUID* device, IDirectSound8** directSound, void* outer);
