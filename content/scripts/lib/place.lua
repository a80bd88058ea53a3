-- Where the hero is: the place's "id" in the tables, who lives there, and who guards it.
local beings = require("beings")
local cjson = require("cjson")
local data = require("data")

-- "HOLLOW" is the one under the Old Cairn.
local place = { VALLEY = 1001, HOLLOW = 5001 }

-- The "id" of who guards it, whether he "isUp" or is about to get up, and whether he "fights". Whoever leads him keeps that true.
place.guard = {}

data.listen(data.PLACE, function(record) place.id = record.levelId end)

-- Whether scripts decide there what blows cost and how the hero is: for who plays alone, and in the hollow. Elsewhere the server does.
function place.isOurs() return not Kestrun.GlobalConstant.IS_NETWORK or place.id == place.HOLLOW end

-- Who guards it, also while he lies there; nil for nobody.
function place.guardian() return beings.all[place.guard.id] end

-- The same once he fights the hero.
function place.foe() return place.guard.fights and place.guardian() or nil end

-- So many metres the camera may be away from its hero there.
function place.farthest() return Kestrun.ConfigHelper.GetMap(place.id).cameraParameter[1] end

-- Lists of them by their keys: "monster", "npc", "doodad" and "plant".
function place.inhabitants()
    local file = Kestrun.KxLuaHelper.LoadResource(("Config/distribute/%d.txt"):format(place.id), Engine.TextAsset)
    return cjson.decode(file.Text)
end

return place
