-- Where the player chooses a server that isn't closed. Calls what it was given with the chosen one.
local texts = require("texts")
local window = require("window")

local Servers = window.kind("UI/Windows/servers.prefab")

function Servers:opened(servers, marked, chosen)
    self.chosen = chosen
    self:click("panel/close", self.close)
    self.rows = self:list("panel/servers", function(row, server) self:fill(row, server) end, self.choose)
    self:renew(servers, marked)
end

function Servers:renew(servers, marked)
    self.marked = marked
    self:show("panel/none", #servers == 0)
    self.rows:set(servers)
end

function Servers:fill(row, server)
    row:draw("", server == self.marked and "row_chosen" or "row")
    row:draw("state", "server_" .. server.state)
    row:write("name", texts.choose(server.name))
    row:write("stateName", texts[server.state])
end

function Servers:choose(server)
    if server.state == "closed" then
        self:mark(server)
        return self:complain(texts.serverClosed:format(texts.choose(server.name)))
    end
    self:close()
    self.chosen(server)
end

function Servers:mark(server)
    self.marked = server
    self:complain("")
    self.rows:set(self.rows.items)
end

function Servers:walk(way) self:mark(self.rows:beside(self.marked, way)) end

function Servers:enter()
    if self.marked then self:choose(self.marked) else self:close() end
end

Servers.escape = Servers.close

return Servers
