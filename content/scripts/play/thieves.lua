-- A windling has stolen what was to be the hero's: it flies away to the thief, whom he sees as his target from then on.
local beings = require("beings")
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

server.listen("Stolen", function(told)
    local place = Engine.Vector3(told.pos.x / ONE, told.pos.y / ONE, told.pos.z / ONE)
    Kestrun.KxLuaWrapper.CreateLootEntity(FIRST + told.itemId, place, WAY, place, told.eid, told.itemId, 1)
    hint.show(texts.stolen:format(texts.called(tables.row("goods_type", told.itemId).name)))
    local thief = beings.all[told.eid]
    if thief then target.choose(thief) end
end)
