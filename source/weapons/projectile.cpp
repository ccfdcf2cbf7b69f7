/// Stands in until the real thing is there.
#include "weapons/projectile.h"

void Projectile::Attach(FURNITURE&) {}
void Projectile::Attach(FURNITURE&, HASHNAME, bool) {}
