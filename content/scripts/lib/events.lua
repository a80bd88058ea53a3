-- The client's events. A listener gets the values that belong to the event.
local events = {
    SHOW_MESSAGE = 1,
    ERROR_CODE = 2,
    LOGIN_WINDOW = 5,
    ROLE_WINDOW = 6,
    QUIT_WINDOW = 8,
    LOGIN_REFUSED = 10,
    NET_ERROR = 11,
    SCENE_OPENED = 13,
    SHAKE = 18,
    HTTP_RESPONSE = 30,
    RESOURCE_LOADED = 40,
    RESOURCE_MISSING = 44,
    ENTITY_ADDED = 51,
    ENTITY_REMOVED = 53,
    DAMAGE = 54,
    SCENE_CHANGE_RESULT = 63,
    STOP_MIND = 100,
    NAMES_CHANGED = 104,
    QUALITY_CHANGED = 105,
    TRIAL_CAMERA = 106,
    SCENE_CHANGE = 119,
    WAIT_CIRCLE = 120,
    ENTER_REFUSED = 124,
    DRAG = 128,
    -- The module "beings" tells this: somebody has lost all his life. The client's own word for it (64) comes with the blow that
    -- is to kill him, which may yet miss.
    ENTITY_DEFEATED = "fall",
    -- And this: somebody who had fallen lives again.
    ENTITY_REVIVED = "rise",
    -- And this: the player's hero isn't there any more. He goes elsewhere, or his connection is lost, and what he was about is over.
    HERO_REMOVED = "parted",
    -- The module "curtain" tells this: the player is about to see the place where his hero stands.
    SCENE_SHOWN = "arrival",
    -- The fight in the hollow tells this when the hero has won it, with his foe.
    VICTORY = "victory",
    -- And this when the player has seen how that one fell, with what is left of him.
    VICTORY_SHOWN = "peace",
    -- The module "play.feast" tells this: the player's hero has a feast. With it come the large letters, and the line after them.
    CELEBRATION = "feast",
    -- The module "play.quest" tells this: the player's hero has come to the end of the story.
    STORY_ENDED = "story ended",
    -- The module "design" tells this: the game has another size or shape, and texts may have, too.
    RESIZED = "resized",
}

-- Lists that are never changed, only replaced, so that a listener can come or go while an event is raised.
local listeners = {}

local function report(problem)
    Kestrun.KxLuaHelper.LogError(debug.traceback(tostring(problem), 2))
end

-- Calls something whose failure mustn't stop what comes after it. False when it has failed.
function events.tryCall(work, ...) return (xpcall(work, report, ...)) end

function events.listen(id, listener)
    local list = table.move(listeners[id] or {}, 1, #(listeners[id] or {}), 1, {})
    list[#list + 1] = listener
    listeners[id] = list
end

function events.removeListener(id, listener)
    local left = {}
    for _, other in ipairs(listeners[id] or {}) do
        if other ~= listener then left[#left + 1] = other end
    end
    listeners[id] = #left > 0 and left or nil
end

-- False when a listener has failed. The others have heard of it all the same.
function events.raise(id, ...)
    local fine = true
    for _, listener in ipairs(listeners[id] or {}) do fine = events.tryCall(listener, ...) and fine end
    return fine
end

return events
