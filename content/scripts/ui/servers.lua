-- The window in which the player selects a server:
--
--     Servers:open(servers, selectedServer, function(server) print(server.id) end)
local texts = require("texts")
local window = require("window")

local Servers = window.kind("UI/Windows/servers.prefab")

function Servers:onOpened(servers, selected, onChosen)
    self.onChosen = onChosen
    self:onClick("panel/close", self.close)
    self.list = self:createList("panel/servers", function(row, server) self:fillRow(row, server) end, self.choose)
    self:setServers(servers, selected)
end

function Servers:setServers(servers, selected)
    self.selected = selected
    self:setVisible("panel/none", #servers == 0)
    self.list:set(servers)
end

function Servers:fillRow(row, server)
    row:setSprite("", server == self.selected and "row_chosen" or "row")
    row:setSprite("state", "server_" .. server.state)
    row:setText("name", texts.choose(server.name))
    row:setText("stateName", texts[server.state])
end

function Servers:choose(server)
    if server.state == "closed" then
        self:select(server)
        self:showProblem(texts.serverClosed:format(texts.choose(server.name)))
        return
    end
    self:close()
    self.onChosen(server)
end

function Servers:select(server)
    self.selected = server
    self:showProblem("")
    -- This also marks the selected row.
    self.list:set(self.list.items)
end

function Servers:selectNext(direction) self:select(self.list:findNext(self.selected, direction)) end

function Servers:enter()
    if self.selected then self:choose(self.selected) else self:close() end
end

Servers.escape = Servers.close

return Servers
