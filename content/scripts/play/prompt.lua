-- The sign above an entity or a gate that says what the key E does there, such as "E: talk". E always does exactly what
-- the sign says.
--
--     prompt.interact()     does what E does
--     prompt.getAction()    returns the key in "texts.promptActions" for that
local advice = require("hollow.advice")
local entities = require("entities")
local caption = require("caption")
local task = require("play.task")
local events = require("events")
local gates = require("play.gates")
local gear = require("gear")
local helping = require("play.helping")
local keys = require("keys")
local interaction = require("play.interaction")
local place = require("place")
local actions = require("play.actions")
local visibility = require("visibility")
local target = require("play.target")
local texts = require("texts")
local items = require("play.items")
local window = require("window")

local wrapper = Kestrun.KxLuaWrapper
local GOLD = Engine.Color(0.98, 0.8, 0.42, 1)
-- In units of the design: the font size, and the height of the sign above an entity with a name and without one.
local FONT_SIZE, HEIGHT_ABOVE_NAME, HEIGHT = 14, 28, 6
-- The kinds of entities that have a name above them.
local HAS_NAME = { [entities.NPC] = true, [entities.PLAYER] = true, [entities.DROP] = true }
-- Items and plants. If the player can't read the name above them, the sign contains it.
local IS_ITEM = { [entities.DROP] = true, [entities.PLANT] = true }
-- Entities that come and go all the time. The hero can't interact with them.
local IS_IGNORED = { [entities.MONSTER] = true, [entities.PET] = true, [entities.DEPUTY] = true }
-- States in which the hero can't interact with anything.
local IS_BUSY = { [entities.GATHERING] = true, [entities.JUMPING] = true }
-- The number of the skill that E uses in a fight.
local FIRST_SKILL = 1
-- The only action that E also does during a fight, by its key in "texts.promptActions".
local HELP = "help"
-- IDs can be so large that a sum with them would lose its decimal places. So only their remainder is used.
local ID_LIMIT = 1009
-- Seconds from one search to the next.
local SEARCH_PAUSE = 0.15
-- Metres from the middle of a gate up to its sign.
local GATE_SIGN_HEIGHT = 1.2

local prompt = {}
-- The entity or gate, what E does there, the sign above it, and whether the sign contains the entity's name. Nil if
-- there is none.
local current, currentAction, sign, signHasName
-- When the next search is due, and what "measureSituation" returned before the last one.
local nextSearch, lastSituation = 0, nil

local function isGate(candidate) return candidate.kind == nil end

local function removeSign()
    if sign then wrapper.DestroyHudMesh(sign) end
    current, currentAction, sign = nil, nil, nil
end

-- Returns whether a candidate needs a sign above it. A defeated player outside the view already has one at the edge of
-- the screen.
local function needsSign(candidate)
    if isGate(candidate) or not helping.isNeeded(candidate) then return true end
    return visibility.isPartlyOnScreen(candidate) or wrapper.IsNameReadable(candidate.id)
end

local function needsName(candidate) return IS_ITEM[candidate.kind] and not wrapper.IsNameReadable(candidate.id) end

local function writeSign()
    signHasName = needsName(current)
    -- Touch screens have a button instead of the key.
    local text = keys.isTouchOnly and texts.promptActions[currentAction] or prompt.getLabel(currentAction)
    if signHasName then text = texts.promptWithName:format(text, current.name) end
    local gain = current.kind == entities.DROP and gear.describeGain(current.row) or ""
    if gain ~= "" then text = texts.promptWithGain:format(text, gain) end
    caption.setText(sign, text, GOLD, FONT_SIZE, HAS_NAME[current.kind] and HEIGHT_ABOVE_NAME or HEIGHT)
end

local function addSign()
    if not needsSign(current) then return end
    if isGate(current) then
        sign = caption.create("mark", 0)
        wrapper.SetHudMeshAnchorPos(sign, current.x, current.y + current.middleHeight + GATE_SIGN_HEIGHT, current.z)
    else
        sign = caption.create("mark", current.id)
        local east, north = interaction.getOffset(current)
        wrapper.SetHudMeshAnchorOffset(sign, east, 0, north)
    end
    writeSign()
end

-- Returns the text for an action with its key, such as "E: talk".
function prompt.getLabel(action) return texts.keyPrompt:format(keys.getLabel("E"), texts.promptActions[action]) end

-- Creates the sign again, because its size or its text has changed.
function prompt.refresh()
    removeSign()
    lastSituation = nil
end

