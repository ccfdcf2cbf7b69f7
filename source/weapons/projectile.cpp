/// Stands in until the real thing is there.
#include "weapons/projectile.h"

#include "base/strings/strings.h"

void Projectile::Attach(FURNITURE&) {}
void Projectile::Attach(FURNITURE&, HASHNAME, bool) {}

Projectile::Projectile(const char* itsName) : nameHash(itsName)
{
    STRING_copyBounded(name, itsName, sizeof name);
}
