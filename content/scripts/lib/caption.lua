-- Creates texts in the world, above an entity or at a position. For example, names and hints for keys.
local design = require("design")

local wrapper = Kestrun.KxLuaWrapper
-- The client's numbers for a HUD mesh that is a text, and for a text with an outline.
local TEXT, OUTLINED = 0, 1
local FONT, OUTLINE_COLOR = "Fonts/WRYH.ttf", Engine.Color(0.08, 0.1, 0.17, 1)
-- In design units.
local OUTLINE_WIDTH = 1.5

local caption = {}

-- Creates an empty text above an entity, and returns the text's ID. The entity 0 means that the text belongs to a position instead.
-- The client hides a text of the kind "name" if there isn't enough room, and moves one of the kind "mark" to where the player can see it.
-- Texts of other kinds stay where they are.
function caption.create(kind, entityId)
    local textId = wrapper.CreateEntityHudMesh(kind, entityId, TEXT, Engine.TextAlign.LowerCenter)
    -- The client reuses texts, and this one may have had an offset.
    wrapper.SetHudMeshAnchorOffset(textId, 0, 0)
    return textId
end

-- Sets the text and how it looks. The font size and the height above the entity are in design units.
function caption.setText(textId, text, color, fontSize, height)
    local scale = design.getWorldScale()
    local font = Kestrun.KxLuaHelper.LoadResource(FONT, Engine.Font)
    local pixelSize = math.floor(design.getFontSize(fontSize) * scale + 0.5)
    wrapper.SetTextMeshProperties(textId, text, color, font, pixelSize, Engine.FontStyle.Bold, OUTLINED, OUTLINE_COLOR,
        OUTLINE_WIDTH * scale)
    wrapper.SetHudMeshPixelOffset(textId, 0, height * scale)
end

return caption
