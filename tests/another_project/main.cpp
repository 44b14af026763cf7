/*
 * Uses one text function outside the engine and reports success by exit code 0.
 */
#include "base/text/Strings.h"

int main() {
    return vexil::SplitString("usable alone", ' ').size() == 2 ? 0 : 1;
}
