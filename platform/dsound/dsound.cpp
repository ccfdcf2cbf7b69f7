/*
 * Answers the DirectSound 8 interfaces on top of the mixer's voices. A DEVICE opens the mixer and
 * makes buffers; a BUFFER owns a VOICE and turns its volume, its place and the listener into a
 * gain for each ear. They meet in s_room, which keeps the listener's settings and a list of the
 * buffers, so that a change to the listener reaches them all. 3D settings exist twice, as wanted
 * and as heard, and a commit copies the first over the second. The room's lock comes before the
 * mixer's, which voices take within their own calls.
 */
#include "mixer.h"
#include "platform/process/counted.h"
#include "room.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <new>
#include <vector>

namespace {

// One object behind two interfaces, the sound and its place. It stands in s_room.buffers from its
// constructor to its destructor, and changes of the listener come to it through that list.
class BUFFER final : public COUNTED<IDirectSoundBuffer8, IDirectSound3DBuffer8>
{
public:
    explicit BUFFER(const DSBUFFERDESC& description);
    ~BUFFER() override;
    bool IsComplete() const { return m_voice.GetMemory(); }
    void Commit();   ///< Deferred settings are heard from now on.
    void SetGain();  ///< The listener or the buffer has changed.

    HRESULT QueryInterface(const GUID& interfaceId, void** object) override;
    HRESULT Lock(DWORD offset, DWORD size, void** part1, DWORD* size1, void** part2, DWORD* size2, DWORD) override;
    // Lock hands out the ring itself, so there is nothing to copy back here.
    HRESULT Unlock(void*, DWORD, void*, DWORD) override { return DS_OK; }
    HRESULT Play(DWORD, DWORD, DWORD flags) override;
    HRESULT Stop() override;
    HRESULT GetStatus(DWORD* status) override;
    HRESULT GetCurrentPosition(DWORD* play, DWORD* write) override;
    HRESULT SetVolume(LONG volume) override;
    HRESULT GetVolume(LONG* volume) override;
    HRESULT SetFrequency(DWORD frequency) override;
    HRESULT GetFrequency(DWORD* frequency) override;

    HRESULT SetMode(DWORD mode, DWORD apply) override { return Set(m_wanted.mode, mode, apply); }
    HRESULT SetPosition(float x, float y, float z, DWORD apply) override
    {
        return Set(m_wanted.position, VECTOR{x, y, z}, apply);
    }
    HRESULT SetMinDistance(float distance, DWORD apply) override { return Set(m_wanted.minimum, distance, apply); }
    HRESULT SetMaxDistance(float distance, DWORD apply) override { return Set(m_wanted.maximum, distance, apply); }

private:
    template<class Value>
    HRESULT Set(Value& setting, Value value, DWORD apply);

