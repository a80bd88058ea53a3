-- Lets a defeated hero walk as a shade after some seconds on the ground, until the player lets it respawn at the
-- shrine. This is only for places where scripts decide about the hero's health. Elsewhere the server does it.
local entities = require("entities")
local events = require("events")
local place = require("place")
local routines = require("routines")
local server = require("server")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
-- Seconds from the defeat until the hero is a shade.
local DELAY = tables.parameter("shadeWait")
local defeatCount = 0

events.listen(events.ENTITY_DEFEATED, function(id)
    if id ~= entities.heroId or not place.isClientControlled() then return end
    defeatCount = defeatCount + 1
    local number, defeated = defeatCount, entities.getHero()
    routines.start(function()
        routines.wait(DELAY)
        -- Meanwhile the hero may have gone to another place, or was defeated again.
        local hero = entities.getHero()
        if number ~= defeatCount or hero ~= defeated or not hero.isDead then return end
        wrapper.UpdateEntityProp(id, "isSoul", 1)
        -- Without health the hero couldn't walk.
        wrapper.UpdateEntityProp(id, "hp", 1)
    end)
end)

-- In such places, scripts also answer the request to respawn, instead of the server.
events.listen(events.SCENE_OPENED, function()
    server.handle("getUp", place.isClientControlled() and require("respawn") or nil)
end)
