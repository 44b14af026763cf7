#pragma once

#include "engine/object/NamedObject.h"

namespace vexil {

/// A text file in the game's data; also the base of shaders and scripts.
class TextAsset : public NamedObject {
    VEXIL_CLASS(TextAsset, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    const std::string& GetScriptText() const { return m_Script; }
    /// Stores the text. Unless `keepAsIs`, a text that is not UTF-8 keeps only its bytes up to 126.
    virtual bool SetScriptText(std::string_view text, bool keepAsIs);
    virtual bool SetScriptText(std::string_view text) { return SetScriptText(text, false); }

    const std::string& GetPathName() const { return m_PathName; }

    /// The name that the text declares for itself; empty for plain text.
    virtual std::string GetScriptClassName() const { return {}; }

protected:
    std::string m_Script;
    std::string m_PathName;
};

}  // namespace vexil
