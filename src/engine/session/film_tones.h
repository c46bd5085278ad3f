// Levels and curves of 8 bits suit either a negative or the positive of it. Who switches between
// the two, by mistake or to compare, finds again what each of them had.
#pragma once

namespace qm {

// Right after "negative" was switched on or off: keeps the tones of the frames for the way back,
// and gives them those that they had when the picture was last taken for what it is now. False when
// there were none for the current frame.
bool SwitchTonesOfFilm();

}  // namespace qm
