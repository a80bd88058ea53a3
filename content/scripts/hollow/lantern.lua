-- The hero's lantern, which floats beside him in the hollow. It is something that he wears, and only there; and there the
-- light that he always carries is bright.
local place = require("place")
local routines = require("routines")
local server = require("server")

local ITEM, BRIGHT = 9, 1.5

-- What else he wears.
local function others(hero)
    local own, worn = hero.coreData.magicalList, {}
    for at = 0, own and #own - 1 or -1 do
        if own[at] ~= ITEM then worn[#worn + 1] = own[at] end
    end
    return worn
end

-- Who comes back after a lost connection still has it.
local function putOn()
    local hero = Kestrun.SceneHelper.GetHeroData()
    local worn = others(hero)
    worn[#worn + 1] = ITEM
    hero.magicalList = worn
end

local lantern = {}

-- Within a routine.
function lantern.add()
    putOn()
    while not Engine.SceneObject.Find("hero_point_light") do routines.wait() end
    Engine.SceneObject.Find("hero_point_light"):GetComponent(Engine.Light).Intensity = BRIGHT
end

-- In time for the next place, where he comes in what he wears now.
function lantern.remove()
    local hero = Kestrun.SceneHelper.GetHeroData()
    if hero then hero.magicalList = others(hero) end
end

-- Who finds something there puts on all that is his own, and the lantern isn't.
server.listen("Got", function()
    if place.id == place.HOLLOW then putOn() end
end)

return lantern