    // Only a mono sound with DSBCAPS_CTRL3D has a place. Others play at their plain volume on both
    // sides and offer no 3D interface.
    const bool m_isPlaced;
    const DWORD m_originalFrequency;
    DWORD m_frequency;
    LONG m_volume = DSBVOLUME_MAX;
    SOURCE m_heard, m_wanted;  ///< Deferred settings wait in the second.
    VOICE m_voice;
};

// Holds nothing of its own: each one works on s_room, so several of them stand for the same ears.
class LISTENER final : public COUNTED<IDirectSound3DListener8>
{
public:
    HRESULT SetPosition(float x, float y, float z, DWORD apply) override;
    HRESULT SetVelocity(float, float, float, DWORD) override { return DS_OK; }
    HRESULT SetOrientation(float frontX, float frontY, float frontZ, float topX, float topY, float topZ,
                           DWORD apply) override;
    HRESULT SetRolloffFactor(float factor, DWORD apply) override;
    HRESULT CommitDeferredSettings() override;
};

/// The mix itself. All that is asked of it is its listener.
class PRIMARY_BUFFER final : public COUNTED<IDirectSoundBuffer>
{
public:
    // Each query for the listener makes a new one. A failed allocation gives the same answer as an
    // unknown interface.
    HRESULT QueryInterface(const GUID& interfaceId, void** object) override
    {
        *object = interfaceId == IID_IDirectSound3DListener8 ? new (std::nothrow) LISTENER : nullptr;
        return *object ? DS_OK : DSERR_NOINTERFACE;
    }
    HRESULT Lock(DWORD, DWORD, void**, DWORD*, void**, DWORD*, DWORD) override { return E_FAIL; }
    HRESULT Unlock(void*, DWORD, void*, DWORD) override { return E_FAIL; }
    HRESULT Play(DWORD, DWORD, DWORD) override { return E_FAIL; }
    HRESULT Stop() override { return E_FAIL; }
    HRESULT GetStatus(DWORD*) override { return E_FAIL; }
    HRESULT GetCurrentPosition(DWORD*, DWORD*) override { return E_FAIL; }
    HRESULT SetVolume(LONG) override { return E_FAIL; }
    HRESULT GetVolume(LONG*) override { return E_FAIL; }
    HRESULT SetFrequency(DWORD) override { return E_FAIL; }
    HRESULT GetFrequency(DWORD*) override { return E_FAIL; }
};

// Its lifetime is one use of the mixer, which counts its users and closes the output with the
// last.
class DEVICE final : public COUNTED<IDirectSound8>
{
public:
    DEVICE() { MIXER_open(); }
    ~DEVICE() override { MIXER_close(); }
    HRESULT SetCooperativeLevel(HWND, DWORD) override { return DS_OK; }
    HRESULT CreateSoundBuffer(const DSBUFFERDESC* description, IDirectSoundBuffer** buffer, void*) override;
};

/// Everything that 3D settings touch.
struct ROOM {
    std::recursive_mutex lock;
    // Every change goes into wanted; heard gets it at once or with a commit. Gains are reckoned
    // from heard alone.
    EARS heard, wanted;
    std::vector<BUFFER*> buffers;
} s_room;

using ROOM_LOCK = std::scoped_lock<std::recursive_mutex>;

// ---- Buffers --------------------------------------------------------------------------------------------------------

BUFFER::BUFFER(const DSBUFFERDESC& description)
    : m_isPlaced(description.dwFlags & DSBCAPS_CTRL3D && description.lpwfxFormat->nChannels == 1),
      m_originalFrequency(description.lpwfxFormat->nSamplesPerSec),
      m_frequency(m_originalFrequency),
      m_voice(*description.lpwfxFormat, description.dwBufferBytes)
{
    // Entry and first gain share one lock, so a change of the listener either finds this buffer in
    // the list or is already part of that gain.
    const ROOM_LOCK lock(s_room.lock);
    s_room.buffers.push_back(this);
    SetGain();
}

BUFFER::~BUFFER()
{
    // This body runs before m_voice is destroyed, so no change of the listener can reach a voice
    // that is ending.
    const ROOM_LOCK lock(s_room.lock);
    std::erase(s_room.buffers, this);
}

HRESULT BUFFER::QueryInterface(const GUID& interfaceId, void** object)
{
    *object = nullptr;
    if (interfaceId == IID_IDirectSoundBuffer8)
        *object = static_cast<IDirectSoundBuffer8*>(this);
    else if (interfaceId == IID_IDirectSound3DBuffer8 && m_isPlaced)
        *object = static_cast<IDirectSound3DBuffer8*>(this);
    else
        return DSERR_NOINTERFACE;
    // The caller gets another pointer to this same object, and owes it a Release of its own.
    AddRef();
    return DS_OK;
}

HRESULT BUFFER::Lock(DWORD offset, DWORD size, void** part1, DWORD* size1, void** part2, DWORD* size2, DWORD)
{
    const DWORD ring = m_voice.GetSize();
    // A ring of 1000 bytes, locked at 900 for 300, gives 100 bytes at the end and then 200 from
    // the beginning. Because no size beyond the ring is taken, the second part cannot run into the
    // first.
    if (offset >= ring || size > ring)
        return DSERR_INVALIDPARAM;
    uint8_t* const memory = m_voice.GetMemory();
    *part1 = memory + offset;
    *size1 = std::min(size, ring - offset);
    // A caller without a second part gets only what lies before the end, and learns from size1 how
    // much that is.
    if (part2) {
        *size2 = size - *size1;
        *part2 = *size2 ? memory : nullptr;
    }
    return DS_OK;
}

HRESULT BUFFER::Play(DWORD, DWORD, DWORD flags)
{
    // A sound begins in its place: waiting for the next commit would let it be heard elsewhere first.
    if (!m_voice.IsPlaying()) {
        const ROOM_LOCK lock(s_room.lock);
        Commit();
    }
    // For a voice that already plays, this changes only whether it loops.
    m_voice.Play(flags & DSBPLAY_LOOPING);
    return DS_OK;
}

HRESULT BUFFER::Stop()
{
    m_voice.Stop();
    return DS_OK;
}

HRESULT BUFFER::GetStatus(DWORD* status)
{
    *status = m_voice.IsPlaying() ? DSBSTATUS_PLAYING : 0;
    return DS_OK;
}

HRESULT BUFFER::GetCurrentPosition(DWORD* play, DWORD* write)
{
    // Both places are the same, the frame heard next: the mixer reads the ring only as it mixes,
    // so no stretch ahead is closed to writing.
    const DWORD position = m_voice.GetPosition();
    if (play)
        *play = position;
    if (write)
        *write = position;
    return DS_OK;
}

HRESULT BUFFER::SetVolume(LONG volume)
{
    if (volume < DSBVOLUME_MIN || volume > DSBVOLUME_MAX)
        return DSERR_INVALIDPARAM;
    const ROOM_LOCK lock(s_room.lock);
    m_volume = volume;
    SetGain();
    return DS_OK;
}

HRESULT BUFFER::GetVolume(LONG* volume)
{
    *volume = m_volume;
    return DS_OK;
}

HRESULT BUFFER::SetFrequency(DWORD frequency)
{
    // This must come before the range check, because DSBFREQUENCY_ORIGINAL is 0 and lies below the
    // minimum.
    if (frequency == DSBFREQUENCY_ORIGINAL)
        frequency = m_originalFrequency;
    if (frequency < DSBFREQUENCY_MIN || frequency > DSBFREQUENCY_MAX)
        return DSERR_INVALIDPARAM;
    m_frequency = frequency;
    m_voice.SetRate(frequency);
    return DS_OK;
}

HRESULT BUFFER::GetFrequency(DWORD* frequency)
{
    *frequency = m_frequency;
    return DS_OK;
}

// Stores one 3D setting in m_wanted. An immediate one commits the whole of m_wanted, so settings
// of this buffer that were still waiting are heard with it.
template<class Value>
HRESULT BUFFER::Set(Value& setting, Value value, DWORD apply)
{
    const ROOM_LOCK lock(s_room.lock);
    setting = value;
    if (apply == DS3D_IMMEDIATE)
        Commit();
    return DS_OK;
}

// The caller holds the room's lock, as for SetGain.
void BUFFER::Commit()
{
    m_heard = m_wanted;
    SetGain();
}

// Reckons the gain anew from m_volume, m_heard and the listener that is heard. It must follow each
// change to one of these, with the room's lock held.
void BUFFER::SetGain()
{
    // Volume counts hundredths of a decibel: -2000 gives 10 to the power of -1, a tenth of the
    // amplitude. The lowest volume would still leave a trace, and is made true silence.
    const float volume = m_volume == DSBVOLUME_MIN ? 0 : std::pow(10.f, static_cast<float>(m_volume) / 2000);
    const GAIN gain = m_isPlaced ? ROOM_hear(s_room.heard, m_heard) : GAIN{1, 1};
    m_voice.SetGain({volume * gain.left, volume * gain.right});
}

// ---- The listener ---------------------------------------------------------------------------------------------------

/// Changes what is wanted of the listener, and at once what is heard if the caller asks for that.
template<class Change>
HRESULT changeListener(DWORD apply, Change change)
{
    const ROOM_LOCK lock(s_room.lock);
    // The change is made to both sets instead of copying one over the other. After a deferred
    // position, an immediate rolloff is heard at once while the position goes on waiting.
    change(s_room.wanted);
    if (apply == DS3D_IMMEDIATE) {
        change(s_room.heard);
        for (BUFFER* buffer : s_room.buffers)
            buffer->SetGain();
    }
    return DS_OK;
}

HRESULT LISTENER::SetPosition(float x, float y, float z, DWORD apply)
{
    return changeListener(apply, [=](EARS& ears) { ears.position = {x, y, z}; });
}

HRESULT LISTENER::SetOrientation(float frontX, float frontY, float frontZ, float topX, float topY, float topZ,
                                 DWORD apply)
{
    // Turn keeps the old right-hand side when front and top lie in one line, so each of the two
    // sets falls back on its own.
    return changeListener(apply, [=](EARS& ears) { ears.Turn({frontX, frontY, frontZ}, {topX, topY, topZ}); });
}

HRESULT LISTENER::SetRolloffFactor(float factor, DWORD apply)
{
    return changeListener(apply, [=](EARS& ears) { ears.rolloff = factor; });
}

HRESULT LISTENER::CommitDeferredSettings()
{
    const ROOM_LOCK lock(s_room.lock);
    // The ears come first, because each buffer's Commit reckons its gain from them.
    s_room.heard = s_room.wanted;
    for (BUFFER* buffer : s_room.buffers)
        buffer->Commit();
    return DS_OK;
}

// ---- The device -----------------------------------------------------------------------------------------------------

/// Voices take 8 or 16 bits in one or two channels.
bool isPlayable(const WAVEFORMATEX& format)
{
    // The block must match channels and bits, 2 * 16 / 8 = 4 bytes for example: the voice counts
    // its frames by the block, while the inner loop steps by channels and sample size.
    return format.wFormatTag == WAVE_FORMAT_PCM && (format.nChannels == 1 || format.nChannels == 2) &&
           (format.wBitsPerSample == 8 || format.wBitsPerSample == 16) &&
           format.nBlockAlign == format.nChannels * format.wBitsPerSample / 8 &&
           format.nSamplesPerSec >= DSBFREQUENCY_MIN && format.nSamplesPerSec <= DSBFREQUENCY_MAX;
}

HRESULT DEVICE::CreateSoundBuffer(const DSBUFFERDESC* description, IDirectSoundBuffer** buffer, void*)
{
    *buffer = nullptr;
    if (description->dwFlags & DSBCAPS_PRIMARYBUFFER) {
        *buffer = new (std::nothrow) PRIMARY_BUFFER;
        return *buffer ? DS_OK : E_OUTOFMEMORY;
    }
    const WAVEFORMATEX* format = description->lpwfxFormat;
    // A ring holds at least one whole frame; with none, a voice would have no end to wrap at.
    if (!format || !isPlayable(*format) || description->dwBufferBytes < format->nBlockAlign)
        return DSERR_INVALIDPARAM;
    // The object and its ring are allocated apart, so a BUFFER may exist without memory. Nobody
    // else holds it yet, and it is deleted directly.
    auto* const created = new (std::nothrow) BUFFER(*description);
    if (created && created->IsComplete())
        *buffer = created;
    else
        delete created;
    return *buffer ? DS_OK : E_OUTOFMEMORY;
}

}  // namespace

HRESULT DirectSoundCreate8(const GUID*, IDirectSound8** directSound, void*)
{
    *directSound = new (std::nothrow) DEVICE;
    return *directSound ? DS_OK : E_OUTOFMEMORY;
}
