-- Gestures of the hero that other players see: "wave", "dance" and "sit". The first two end by themselves when the hero
-- does something else. A sitting hero gets up when the player steers it, or when somebody hits it.
local entities = require("entities")
local data = require("data")
local task = require("play.task")
local events = require("events")
local hero = require("play.hero")
local actions = require("play.actions")
local riding = require("play.riding")
local server = require("server")
local texts = require("texts")
local wading = require("play.wading")

-- The properties of the hero with which the client knows each gesture.
local GESTURES = { wave = { emoji = 1, impart = 0 }, dance = { emoji = 2, impart = 0 }, sit = { emoji = 0, impart = 1 } }
local NONE = { emoji = 0, impart = 0 }

local gestures = {}

-- The gesture that the server knows, or nil, and whether the hero has begun it.
local current, hasBegun

local function setProperties(gesture)
    for name, value in pairs(gesture) do Kestrun.KxLuaWrapper.UpdateEntityProp(entities.heroId, name, value) end
end

local function show(gesture)
    -- Without this, the client wouldn't repeat the same gesture.
    setProperties(NONE)
    setProperties(gesture)
    server.request("gesture", gesture)
    current, hasBegun = gesture ~= NONE and gesture or nil, false
end

-- Returns the text that says why the hero can't do a gesture, or nil.
local function findProblem(name)
    if hero.isSteered() then return texts.standStill end
    -- A rider would have to dismount.
    if riding.isRiding(entities.getHero()) then return texts.onHorse end
    if name == "sit" and wading.isInWater(entities.getHero()) then return texts.tooWet end
    return nil
end

-- Starts a gesture. "sit" lets a sitting hero get up.
function gestures.start(name)
    local problem = findProblem(name)
    if problem then
        actions.refuse(problem)
        return
    end
    local isGettingUp = name == "sit" and entities.getHero().state == entities.SITTING
    local gesture = isGettingUp and NONE or GESTURES[name]
    local isAccepted = actions.start({ allowedStates = actions.STANDING, try = function() show(gesture) end })
    if isAccepted then task.stop() end
end

-- Reports the end of a gesture to the server, whatever has ended it.
data.listen(data.HERO, function(record)
    if not current or not record.state then return end
    local gestureState = current.impart == 1 and entities.SITTING or entities.GESTURING
    if record.state == gestureState then
        hasBegun = true
    elseif hasBegun then
        current = nil
        server.request("gesture", NONE)
    end
end)

-- The hero dances at the end of the story.
events.listen(events.STORY_ENDED, function()
    local heroEntity = entities.getHero()
    if not heroEntity or not actions.STANDING[heroEntity.state] then return end
    if not hero.isSteered() and not riding.isRiding(heroEntity) then gestures.start("dance") end
end)

events.listen(events.DAMAGE, function(_, targetId)
    if targetId == entities.heroId then Kestrun.KxLuaWrapper.UpdateEntityProp(targetId, "impart", 0) end
end)

return gestures