-- Returns whether the hero can interact with something now.
local function canInteract(hero)
    -- A hero on its way to an entity must get there first. But a fight can wait while the hero helps a defeated player.
    local isFightingFoe = task.getFoe() and target.isFighting()
    local hasOtherTask = task.getEntity() and not isFightingFoe
    return window.isBaseOnTop() and not hasOtherTask and not IS_BUSY[hero.state]
        and not entities.isDefeated(hero) and not entities.isPassenger(hero)
end

-- Returns a number that changes if anything has changed that matters for the search: an entity has moved, come or gone,
-- or the camera has moved. All factors and summands are arbitrary. They differ, so that two changes don't cancel each
-- other out.
local function measureSituation(hero)
    local eye = Engine.Camera.Main.Transform
    local position, forward = eye.Position, eye.Forward
    local sum = hero.x + 3 * hero.z + 5 * forward.X + 7 * forward.Z + 19 * position.X + 23 * position.Y + 29 * position.Z
        + (hero.hp or 0)
    if target.hasWon() then sum = sum + 11 end
    if place.findFightingGuardian() then sum = sum + 13 end
    if target.isFighting() then sum = sum + 17 end
    for id, entity in pairs(entities.all) do
        if not IS_IGNORED[entity.kind] then
            local state = (entity.rideId or 0) + (entity.driverId or 0) % ID_LIMIT + (entity.isDead and 7 or 0)
            sum = sum + id % ID_LIMIT * (1 + entity.x + 3 * entity.z + state)
        end
    end
    return sum
end

-- Returns the key in "texts.promptActions" for what E does now, or nil.
function prompt.getAction() return currentAction end

-- Returns whether E is for the entity with this ID, while there is no sign above that entity.
function prompt.isUnmarkedTarget(id) return current ~= nil and current.id == id and not sign end

-- Looks for an entity or a gate, and updates "current" and the sign. If there is only an item that the hero doesn't need,
-- "current" becomes nil, and the function returns that item. Otherwise it returns nil.
local function updateCurrent()
    entities.updateAllPositions()
    local found, action = interaction.findByKey(gates.getOpen())
    if not action then
        if current then removeSign() end
        local uselessItem = found
        return uselessItem
    end

    local hasSign = sign ~= nil
    if found ~= current or action ~= currentAction or needsSign(found) ~= hasSign then
        removeSign()
        current, currentAction = found, action
        addSign()
    end
    return nil
end

-- Does what E does if it has a sign, or tells the player why there is none.
local function interactWithCurrent()
    -- Something may have come into view since the last search.
    local uselessItem
    if not current then uselessItem = updateCurrent() end
    if uselessItem then
        items.explainUseless(uselessItem)
    elseif not current then
        -- In the hollow, the squire gives advice instead.
        local hasAdvice = advice.tryGive()
        if hasAdvice then return end
        local isAnythingNear = interaction.isAnythingNear(gates.getOpen())
        actions.refuse(not isAnythingNear and texts.nothingForKey or nil)
    elseif isGate(current) then
        task.walkTo(current.x, current.y, current.z)
    else
        task.approach(current)
    end
end

-- Called when the player presses E. During a fight this uses the first skill, unless a defeated player needs help. A
-- task that the hero has already begun continues.
function prompt.interact()
    local hero = entities.getHero()
    if entities.isDefeated(hero) then
        actions.refuse()
        return
    end
    if hero.state == entities.GATHERING then return end

    if target.isFighting() or task.getFoe() then
        local canHelp = canInteract(hero) and currentAction == HELP
        if not canHelp then
            task.useSkill(FIRST_SKILL)
            return
        end
    elseif task.getEntity() then
        return
    end

    if not canInteract(hero) then
        local driver = entities.isPassenger(hero) and entities.all[hero.driverId]
        actions.refuse(driver and texts.isPassenger:format(driver.name) or nil)
        return
    end
    interactWithCurrent()
end

-- Runs in each frame.
function prompt.step()
    local hero = entities.getHero()
    if not hero or not canInteract(hero) then
        if current then removeSign() end
        lastSituation = nil
        return
    end

    if Engine.Time.RealNow < nextSearch then return end
    nextSearch = Engine.Time.RealNow + SEARCH_PAUSE
    if sign and needsName(current) ~= signHasName then writeSign() end
    local situation = measureSituation(hero)
    if situation == lastSituation and not interaction.hasFadedStone then return end
    lastSituation = situation
    updateCurrent()
end

-- The client removes the sign together with the entity.
local function forget(id)
    if current and current.id == id then current, currentAction, sign, lastSituation = nil, nil, nil, nil end
end

events.listen(events.ENTITY_ADDED, forget)
events.listen(events.ENTITY_REMOVED, forget)
events.listen(events.RESIZED, prompt.refresh)
events.listen(events.SCENE_CHANGE, function() current, currentAction, sign = nil, nil, nil end)

return prompt
