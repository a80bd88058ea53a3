-- Where the player chooses a server. Calls what it was given with the chosen one.
local texts = require("texts")
local window = require("window")

local Servers = window.kind("UI/Windows/servers.prefab")

function Servers:opened(servers, chosen, choose)
    self:click("panel/close", self.close)
    self:show("panel/none", #servers == 0)
    local rows = self:list("panel/servers", function(row, server)
        row:draw("", server == chosen and "row_chosen" or "row")
        row:draw("state", "server_" .. server.state)
        row:write("name", texts.choose(server.name))
        row:write("stateName", texts[server.state])
    end, function(_, server)
        self:close()
        choose(server)
    end)
    rows:set(servers)
end

Servers.escape = Servers.close

return Servers
