-- A windling has stolen what was to be the hero's: it flies away to the thief, whom he sees as his target from then on.
local beings = require("beings")
local events = require("events")
local hint = require("ui.hint")
local server = require("server")
local tables = require("tables")
local target = require("play.target")
local texts = require("texts")

-- Rows of "loot_type" for those of "goods_type", and the way of what flies to somebody.
local FIRST = 100
local WAY = "[[11, true], [3, 10, 0, 0.8, 0]]"
-- Places come in hundredths.
local ONE = 100
-- Where the client looks for them.
local PLATE, PLATES = "UI/Parts/plate.prefab", "UICamera/ModelLayer/ScreenSpriteWindow/TitleSprite"

-- What stands over the things, by their ids.
local plates = {}

server.listen("Stolen", function(told)
    local place = Engine.Vector3(told.pos.x / ONE, told.pos.y / ONE, told.pos.z / ONE)
    Kestrun.KxLuaWrapper.CreateLootEntity(FIRST + told.itemId, place, WAY, place, told.eid, told.itemId, 1)
    hint.show(texts.stolen:format(texts.called(tables.row("goods_type", told.itemId).name)))
    local thief = beings.all[told.eid]
    if thief then target.choose(thief) end
end)

-- As long as it lies there one reads what it is. The client moves what is called by its id.
events.listen(events.BEING_CAME, function(id)
    local thing = beings.all[id]
    if thing.kind ~= beings.LOOT then return end
    local plate = Kestrun.KxLuaHelper.LoadGoInstance(PLATE)
    plate.Name = tostring(id)
    plate:GetComponent(Engine.Text).Value = texts.called(tables.row("loot_type", thing.row).name)
    plate.Transform:SetParent(Engine.SceneObject.Find(PLATES).Transform, false)
    plates[id] = plate
end)

events.listen(events.BEING_WENT, function(id)
    if not IsNull(plates[id]) then Engine.EngineObject.Destroy(plates[id]) end
    plates[id] = nil
end)
