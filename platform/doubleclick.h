#pragma once
// Detects a double click whose halves go to different windows, because its first click has changed what is shown.

// True when the last retrieved button press would have been a double click had the press before it gone to the same
// window.
bool IsDoubleClickAcrossWindows();
