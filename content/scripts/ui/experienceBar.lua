-- Below the hero's life: how far he is on his way to the next level.
local entities = require("entities")
local levels = require("levels")

local view = {}
view.__index = view

-- "path" is that of the part that grows.
function view.at(window, path) return setmetatable({ line = window:part(path) }, view) end

-- Each frame.
function view:step()
    local own = entities.getHero()
    local experience = own and own.exp or 0
    if experience == self.experience then return end
    self.experience = experience
    self.line.AnchorMax = Engine.Vector2(levels.getProgress(experience), 1)
end

return view
