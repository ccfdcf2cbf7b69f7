/// What the files of the particle engine share.
#pragma once
#include "render/particles/particles.h"

struct VQPE_OPTYPE;

void* VQPE_poolAlloc(size_t size, uint32_t flags);  ///< As MEM_doAlloc, from "PE POOL". Free with MEM_free.

/// A zero-filled record, or null.
template<class T>
T* VQPE_new()
{
    return static_cast<T*>(VQPE_poolAlloc(sizeof(T), MEM_ZEROFILL));
}

VQPE_GROUP* VQPE_groupNew(uint32_t fileHash, uint32_t nameHash);
VQPE_SYSTEM* VQPE_systemCreate(VQPE_GROUP* group, uint32_t particleCount);
VQPE_SYSTEM* VQPE_systemDuplicate(const VQPE_SYSTEM* source);  ///< In the same group. Null when the pool is full.
void VQPE_systemMoveToGroup(VQPE_SYSTEM* system, VQPE_GROUP* group);
void VQPE_systemSetName(VQPE_SYSTEM* system, const char* name);  ///< In capitals.
void VQPE_systemDelete(VQPE_SYSTEM* system);
void VQPE_systemProcess(VQPE_SYSTEM* system);

/// A new one, or a copy. Null when the pool is full.
VQPE_OPERATOR* VQPE_operatorCreate(VQPE_SYSTEM* system, const VQPE_OPTYPE& type, const VQPE_OPERATOR* source);
/// The same, and lists it: output operators come behind all others.
VQPE_OPERATOR* VQPE_operatorAdd(VQPE_SYSTEM* system, const VQPE_OPTYPE& type, const VQPE_OPERATOR* source = nullptr);
