-- Lets the hero step aside if it stands inside another entity. This can happen after it has arrived, landed, got up,
-- mounted, dismounted or changed its shape.
local entities = require("entities")
local blessings = require("play.blessings")
local data = require("data")
local events = require("events")
local hero = require("play.hero")
local actions = require("play.actions")
local riding = require("play.riding")
local spacing = require("spacing")
local routines = require("routines")

-- Seconds until the hero is in the saddle, or where the server has placed it.
local SETTLING_TIME = 0.4
-- Seconds until other players see that somebody has stepped aside.
local VISIBLE_DELAY = 0.7
-- What the hero is doing. WALKING means that it walks to a position by itself, and STEERED that the player steers it by
-- keys.
local ON_FOOT, RIDING, LYING, WALKING, FLYING, TRANSFORMED, STEERED = 1, 2, 3, 4, 5, 6, 7

local previousPosture = ON_FOOT

local function getPosture(heroEntity)
    if heroEntity.state == entities.JUMPING then return FLYING end
    if heroEntity.state == entities.RUNNING then return hero.isSteered() and STEERED or WALKING end
    if entities.isDefeated(heroEntity) then return LYING end
    if riding.isRiding(heroEntity) then return RIDING end
    return blessings.getMonsterShape() and TRANSFORMED or ON_FOOT
end

local function isIdle(heroEntity)
    return (heroEntity.state == entities.STANDING or heroEntity.state == entities.SHOWING)
        and not actions.isWaiting()
        and not entities.isDefeated(heroEntity)
        and not hero.isSteered()
        and not entities.isPassenger(heroEntity)
end

local function stepAside()
    local heroEntity = entities.getHero()
    if not isIdle(heroEntity) then return end
    local width = riding.isRiding(heroEntity) and riding.WIDTH or spacing.WIDTH
    entities.updateAllPositions()
    if spacing.isFree(heroEntity, heroEntity, width) then return end
    local position = spacing.findFreePoint(heroEntity, width)
    if position then hero.walkTo(position.x, position.y, position.z) end
end

local function onHeroChanged()
    local heroEntity = entities.getHero()
    if not heroEntity then return end
    local posture = getPosture(heroEntity)
    if posture == previousPosture then return end
    local hasLanded, wasSteered = previousPosture == FLYING, previousPosture == STEERED
    previousPosture = posture
    -- A hero who begins to run by keys only has to make room when it stops.
    if posture == STEERED then return end

    routines.start(function()
        -- After a flight the hero is already where it will stand.
        routines.wait(hasLanded and 0 or SETTLING_TIME)
        -- If several heroes arrive at once, they step aside one after the other. Otherwise all of them would go to the
        -- same position.
        if entities.getHero() == heroEntity then routines.wait(VISIBLE_DELAY * spacing.countLaterPlayers(heroEntity)) end
        if entities.getHero() ~= heroEntity then return end
        -- By keys, the player may have led the hero close to a monster. But no hero stays inside another one.
        if not wasSteered or spacing.mustMakeRoom(heroEntity) then stepAside() end
    end)
end

data.listen(data.HERO, onHeroChanged)
data.listen(data.HERO_BUFFS, onHeroChanged)

-- Other entities may already be where the hero arrives.
events.listen(events.SCENE_SHOWN, stepAside)
