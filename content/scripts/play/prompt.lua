-- What E does stands above whom it means, before it is pressed. It is decided here alone: E does what stands there, and nothing else.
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
-- In units of the design: the letters, and how high it hangs above a name, and where there is none.
local SIZE, ABOVE_NAME, ABOVE = 14, 28, 6
-- Who has a name there.
local NAMED = { [entities.NPC] = true, [entities.PLAYER] = true, [entities.DROP] = true }
-- What lies or grows there. Where its name isn't read, the sign has it.
local THINGS = { [entities.DROP] = true, [entities.PLANT] = true }
-- Who comes and goes all the time, and is never meant.
local ROAMING = { [entities.MONSTER] = true, [entities.PET] = true, [entities.DEPUTY] = true }
local BUSY = { [entities.GATHERING] = true, [entities.JUMPING] = true }
-- Of the skills: the one with which he strikes in a fight.
local FIRST = 1
-- What is done in the midst of a fight too, by its name in "texts.deeds".
local HELP = "help"
-- Seconds until it looks again, and metres above the middle of a gate.
local PAUSE, HIGH = 0.15, 1.2

local prompt = {}
-- Whom it means and what the player does there, what tells of that, and whether its name stands there, too.
local whom, deed, sign, hasName
-- When it looks again, and how things stood as it did.
local due, seen = 0, nil

local function takeDown()
    if sign then wrapper.DestroyHudMesh(sign) end
    whom, deed, sign = nil, nil, nil
end

-- Who lies beside the picture has a sign at its edge that says it, unless her name is read.
local function isHung(entity)
    return not entity.kind or not helping.isNeeded(entity) or visibility.isPartlyOnScreen(entity) or wrapper.IsNameRead(entity.id)
end

local function needsName(entity) return THINGS[entity.kind] and not wrapper.IsNameRead(entity.id) end

local function write()
    hasName = needsName(whom)
    -- Fingers have a button for it.
    local text = keys.isTouchOnly and texts.deeds[deed] or prompt.getLabel(deed)
    if hasName then text = texts.deedTo:format(text, whom.name) end
    local gain = whom.kind == entities.DROP and gear.describeGain(whom.row) or ""
    if gain ~= "" then text = texts.gain:format(text, gain) end
    caption.setText(sign, text, GOLD, SIZE, NAMED[whom.kind] and ABOVE_NAME or ABOVE)
end

local function hang()
    if not isHung(whom) then return end
    local isGate = not whom.kind
    sign = caption.create("mark", isGate and 0 or whom.id)
    if isGate then
        wrapper.SetHudMeshAnchorPos(sign, whom.x, whom.y + whom.high + HIGH, whom.z)
    else
        local east, north = interaction.getOffset(whom)
        wrapper.SetHudMeshAnchorOffset(sign, east, 0, north)
    end
    write()
end

-- As it stands above whom it means.
function prompt.getLabel(name) return texts.deed:format(keys.getLabel("E"), texts.deeds[name]) end

-- It is written anew, in another size or for fingers.
function prompt.refresh()
    takeDown()
    seen = nil
end

-- Nobody needs it for what he is about already. Who fights may leave that for a friend who has fallen.
local function isIdle(own)
    return window.isBaseOnTop() and (not task.getEntity() or task.getFoe() and target.isFighting()) and not BUSY[own.state]
        and not entities.isDefeated(own) and not entities.isPassenger(own)
end

-- Another number when somebody has moved, come or gone, or the player sees something else: while nothing happens there is nothing to do.
local function measure(own)
    local eye = Engine.Camera.Main.Transform
    local from, ahead = eye.Position, eye.Forward
    local sum = own.x + 3 * own.z + 5 * ahead.X + 7 * ahead.Z + 19 * from.X + 23 * from.Y + 29 * from.Z + (own.hp or 0)
        + (target.hasWon() and 11 or 0) + (place.findFightingGuardian() and 13 or 0) + (target.isFighting() and 17 or 0)
    if whom and needsName(whom) then sum = sum + 31 end
    for id, entity in pairs(entities.all) do
        if not ROAMING[entity.kind] then
            local state = (entity.rideId or 0) + (entity.driverId or 0) % 1009 + (entity.isDead and 7 or 0)
            sum = sum + id % 1009 * (1 + entity.x + 3 * entity.z + state)
        end
    end
    return sum
end

-- What E does now, by its name in "texts.deeds"; nil for nothing.
function prompt.getAction() return deed end

-- Whether it means somebody.
function prompt.isFor(id) return whom ~= nil and whom.id == id end

-- Gives what he has no need of, where there is nothing else.
local function look()
    entities.updateAllPositions()
    local entity, what = interaction.findByKey(gates.getOpen())
    local isAny = what ~= nil
    if isAny and (entity ~= whom or what ~= deed or isHung(entity) ~= (sign ~= nil)) or not isAny and whom then
        takeDown()
        if isAny then
            whom, deed = entity, what
            hang()
        end
    elseif sign and needsName(whom) ~= hasName then
        write()
    end
    return not isAny and entity or nil
end

-- By E. In the midst of a fight, and once he is about to strike somebody, he strikes on, unless a friend needs him; what else he has
-- begun goes on.
function prompt.interact()
    local own = entities.getHero()
    if entities.isDefeated(own) then return actions.refuse() end
    if own.state == entities.GATHERING then return end
    if target.isFighting() or task.getFoe() then
        if not isIdle(own) or deed ~= HELP then return task.useSkill(FIRST) end
    elseif task.getEntity() then
        return
    end
    if not isIdle(own) then
        local rider = entities.isPassenger(own) and entities.all[own.driverId]
        return actions.refuse(rider and texts.guest:format(rider.name) or nil)
    end
    -- It may have come into sight just now.
    local needless = not whom and look()
    if needless then
        items.explainUseless(needless)
    elseif not whom then
        -- In the hollow there is more to say to who has nothing else to do.
        if not advice.tryGive() then actions.refuse(texts.nobody) end
    elseif whom.kind then
        task.approach(whom)
    else
        task.walkTo(whom.x, whom.y, whom.z)
    end
end

-- Each frame.
function prompt.step()
    local own = entities.getHero()
    local isShown = own ~= nil and isIdle(own)
    if not isShown then
        if whom then takeDown() end
        seen = nil
        return
    end
    if Engine.Time.RealNow < due then return end
    due = Engine.Time.RealNow + PAUSE
    local now = measure(own)
    if now == seen then return end
    seen = now
    look()
end

-- It has gone with whoever had it.
local function forget(id)
    if whom and whom.id == id then whom, deed, sign, seen = nil, nil, nil, nil end
end

events.listen(events.ENTITY_ADDED, forget)
events.listen(events.ENTITY_REMOVED, forget)
events.listen(events.RESIZED, prompt.refresh)
events.listen(events.SCENE_CHANGE, function() whom, deed, sign = nil, nil, nil end)

return prompt
