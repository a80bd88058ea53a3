-- Where the hero is: the place's "id" in the tables, who lives there, and who guards it.
local beings = require("beings")
local cjson = require("cjson")
local data = require("data")

-- "HOLLOW" is the one under the Old Cairn.
local place = { VALLEY = 1001, HOLLOW = 5001 }

-- The "id" of who guards it, whether he "isUp" or is about to get up, and whether he "fights". Whoever leads him keeps that true.
place.guard = {}

-- Whether everybody is by himself in a place, by its number.
function place.isLonely(id) return Kestrun.ConfigHelper.GetMap(id).singleScene end

data.listen(data.PLACE, function(record)
    place.id = record.levelId
    -- Whether he is by himself there: as "isLonely" says, for who asks often.
    place.isAlone = place.isLonely(place.id)
end)

-- Whether scripts decide there what blows cost and how the hero is: for who plays alone, and where he is by himself. Elsewhere the
-- server does.
function place.isOurs() return not Kestrun.GlobalConstant.IS_NETWORK or place.isAlone end

-- Who guards it, also while he lies there; nil for nobody.
function place.guardian() return beings.all[place.guard.id] end

-- The same once he fights the hero.
function place.foe() return place.guard.fights and place.guardian() or nil end

-- So many metres the camera may be away from its hero there.
function place.farthest() return Kestrun.ConfigHelper.GetMap(place.id).cameraParameter[1] end

-- Lists of them by their keys: "monster", "npc", "doodad" and "plant". Its file may lack those that are empty.
function place.inhabitants()
    local file = Kestrun.KxLuaHelper.LoadResource(("Config/distribute/%d.txt"):format(place.id), Engine.TextAsset)
    local lists = cjson.decode(file.Text)
    for _, kind in ipairs({ "monster", "npc", "doodad", "plant" }) do lists[kind] = lists[kind] or {} end
    return lists
end

return place
