/// The parts of the game's story, for plans that play more than one of them. Each begins where he has come to, and goes on
/// from lamp to lamp; who dies comes back, and tries again.
#pragma once

namespace PLANS {
/// Until the section begins, or he has left the level.
void PlayDocks(int section = 1000);
void PlayBreakwater();  ///< Until the credits are over.
}  // namespace PLANS
