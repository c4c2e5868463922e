/*
 * Turns a character code and a row number into eight dots, one bit each. The letters are kept as
 * readable strings, sixteen to a table line, and are looked up dot by dot while a row is put
 * together; nothing is cached. glyphRow places the 5 x 7 letter in the 8 x 16 cell and doubles its
 * height, and letterDot answers for one dot in the letter's own coordinates. Codes from 128 on get
 * a drawn box instead, and codes below the space stay blank.
 */
#include "fenx/base/glyphs.h"

namespace oqe {
namespace {

constexpr int kFirstLetter = ' ';
constexpr int kLettersInLine = 16;
constexpr int kLetterWidth = 5;
constexpr int kLetterHeight = 7;

// clang-format off
// Letters of 5 x 7 dots in the order of their codes. Each dot is drawn two rows high.
constexpr const char* kLetters[][kLetterHeight] = {
    {"        #    # #   # #    #   ##     ##     #      #   #                                       ",
     "        #    # #   # #   #### ##  # #  #    #     #     #     #     #                         #",
     "        #    # #  ##### # #      #  # #    #     #       #  # # #   #                        # ",
     "        #          # #   ###    #    #           #       #   ###  #####       #####         #  ",
     "        #         #####   # #  #    # # #        #       #  # # #   #    ##                #   ",
     "                   # #  ####  #  ## #  #          #     #     #     #     #          ##   #    ",
     "        #          # #    #      ##  ## #          #   #                 #           ##        "},
    {" ###    #    ###  #####    #  #####   ##  #####  ###   ###                 #         #     ### ",
     "#   #  ##   #   #    #    ##  #      #        # #   # #   #  ##    ##     #           #   #   #",
     "#  ##   #       #   #    # #  ####  #        #  #   # #   #  ##    ##    #    #####    #      #",
     "# # #   #      #     #  #  #      # ####    #    ###   ####             #               #    # ",
     "##  #   #     #       # #####     # #   #  #    #   #     #  ##    ##    #    #####    #    #  ",
     "#   #   #    #    #   #    #  #   # #   #  #    #   #    #   ##     #     #           #        ",
     " ###   ###  #####  ###     #   ###   ###   #     ###   ##          #       #         #      #  "},
    {" ###   ###  ####   ###  ###   ##### #####  ###  #   #  ###    ### #   # #     #   # #   #  ### ",
     "#   # #   # #   # #   # #  #  #     #     #   # #   #   #      #  #  #  #     ## ## #   # #   #",
     "    # #   # #   # #     #   # #     #     #     #   #   #      #  # #   #     # # # ##  # #   #",
     " ## # #   # ####  #     #   # ####  ####  # ### #####   #      #  ##    #     # # # # # # #   #",
     "# # # ##### #   # #     #   # #     #     #   # #   #   #      #  # #   #     #   # #  ## #   #",
     "# # # #   # #   # #   # #  #  #     #     #   # #   #   #   #  #  #  #  #     #   # #   # #   #",
     " ###  #   # ####   ###  ###   ##### #      #### #   #  ###   ##   #   # ##### #   # #   #  ### "},
    {"####   ###  ####   #### ##### #   # #   # #   # #   # #   # #####  ###         ###    #        ",
     "#   # #   # #   # #       #   #   # #   # #   # #   # #   #     #  #    #        #   # #       ",
     "#   # #   # #   # #       #   #   # #   # #   #  # #   # #     #   #     #       #  #   #      ",
     "####  #   # ####   ###    #   #   # #   # # # #   #     #     #    #      #      #             ",
     "#     # # # # #       #   #   #   # #   # # # #  # #    #    #     #       #     #             ",
     "#     #  #  #  #      #   #   #   #  # #  # # # #   #   #   #      #        #    #             ",
     "#      ## # #   # ####    #    ###    #    # #  #   #   #   #####  ###         ###        #####"},
    {" #          #               #         ##        #       #      #   #     ##                    ",
     "  #         #               #        #  #  #### #                  #      #                    ",
     "   #   ###  # ##   ###   ## #  ###   #    #   # # ##   ##     ##   #  #   #   ## #  # ##   ### ",
     "          # ##  # #     #  ## #   # ###   #   # ##  #   #      #   # #    #   # # # ##  # #   #",
     "       #### #   # #     #   # #####  #     #### #   #   #      #   ##     #   # # # #   # #   #",
     "      #   # #   # #   # #   # #      #        # #   #   #   #  #   # #    #   #   # #   # #   #",
     "       #### ####   ###   ####  ###   #     ###  #   #  ###   ##    #  #  ###  #   # #   #  ### "},
    {"                         #                                           #    #    #               ",
     "                         #                                          #     #     #              ",
     "####   #### # ##   ###  ###   #   # #   # #   # #   # #   # #####   #     #     #    #         ",
     "#   # #   # ##  # #      #    #   # #   # #   #  # #  #   #    #   #      #      #  # # #      ",
     "####   #### #      ###   #    #   # #   # # # #   #    ####   #     #     #     #      #       ",
     "#         # #         #  #  # #  ##  # #  # # #  # #      #  #      #     #     #              ",
     "#         # #     ####    ##   ## #   #    # #  #   #  ###  #####    #    #    #               "},
};
// clang-format on

bool letterDot(int letter, int column, int row) {
  // The caller asks for the margins of the cell too, so this test is what keeps them blank.
  // Without it column -1 or 5 would read the gap beside the letter, column 6 the first dots of its
  // neighbour, and row 7 would lie past the table line. The letter itself isn't tested: it has to
  // be 0 to 95.
  if (column < 0 || column >= kLetterWidth || row < 0 || row >= kLetterHeight) return false;
  // Letters stand six characters apart, five dots and a gap, so 'A' at place 1 takes characters 6
  // to 10 of each string.
  return kLetters[letter / kLettersInLine][row][letter % kLettersInLine * (kLetterWidth + 1) + column] == '#';
}

// A hollow frame, five dots wide and fourteen high, in the same area that the letters fill. Its
// top and bottom rows come out as 0x7C, those between as 0x44.
bool boxDot(int column, int row) {
  const bool inside = column >= 1 && column <= 5 && row >= 1 && row <= 14;
  return inside && (column == 1 || column == 5 || row == 1 || row == 14);
}

}  // namespace

uint8_t glyphRow(uint8_t character, int row) {
  uint8_t dots = 0;
  for (int column = 0; column < kGlyphWidth; ++column) {
    bool dot = false;
    // Letter columns start at cell column 1, which leaves columns 0, 6 and 7 blank. Rows 1 and 2
    // show letter row 0, rows 13 and 14 letter row 6, and row 15 gives 7, which letterDot refuses.
    // Row 0 needs its own test, since (0 - 1) / 2 rounds to 0 and would draw the top row a third
    // time.
    if (character >= 128)
      dot = boxDot(column, row);
    else if (character >= kFirstLetter)
      dot = row > 0 && letterDot(character - kFirstLetter, column - 1, (row - 1) / 2);
    // Eight shifts move column 0 up to the highest bit. The top of 'A' has dots in cell columns 2
    // to 4, which makes 0x38.
    dots = static_cast<uint8_t>(dots << 1 | dot);
  }
  return dots;
}

}  // namespace oqe
