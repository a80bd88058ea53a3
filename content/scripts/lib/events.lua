-- Sends events to all modules that listen to them. Those with a number come from the client, the others from scripts. A listener
-- receives the values that belong to the event.
--
--     events.listen(events.ENTITY_ADDED, function(id) print(id) end)
local events = {
    SHOW_MESSAGE = 1,
    ERROR_CODE = 2,
    LOGIN_WINDOW = 5,
    ROLE_WINDOW = 6,
    QUIT_WINDOW = 8,
    LOGIN_REFUSED = 10,
    NET_ERROR = 11,
    SCENE_OPENED = 13,
    -- The camera must shake. The argument is the kind of shake, see "play.camera".
    SHAKE = 18,
    HTTP_RESPONSE = 30,
    RESOURCE_LOADED = 40,
    RESOURCE_MISSING = 44,
    ENTITY_ADDED = 51,
    ENTITY_REMOVED = 53,
    DAMAGE = 54,
    SCENE_CHANGE_RESULT = 63,
    -- A test case of the client requests that scripts stop controlling a monster.
    STOP_MIND = 100,
    NAMES_CHANGED = 104,
    QUALITY_CHANGED = 105,
    -- A test case of the client requests that the camera shows the hero from another direction.
    TRIAL_CAMERA = 106,
    SCENE_CHANGE = 119,
    WAIT_CIRCLE = 120,
    ENTER_REFUSED = 124,
    DRAG = 128,
    -- From the module "entities": an entity has lost all health. The client's own event for this (64) comes with the attack that should
    -- kill the entity, but that attack can still miss.
    ENTITY_DEFEATED = "entity defeated",
    -- From the module "entities": an entity that was defeated is alive again.
    ENTITY_REVIVED = "entity revived",
    -- From the module "entities": the player's hero has left the scene, because it goes elsewhere or the connection is lost. Everything
    -- that it was doing is over.
    HERO_REMOVED = "hero removed",
    -- From the module "session": the player goes back to the login. The client removes its data of all entities next, but the scripts
    -- still run until the end of the frame.
    LEAVING_GAME = "leaving game",
    -- From the module "loadingScreen": the player is about to see the new scene.
    SCENE_SHOWN = "scene shown",
    -- From the fight in the hollow: the hero has defeated the guardian, which is the argument.
    VICTORY = "victory",
    -- From the fight in the hollow: the player has seen how the guardian collapsed. The argument is what is left of it.
    VICTORY_SHOWN = "victory shown",
    -- From the module "play.celebration": the player's hero has achieved something, such as a new level. The arguments are a
    -- headline, and the line below it.
    CELEBRATION = "celebration",
    -- From the module "play.quest": the player's hero has finished the story.
    STORY_ENDED = "story ended",
    -- From the module "design": the game's window has another size, so texts may have another size, too.
    RESIZED = "resized",
}

-- The listeners of each event. These lists are never changed, only replaced, so that listeners can be added and removed while an event
-- is raised.
local listeners = {}

local function logError(problem)
    Kestrun.KxLuaHelper.LogError(debug.traceback(tostring(problem), 2))
end

-- Calls a function, and logs its error if it fails. Returns whether it succeeded.
function events.tryCall(work, ...)
    local hasSucceeded = xpcall(work, logError, ...)
    return hasSucceeded
end

function events.listen(id, listener)
    local old = listeners[id] or {}
    local new = table.move(old, 1, #old, 1, {})
    new[#new + 1] = listener
    listeners[id] = new
end

function events.removeListener(id, listener)
    local remaining = {}
    for _, other in ipairs(listeners[id] or {}) do
        if other ~= listener then remaining[#remaining + 1] = other end
    end
    listeners[id] = #remaining > 0 and remaining or nil
end

-- Calls all listeners of an event. Returns false if one of them has failed.
function events.raise(id, ...)
    local haveSucceeded = true
    for _, listener in ipairs(listeners[id] or {}) do
        local hasSucceeded = events.tryCall(listener, ...)
        haveSucceeded = haveSucceeded and hasSucceeded
    end
    return haveSucceeded
end

return events
