-- Where the hero is: the place's "id" in the tables.
local data = require("data")

local place = {}

data.listen(data.PLACE, function(record) place.id = record.levelId end)

return place
