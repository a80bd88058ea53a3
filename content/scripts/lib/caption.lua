-- Words that hang in the world, above somebody or at a place: names, what E does, whom a thief has robbed.
local design = require("design")

local wrapper = Kestrun.KxLuaWrapper
-- By these numbers the client knows what hangs there and how.
local TEXT, OUTLINED = 0, 1
local FACE, INK = "Fonts/WRYH.ttf", Engine.Color(0.08, 0.1, 0.17, 1)
-- In units of the design: how wide the letters' outline is.
local LINE = 1.5

local caption = {}

-- Nothing yet, above somebody by his id, or for 0 wherever it is put. What the client calls "name" and "mark" it keeps readable.
function caption.create(kind, id)
    local words = wrapper.CreateEntityHudMesh(kind, id, TEXT, Engine.TextAlign.LowerCenter)
    -- They may have hung beside somebody else before.
    wrapper.SetHudMeshAnchorOffset(words, 0, 0)
    return words
end

-- With letters of a size, so high above him, both in units of the design: as large as the window's size and shape want it.
function caption.setText(words, text, color, size, above)
    local scale = design.getWorldScale()
    wrapper.SetTextMeshProperties(words, text, color, Kestrun.KxLuaHelper.LoadResource(FACE, Engine.Font),
        math.floor(design.getFontSize(size) * scale + 0.5), Engine.FontStyle.Bold, OUTLINED, INK, LINE * scale)
    wrapper.SetHudMeshPixelOffset(words, 0, above * scale)
end

return caption
