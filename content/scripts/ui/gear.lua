-- What the hero wears, and what each thing is good for. Where he has nothing yet, it says how he comes by something.
local entities = require("entities")
local beside = require("ui.panelLayout")
local gear = require("gear")
local strength = require("play.strength")
local tables = require("tables")
local texts = require("texts")
local items = require("play.items")
local view = require("view")
local window = require("window")

-- What the callings carry.
local WEAPONS = { "spear", "bow" }
-- In their order, with their names in "texts.gear", and the picture of what isn't one of the things that lie on the ground.
local PLACES = {
    { place = gear.HANDS, name = "hands" }, { place = gear.HEAD, name = "head", picture = "hat" },
    { place = gear.BACK, name = "back", picture = "kite" }, { place = gear.HORSE, name = "horse", picture = "hands" },
}
-- How much is seen of what he doesn't have.
local PALE = 0.5
local REFRESHES = tables.parameter("goodsRefresh")

local Gear = window.kind("UI/Windows/gear.prefab")

local function fill(row, place)
    local item, words = gear.findItem(place.place), texts.gear[place.name]
    local thing = item and tables.row("goods_type", item)
    row:draw("icon", thing and items.getIcon(item) or place.picture or WEAPONS[entities.getHero().calling], "icons")
    row:write("name", thing and texts.called(thing.name) or item and words.own or words.none)
    row:write("does", item and gear.describeItem(item) or words.find)
    row.root:GetComponent(Engine.CanvasGroup).Alpha = item and 1 or PALE
end

function Gear:opened()
    for _, place in ipairs(PLACES) do fill(view.at(self:row("panel/lines/line")), place) end
    self:write("panel/strength", texts.gear.strength:format(strength.getAttack(), entities.getHero().hpMax))
    self:write("panel/note", texts.gear.note:format(math.floor(REFRESHES * 100 + 0.5)))
    beside.panel(self)
    self:click("panel/close", self.close)
end

Gear.enter = Gear.close
Gear.escape = Gear.close

return Gear
