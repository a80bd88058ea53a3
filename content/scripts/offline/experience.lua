-- What the hero of a player who plays alone gains by defeating beasts.
local entities = require("entities")
local events = require("events")
local figures = require("offline.heroStats")
local heroes = require("heroes")
local levels = require("levels")
local server = require("server")
local tables = require("tables")

local experience = {}

-- What the server would tell of the hero: by this the client also knows when to report that he has risen.
local function tell(attributes) Kestrun.SceneHelper.GetHeroData().scene:UpdateHeroExtraProp(attributes) end

function experience.gain(beast)
    local own = entities.getHero()
    if not own then return end
    local before = heroes.getExperience()
    local now = before + (beast.guards and levels.getLength(levels.getLevel(before)) or tables.row("monster", beast.row).monsterLevel)
    heroes.setExperience(now)
    local level = levels.getLevel(now)
    if level == levels.getLevel(before) then return tell({ exp = now }) end
    -- She gets all that she can have, with what her buffs add to it.
    local told, lent = figures(level), own.hpMax - figures(own.level).hpMax
    told.exp, told.level, told.hp = now, level, entities.isDefeated(own) and own.hp or told.hpMax + math.max(lent, 0)
    tell(told)
    server.raise("Risen", { eid = own.id, level = level })
end

events.listen(events.ENTITY_ADDED, function(id)
    if id == entities.heroId then Kestrun.KxLuaWrapper.UpdateEntityProp(id, "exp", heroes.getExperience()) end
end)

return experience
