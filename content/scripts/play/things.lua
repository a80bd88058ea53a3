-- What lies and grows can be taken: the hero bends down for it at once, and the server says when he has it. What he can
-- wear he puts on, all else refreshes him.
local beings = require("beings")
local data = require("data")
local messages = require("messages")
local routines = require("routines")
local server = require("server")
local sounds = require("sounds")
local tables = require("tables")
local texts = require("texts")

local wrapper = Kestrun.KxLuaWrapper
local BEND = tables.parameter("bendTime")
-- Metres by which he has moved when he does something else already.
local AWAY = 0.6
-- Effects: something picked up, healing.
local PICKED, REFRESHED, ORIGIN = 43, 42, 0
-- Small pictures, by the rows of "goods_type".
local PICTURES = { [1] = "hat", [2] = "spear", [5] = "bow", [11] = "feather", [12] = "horn", [13] = "skybell" }

local things = {}
-- Where he bends down; nil while he stands.
local down

local function stand()
    down = nil
    wrapper.OnUpdateCollectState(beings.heroId, false)
end

function things.take(being)
    local own = beings.hero()
    local here = { x = own.x, z = own.z }
    down = here
    wrapper.FaceToPoint(own.id, being.x, own.y, being.z, true, 0)
    wrapper.OnUpdateCollectState(own.id, true)
    server.ask("take", { eid = being.id }, function(reply)
        if reply.retcode ~= 0 and down == here then stand() end
    end)
    routines.start(function()
        routines.wait(BEND)
        if down == here then stand() end
    end)
end

-- Not what belongs to somebody else.
function things.isFree(being) return (being.owner or 0) == 0 or being.owner == beings.heroId end

server.listen("Got", function(got)
    local row, isWorn = tables.row("goods_type", got.itemId), tables.row("magical_list", got.itemId) ~= nil
    messages.add((isWorn and texts.putOn or texts.refreshed):format(messages.picture(PICTURES[got.itemId]), row.name))
    wrapper.AddEffectToEntity(beings.heroId, isWorn and PICKED or REFRESHED, ORIGIN)
    sounds.play("picked")
end)

data.listen(data.POSITION, function(record)
    if down and record.id == beings.heroId and beings.distance(down, beings.hero()) > AWAY then stand() end
end)

return things
