-- Friends who walk into the hollow together don't meet there, and should know that it is meant so.
local events = require("events")
local messages = require("messages")
local place = require("place")
local texts = require("texts")

events.listen(events.SCENE_OPENED, function()
    if Kestrun.GlobalConstant.IS_NETWORK and place.id == place.HOLLOW then messages.addOnce("parting", texts.parting) end
end)
