-- Shows below the hero's health how near the next level is.
local entities = require("entities")
local levels = require("levels")

local experienceBar = {}
experienceBar.__index = experienceBar

-- Creates the bar from the part of a window that becomes longer.
function experienceBar.new(window, path)
    return setmetatable({ bar = window:getPart(path) }, experienceBar)
end

-- Called in each frame.
function experienceBar:step()
    local hero = entities.getHero()
    local experience = hero and hero.exp or 0
    if experience == self.experience then return end
    self.experience = experience
    self.bar.AnchorMax = Engine.Vector2(levels.getProgress(experience), 1)
end

return experienceBar
