/// Flags are words of bits.
#pragma once

/// Sets the bits, or clears them.
template<class WORD, class BITS>
constexpr void setBits(WORD& word, BITS bits, bool on)
{
    word = on ? word | bits : word & ~bits;
}
