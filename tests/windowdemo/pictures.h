#pragma once
#include "platform/gdi.h"

// Shapes, gradients, pictures with alpha and texts in every alignment, 392 by 150 pixels.
void DrawPictures(HDC context, POINT corner);
