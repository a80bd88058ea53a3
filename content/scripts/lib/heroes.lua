-- The player's heroes. The server knows them; those of a player who plays alone stand among the preferences.
local saved = require("saved")

local ALONE = "heroes_alone"

local wrapper = Kestrun.KxLuaWrapper
local heroes = {}

-- In the order in which they were made, each with name, prof and level.
function heroes.all()
    if not Kestrun.GlobalConstant.IS_NETWORK then return saved.get(ALONE) end
    local all = {}
    for place = 0, wrapper.GetPlayerBriefsCount() - 1 do all[place + 1] = wrapper.GetPlayerBrief(place) end
    return all
end

function heroes.has(name)
    for _, hero in ipairs(heroes.all()) do
        if hero.name == name then return true end
    end
    return false
end

-- He goes into the valley. A server makes a new one by itself.
function heroes.enter(name, prof)
    if Kestrun.GlobalConstant.IS_NETWORK or heroes.has(name) then return end
    local all = heroes.all()
    all[#all + 1] = { name = name, prof = prof, level = 1 }
    saved.set(ALONE, all)
    -- He outlives the game also when that ends without a word.
    Engine.Prefs.Save()
end

return heroes
