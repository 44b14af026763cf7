#pragma once

#include "engine/text/Font.h"

namespace vexil {

/// A font of size 12 whose lines are 12 apart. A space is 5 wide. Each ASCII letter is 10 wide and shows the whole
/// texture in a square of side 8 that hangs from (1, 0). "AV" is kerned by -2.
inline Font& CreateTestFont() {
    Font& font = CreateObject<Font>();
    FontData& data = font.GetData();
    data.isGridFont = false;
    data.fontSize = 12;
    data.lineSpacing = 12;
    data.kerningValues = {{{'A', 'V'}, -2.0f}};
    data.characterRects = {{.index = ' ', .width = 5}};
    for (uint32_t code = 'A'; code <= 'z'; ++code)
        data.characterRects.push_back({code, {0, 0, 1, 1}, {1, 0, 8, -8}, 10});
    font.AwakeAfterLoad(AwakeMode::kCreated);
    return font;
}

}  // namespace vexil
