-- Where the hero is: the place's "id" in the tables, who lives there, and who guards it.
local entities = require("entities")
local cjson = require("cjson")
local data = require("data")

-- "HOLLOW" is the one under the Old Cairn.
local place = { VALLEY = 1001, HOLLOW = 5001 }

-- The "id" of who guards it, whether he "isUp" or is about to get up, and whether he "fights". Whoever leads him keeps that true.
place.guardianState = {}

-- Whether everybody is by himself in a place, by its number.
function place.isSinglePlayerPlace(id) return Kestrun.ConfigHelper.GetMap(id).singleScene end

data.listen(data.PLACE, function(record)
    place.id = record.levelId
    -- Whether he is by himself there: as "isLonely" says, for who asks often.
    place.isSinglePlayer = place.isSinglePlayerPlace(place.id)
end)

-- Whether scripts decide there what blows cost and how the hero is: for who plays alone, and where he is by himself. Elsewhere the
-- server does.
function place.isClientControlled() return not Kestrun.GlobalConstant.IS_NETWORK or place.isSinglePlayer end

-- Who guards it, also while he lies there; nil for nobody.
function place.findGuardian() return entities.all[place.guardianState.id] end

-- The same once he fights the hero.
function place.findFightingGuardian() return place.guardianState.fights and place.findGuardian() or nil end

-- So many metres the camera may be away from its hero there.
function place.getMaxCameraDistance() return Kestrun.ConfigHelper.GetMap(place.id).cameraParameter[1] end

-- Lists of them by their keys: "monster", "npc", "doodad" and "plant". Its file may lack those that are empty.
function place.loadInhabitants()
    local file = Kestrun.KxLuaHelper.LoadResource(("Config/distribute/%d.txt"):format(place.id), Engine.TextAsset)
    local lists = cjson.decode(file.Text)
    for _, kind in ipairs({ "monster", "npc", "doodad", "plant" }) do lists[kind] = lists[kind] or {} end
    return lists
end

return place
