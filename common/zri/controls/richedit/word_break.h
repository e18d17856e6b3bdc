#pragma once
// The word boundaries of a rich edit with the property "custom_wrap".

namespace ZRILibrary {

// The class in the low four bits, and the WBF_* flags.
int get_word_break_char_class(unsigned character);

// An EDITWORDBREAKPROC. To the right it returns the start of the next word. To the left it returns the index of the
// character in front of the word; a label that ends in a colon and a tab counts as part of the word after it.
int word_break_proc(const wchar_t* text, int index, int count, int action);

} // namespace ZRILibrary
