-- What the beasts of a player who plays alone leave behind. It lies there until he takes it, or for a while.
local beings = require("beings")
local ground = require("ground")
local routines = require("routines")
local tables = require("tables")

local wrapper = Kestrun.KxLuaWrapper
local LASTS = tables.parameter("dropLasts")

local drops = {}

-- A step away from where the beast fell.
local function drop(beast, thing)
    local angle = math.random() * 2 * math.pi
    local x, z = beast.x + math.sin(angle), beast.z + math.cos(angle)
    return wrapper.CreateEntity(beings.DROP, thing, x, ground.height(x, beast.y, z) or beast.y, z)
end

-- The parameter "drops" with the number of the beast's row lists the rows of its things.
function drops.scatter(beast)
    for _, thing in pairs(tables.list("drops" .. beast.row)) do
        local id = drop(beast, thing)
        routines.start(function()
            routines.wait(LASTS)
            wrapper.RemoveEntity(id)
        end)
    end
end

return drops
