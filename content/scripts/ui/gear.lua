-- The window that shows what the hero wears, and what each item is good for. For missing items it shows how to get one.
local entities = require("entities")
local gear = require("gear")
local panelLayout = require("ui.panelLayout")
local strength = require("play.strength")
local tables = require("tables")
local texts = require("texts")
local items = require("play.items")
local view = require("view")
local window = require("window")

-- The icon of the first weapon of each calling.
local WEAPON_ICONS = { "spear", "bow" }
-- The places on the body, in their order. "name" is the key of their texts in "texts.gear". "icon" is shown if the hero wears nothing
-- there, or something that never lies on the ground, such as the horse. The icon "hands" shows two arrows, which stand for speed.
local BODY_PLACES = {
    { place = gear.HANDS, name = "hands" },
    { place = gear.HEAD, name = "head", icon = "hat" },
    { place = gear.BACK, name = "back", icon = "kite" },
    { place = gear.HORSE, name = "horse", icon = "hands" },
}
local MISSING_ALPHA = 0.5
-- The fraction of the hero's health that feathers, horns and flowers restore.
local HEALING = tables.parameter("goodsRefresh")

local Gear = window.kind("UI/Windows/gear.prefab")

local function fillRow(row, bodyPlace)
    local item, labels = gear.findItem(bodyPlace.place), texts.gear[bodyPlace.name]
    -- Only items that can lie on the ground have a row in this table, with an icon and a name.
    local groundItem = item and tables.row("goods_type", item)
    local icon = groundItem and items.getIcon(item) or bodyPlace.icon or WEAPON_ICONS[entities.getHero().calling]
    local name = labels.none
    if groundItem then
        name = texts.called(groundItem.name)
    elseif item then
        name = labels.own
    end
    row:setSprite("icon", icon, "icons")
    row:setText("name", name)
    row:setText("does", item and gear.describeItem(item) or labels.find)
    row.root:GetComponent(Engine.CanvasGroup).Alpha = item and 1 or MISSING_ALPHA
end

function Gear:onOpened()
    for _, bodyPlace in ipairs(BODY_PLACES) do fillRow(view.new(self:addRow("panel/lines/line")), bodyPlace) end
    self:setText("panel/strength", texts.gear.strength:format(strength.getAttack(), entities.getHero().hpMax))
    self:setText("panel/note", texts.gear.note:format(math.floor(HEALING * 100 + 0.5)))
    panelLayout.placePanel(self)
    self:onClick("panel/close", self.close)
end

Gear.enter = Gear.close
Gear.escape = Gear.close

return Gear
