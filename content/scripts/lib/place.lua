-- Knows in which place the hero is, who lives there, and who guards it. A place is an area of the game, such as the valley.
local cjson = require("cjson")
local data = require("data")
local entities = require("entities")
local events = require("events")

local KINDS = { "monster", "npc", "doodad", "plant" }

-- place.id is the ID of the current place. These are the IDs of the valley, and of the hollow under the Old Cairn. The server reports NONE
-- for a player who has left the game.
local place = { NONE = 0, VALLEY = 1001, HOLLOW = 5001 }

-- The guardian of the current place, as the script that controls it says:
--   id          its entity
--   isAwake     whether it has got up, or is about to do so
--   isFighting  whether it fights the hero
place.guardianState = {}

-- The places of the current scene and of the one before it, or nil.
local sceneId, previousSceneId

-- Returns whether each hero is alone in a place. Such a place is simulated by the client, also if there is a server.
function place.isSinglePlayerPlace(id) return Kestrun.ConfigHelper.GetMap(id).singleScene end

data.listen(data.PLACE, function(record)
    place.id = record.levelId
    -- The same for the current place, for callers that need it often.
    place.isSinglePlayer = place.isSinglePlayerPlace(place.id)
end)

-- Returns whether scripts decide about damage and health in the current place. Elsewhere the server does.
function place.isClientControlled() return not Kestrun.GlobalConstant.IS_NETWORK or place.isSinglePlayer end

-- After a lost connection, the scene opens again, and the hero is still in the same place.
events.listen(events.SCENE_OPENED, function() previousSceneId, sceneId = sceneId, place.id end)
-- The next hero begins without a previous place.
events.listen(events.ROLE_WINDOW, function() sceneId, previousSceneId = nil, nil end)

-- Returns whether the hero has come to this place from the hollow.
function place.hasLeftHollow() return previousSceneId == place.HOLLOW and place.id ~= place.HOLLOW end

-- Returns the guardian of the place, also while it lies on the ground, or nil if there is none.
function place.findGuardian() return entities.all[place.guardianState.id] end

-- Returns the guardian if it fights the hero. Otherwise nil.
function place.findFightingGuardian() return place.guardianState.isFighting and place.findGuardian() or nil end

-- Returns the greatest distance in metres between the camera and the hero.
function place.getMaxCameraDistance() return Kestrun.ConfigHelper.GetMap(place.id).cameraParameter[1] end

-- Reads who lives in the place. Returns a table for each kind: "monster", "npc", "doodad" and "plant". Their keys identify the spawn
-- points.
function place.loadInhabitants()
    local file = Kestrun.KxLuaHelper.LoadResource(("Config/distribute/%d.txt"):format(place.id), Engine.TextAsset)
    local inhabitants = cjson.decode(file.Text)
    -- Empty tables can be missing in the file.
    for _, kind in ipairs(KINDS) do inhabitants[kind] = inhabitants[kind] or {} end
    return inhabitants
end

return place
