#pragma once

#include <array>
#include <string_view>

// What the bytes of a dictionary file stand for. No code is 0.
namespace Qz::Tts {

inline constexpr char entryEnd = '\0', fieldEnd = '\xff';

// clang-format off
inline constexpr std::array<std::string_view, 255> wordPieces = {
    "", "'", "-", ".", "a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l", "m", "n", "o",
    "p", "q", "r", "s", "t", "u", "v", "w", "x", "y", "z", "in", "er", "es", "ti", "on", "re", "at",
    "ng", "ing", "te", "ed", "is", "st", "en", "le", "an", "al", "li", "ri", "ra", "ar", "ne", "nt",
    "or", "se", "de", "un", "io", "co", "ic", "ion", "ro", "ss", "tion", "it", "la", "rs", "ns",
    "el", "ly", "ati", "ca", "tio", "ll", "ta", "ve", "di", "ni", "ess", "ation", "nd", "me", "ma",
    "ea", "tr", "ers", "he", "ou", "ter", "si", "il", "to", "ch", "pe", "lo", "na", "mi", "ie",
    "bl", "atio", "as", "ab", "et", "ol", "ec", "ac", "ur", "ent", "us", "sh", "ate", "nes", "ce",
    "pr", "ness", "ts", "ha", "nc", "th", "om", "ia", "hi", "ho", "ge", "ble", "ct", "ist", "'s",
    "ali", "ul", "iz", "po", "pa", "em", "rt", "ad", "tin", "abl", "am", "mo", "os", "ci", "ut",
    "ck", "no", "able", "ting", "ke", "oo", "sa", "su", "est", "ot", "be", "iv", "fi", "cr", "im",
    "con", "ons", "ted", "ba", "ai", "sc", "res", "pi", "all", "id", "ap", "ee", "ir", "op", "ise",
    "mp", "ver", "bo", "ine", "ze", "so", "sp", "bi", "ig", "ica", "lin", "ize", "ies", "gr", "vi",
    "tt", "per", "lis", "tu", "tor", "les", "der", "tra", "pl", "men", "og", "gi", "ag", "ive",
    "rat", "ous", "ep", "nte", "dis", "oc", "do", "rd", "cal", "tic", "rin", "eri", "ow", "ga",
    "ty", "um", "ste", "wa", "ph", "sti", "nde", "cu", "ant", "ru", "da", "ment", "int", "and",
    "tions", "pre", "ions", "od", "gl", "fo", "ect", "ki", "br", "alis", "ov", "red", "ex", "rm",
    "pro", "ling", "rr", "str", "ical", "nis", "lu", "fe", "ene", "sta", "cl"};

// Phones, stress marks and the "." that ends a syllable.
inline constexpr std::array<std::string_view, 255> phonePieces = {
    "", "b", "ch", "d", "dh", "f", "g", "hh", "jh", "k", "l", "m", "n", "ng", "p", "r", "s", "sh",
    "t", "dx", "th", "v", "hw", "w", "y", "z", "zh", "aa", "ae", "ah", "ao", "aw", "ax", "ay", "eh",
    "el", "em", "en", "er", "ey", "ih", "iy", "ow", "oy", "uh", "uw", "2", "1", "0", ".", "1 .",
    "0 .", "ax 0 .", "2 .", "ax 0", "z 0", "iy 0", ". ih", ". s", ". l", ". ax", "s 0", "er 0",
    ". dx", "n 0", "s t", ". n", "ih ng", ". ih ng", ". ih ng 0", ". k", ". b", ". r", ". m",
    "n 0 .", "ih ng 0", "ih 0 .", "ng 0", "0 . l", "1 . ih", "ih 0", "0 . s", ". t", ". p", "ax n",
    "d 0", "t 0", "1 . dx", "n 1", "el 0", "t 1", "er 0 .", "1 . ax", ". sh", "n 1 .", "r iy",
    ". er", "1 . sh", ". f", "1 . s", "1 . l", "iy 0 .", "1 . ih ng", "ih 1 .", "s 1", "ae 1 .",
    "0 . n", "l iy", "ax s 0", "eh 1 .", "0 . b", "1 . sh en", "ey 1 .", "ih 1", "ae 1", "ax s",
    "ih n", ". ax 0 .", ". sh en", "ey 1", "en 0", "0 . ih", ". l iy", "eh 1", "l iy 0", "ah n",
    "dx 1 .", "z 1", "r ax", ". l iy 0", "0 . k", "0 . t", "t 1 .", "k 1", "r ih", "aa 1 .",
    ". n ax", "ax z 0", ". v", "1 . n", "d 1", "sh en", ". ax 0", "ih s", "k 1 .", "1 . m", "dx 1",
    "0 . m", "t r", "ax n 0", "er z 0", ". g", "0 . r", "ay z", ". ax z 0", "aa 1", "r 1", "n ax",
    "t s", "ax z", "l 1", "1 . b", "r 1 .", ". s t", "er z", "ax 0 . b", ". sh en 0", "1 . r",
    "n 2 .", ". d", ". er 0", "l 1 .", "ih k", "k 0", "0 . f", "0 . l iy", ". ax z", "0 . p",
    "el 0 .", "n 2", "m ax", "1 . k", "ao r", "sh en 0", "l ax", "p r", "ax 0 . l", "0 . ax",
    ". m ax", "r 0", "r 0 .", "k ax", ". l ax", "1 . er", "ey 1 . sh", "s 1 .", "r ax 0 .",
    "1 . ax 0", ". iy", "r ax 0", "d ih", "2 . ih", "0 . ay z", "ax d 0", "s 0 .", "ae n", "l 0",
    "aa r", "2 . ax", "ax n 0 .", ". ax d 0", "r 0 . r", "t s 0", "ih k 0", ". er z 0", ". n ax s",
    "n ax s 0", "eh n", "1 . p", "ah n 0 .", "0 . ay", ". b el 0", "r iy 0", ". b el", ". ay z",
    "ax d", "ih s t", "1 . l ax", ". dx iy", "m 1", "r ae", ". dx er", ". ax d", ". ay", "0 . ey",
    ". er z", "0 . n ax", "n ax s", "iy ax", ". jh", "ih n 0", "m 1 .", "k r", ". iy 0", "ah n 0",
    "ax l", "ow 0", "1 . t", "b el", "z 2", "b el 0", "ih n 0 .", "1 . m ax", ". r ax", ". ey"};

inline constexpr std::array<std::string_view, 36> partOfSpeechTags = {
    "", "CC", "CD", "DT", "EX", "FW", "IN", "JJ", "JJR", "JJS", "LS", "MD", "NN", "NNS", "NNP",
    "NNPS", "PDT", "POS", "PRP", "PRP$", "RB", "RBR", "RBS", "RP", "TO", "UH", "VB", "VBD", "VBG",
    "VBN", "VBP", "VBZ", "WDT", "WP", "WP$", "WRB"};
// clang-format on

}  // namespace Qz::Tts
