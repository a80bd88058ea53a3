-- What the hero of a player who plays alone gains by defeating beasts.
local beings = require("beings")
local events = require("events")
local figures = require("alone.figures")
local heroes = require("heroes")
local levels = require("levels")
local server = require("server")
local tables = require("tables")

local experience = {}

-- What the server would tell of the hero: by this the client also knows when to report that he has risen.
local function tell(attributes) Kestrun.SceneHelper.GetHeroData().scene:UpdateHeroExtraProp(attributes) end

function experience.gain(beast)
    local own = beings.hero()
    if not own then return end
    local before = heroes.experience()
    local now = before + (beast.guards and levels.length(levels.at(before)) or tables.row("monster", beast.row).monsterLevel)
    heroes.learn(now)
    local level = levels.at(now)
    if level == levels.at(before) then return tell({ exp = now }) end
    -- She gets all that she can have, with what her buffs add to it.
    local told, lent = figures(level), own.hpMax - figures(own.level).hpMax
    told.exp, told.level, told.hp = now, level, beings.isFallen(own) and own.hp or told.hpMax + math.max(lent, 0)
    tell(told)
    server.tell("Risen", { eid = own.id, level = level })
end

events.listen(events.BEING_CAME, function(id)
    if id == beings.heroId then Kestrun.KxLuaWrapper.UpdateEntityProp(id, "exp", heroes.experience()) end
end)

return experience
