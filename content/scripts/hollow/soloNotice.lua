-- Tells online players that everybody is alone in the hollow. Otherwise friends who enter it together would wonder
-- where the others are.
local events = require("events")
local messages = require("messages")
local place = require("place")
local texts = require("texts")

events.listen(events.SCENE_OPENED, function()
    if Kestrun.GlobalConstant.IS_NETWORK and place.id == place.HOLLOW then messages.addOnce("parting", texts.mustFightAlone) end
end)
